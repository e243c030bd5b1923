/*
 * Examines the silhouette around one extreme point with two fans of rays. The first is cast from
 * the point itself, and an ellipse is fitted through the pixels where its rays stop. The ellipse's
 * major axis, and the share of rays that run on in either half, tell where the tip lies, and the
 * second fan is cast from there. Each stage builds on what the one before it left in the info, and
 * the first that fails ends the analysis with nothing.
 */
#include "Research/NewFeatureExtraction/BodyParts/ExtremePoints.h"

namespace {

constexpr int FanDepthLimitMm = 10000;
constexpr float TipInsetMm = 50;

RayFan CastFan(const BodyPartDetectorSettings& settings, const DetectorView& view, ImagePoint center) {
  const int depth = view.DepthAt(Truncate(center));
  // A center without depth gets 0 steps, because ToPixels gives none there.
  const int steps = Truncate(view.ToPixels(settings.maxRayLengthRW, static_cast<float>(depth)));
  return CastRays({settings, view.depth, steps, depth, FanDepthLimitMm}, center);
}

std::optional<Ellipse2D> FitBlobEllipse(const RayFan& fan, ImagePoint center) {
  const Pixel origin = ToFixedPoint(center, 0);
  ConicMoments moments;
  for (const RayResult& ray : fan)
    if (ray.IsStopped()) moments.AddPoint(ToImagePoint(ray.lastPixel - origin));
  std::optional<Ellipse2D> ellipse = FitEllipseToMoments(moments);
  // The moments were gathered relative to the fan's center, so the fitted center has to be moved
  // back into the picture.
  if (ellipse) ellipse->center = ellipse->center + center;
  return ellipse;
}

// The direction along the major axis to the half of the ellipse in which the smaller share of the rays run on into the
// body.
ImagePoint AwayFromBody(const Ellipse2D& ellipse, const RayFan& fan, ImagePoint fanCenter) {
  struct Half {
    int rays = 0, intoBody = 0;
  } ahead, behind;
  const auto isAhead = [&](ImagePoint p) { return Dot(p - ellipse.center, ellipse.majorAxis) > 0; };
  for (const RayResult& ray : fan) {
    Half& half = isAhead(ToImagePoint(ray.lastPixel)) ? ahead : behind;
    ++half.rays;
    half.intoBody += ray.end == RayEnd::FullLength;
  }
  // The shares are compared by multiplying crosswise, so a half without rays needs no division.
  // With 3 of 8 rays running on ahead and 1 of 8 behind, 24 > 8 puts the body ahead and the axis
  // is turned round. If no ray runs on, the body is taken to be on the side away from the fan's
  // center.
  const bool bodyIsAhead = ahead.intoBody + behind.intoBody == 0
                               ? !isAhead(fanCenter)
                               : ahead.intoBody * behind.rays > behind.intoBody * ahead.rays;
  return bodyIsAhead ? -ellipse.majorAxis : ellipse.majorAxis;
}

ImagePoint FindTip(const DetectorView& view, const ExtremePointInfo& info, const RayFan& fan, ImagePoint fanCenter) {
  const float depth = info.ellipseCenter.Z;
  const float reach = info.ellipse.majorRadius - view.ToPixels(TipInsetMm, depth);
  // A blob whose major radius is no longer than the inset has no room for a tip, so its center
  // serves instead.
  if (depth == 0 || reach <= 0) return info.ellipse.center;
  return info.ellipse.center + AwayFromBody(info.ellipse, fan, fanCenter) * reach;
}

}  // namespace

std::optional<ExtremePointInfo> AnalyseExtremePoint(const BodyPartDetectorSettings& settings, const DetectorView& view,
                                                    const XnPoint3D& point) {
  const auto isWideEnough = [&](const FanBoundary& boundary) {
    return boundary.SweepDeg() >= settings.minValidBoundarySweepAngleDeg;
  };
  const ImagePoint center = view.converter.Project(point);
  if (center.x < 0 || center.y < 0 || view.DepthAt(Truncate(center)) == 0) return {};

  ExtremePointInfo info;
  const RayFan ownFan = CastFan(settings, view, center);
  info.ownBoundary = FanBoundary::Of(ownFan, FanBoundary::Gaps::AllClosed);
  if (!isWideEnough(info.ownBoundary)) return {};

  const std::optional<Ellipse2D> ellipse = FitBlobEllipse(ownFan, center);
  if (!ellipse || !view.user.Contains(Truncate(ellipse->center))) return {};
  info.ellipse = *ellipse;
  info.ellipseCenter = view.WorldAt(Truncate(ellipse->center));

  info.tipInImage = FindTip(view, info, ownFan, center);
  if (!view.user.Contains(Truncate(info.tipInImage))) return {};
  info.tip = view.WorldAt(Truncate(info.tipInImage));
  info.tipFan = CastFan(settings, view, info.tipInImage);
  // The tip's fan has to sweep as wide as the first one, but is judged by another rule for gaps.
  // DetectHand judges it by this rule again, after reopening far stops.
  if (!isWideEnough(FanBoundary::Of(info.tipFan, FanBoundary::Gaps::OpenBetweenStrongEdges))) return {};
  return info;
}
