/*
 * Decides whether the blob around an extreme point is a hand, and which way it points. The tip's
 * fan is first cleared of edges too far off to belong to the hand. The opening that is left, or a
 * finer search between the rays when there is none, gives the forearm and with it the direction.
 * The elbow is then placed by that direction and the body's arm length, and new rays from the hand
 * and from the middle of the forearm test whether the hand is free and the arm thin.
 */
#include "Research/NewFeatureExtraction/BodyParts/HandCheck.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "SensorUtilities/Frames/Projection.h"

namespace {

constexpr int QuarterTurn = RayCount / 4;
constexpr int FarthestDepthMm = 10000;
constexpr int ForearmDepthRangeMm = 100;  // behind the nearest open ray
constexpr float MinStrongEdgeShare = 0.85f;
constexpr float MaxForearmWidthInRadii = 3;

// An edge farther from the hand than a forearm is long is not the hand's.
RayFan WithFarStopsReopened(const DetectorView& view, const ExtremePointInfo& blob, float lowerArmLength) {
  const Vector3DFP hand = ToFixedPoint(blob.tip, 0);
  // Squares are compared, so no root is needed. For a forearm of 300 mm the limit is 90000: a stop
  // 250 mm straight behind the hand gives 62500 and stays, one at 310 mm gives 96100 and is
  // reopened.
  const int limit = Truncate(lowerArmLength * lowerArmLength);
  RayFan fan = blob.tipFan;
  for (RayResult& ray : fan) {
    const Vector3DFP stop = view.converter.PixelToWorldRounded(ray.lastPixel.x, ray.lastPixel.y, ray.lastDepth);
    if (ray.IsStopped() && SquaredDistance3(stop, hand) > limit) {
      // From here on the ray counts as part of the opening, both for the boundary's sweep and in
      // the search for the forearm.
      ray.end = RayEnd::FullLength;
      ray.strongEdge = false;
    }
  }
  return fan;
}

// The mean end of the rays that run on, without those that run into the body behind the arm.
std::optional<XnPoint3D> FindForearmInOpening(const DetectorView& view, const RayFan& fan) {
  // The nearest depth is taken over all rays that are not stopped, the mean only over those of
  // full length, so the count can stay 0 even in an open fan. With the nearest end at 2000 mm,
  // ends down to 2100 mm are averaged.
  int nearest = FarthestDepthMm;
  for (const RayResult& ray : fan)
    if (!ray.IsStopped()) nearest = std::min(nearest, view.DepthAt(ray.lastPixel));

  XnVector3D sum{0, 0, 0};
  int count = 0;
  for (const RayResult& ray : fan)
    if (ray.end == RayEnd::FullLength && view.DepthAt(ray.lastPixel) <= nearest + ForearmDepthRangeMm) {
      sum += view.WorldAt(ray.lastPixel);
      ++count;
    }
  if (count == 0) return {};
  return sum / static_cast<float>(count);
}

// A thin forearm may pass between two rays, and then next to the longest.
std::optional<XnPoint3D> FindForearmBetweenRays(const BodyPartDetectorSettings& settings, const DetectorView& view,
                                                const ExtremePointInfo& blob, float lowerArmLength) {
  const auto reach = [&](int ray) { return ToImagePoint(blob.tipFan[ray % RayCount].lastPixel) - blob.tipInImage; };
  const auto squaredReach = [&](int ray) { return Dot(reach(ray), reach(ray)); };
  int longest = 0;
  for (int i = 1; i < RayCount; ++i)
    if (squaredReach(i) > squaredReach(longest)) longest = i;
  // If every ray ends on the tip's own pixel position there is no direction to normalize.
  if (squaredReach(longest) == 0) return {};

  const int steps = Truncate(view.ToPixels(settings.maxRayLengthRW, blob.tip.Z));
  const RayWalker walker{settings, view.depth, steps, Truncate(blob.tip.Z)};
  // RayCount is added before 1 is taken off, so that ray 0 has the last ray as its neighbour and
  // not a negative index; the remainder in reach brings both back into the fan.
  for (const int neighbour : {longest + RayCount - 1, longest + 1}) {
    // The sum of the two reaches points between the rays and leans towards the longer one.
    const ImagePoint direction = Normalized(reach(longest) + reach(neighbour));
    const RayResult ray = walker.WalkRay(blob.tipInImage, direction);
    const ImagePoint end = blob.tipInImage + direction * static_cast<float>(ray.lastIndex);
    const XnPoint3D point = view.converter.ProjectiveToRealWorld(end.x, end.y, static_cast<float>(ray.lastDepth));
    const bool isFar = SquaredDistance3(point, blob.tip) > lowerArmLength * lowerArmLength;
    // The first of the two walks that runs on, or stops farther away than the forearm is long,
    // decides.
    if (ray.end == RayEnd::FullLength || (ray.IsStopped() && isFar)) return point;
  }
  return {};
}

// The direction in which the forearm leads to the hand.
std::optional<XnVector3D> FindHandDirection(const BodyPartDetectorSettings& settings, const DetectorView& view,
                                            const ExtremePointInfo& blob, const RayFan& fan, float lowerArmLength) {
  // This is asked of the reopened fan, so stops beyond the forearm's length do not count as
  // closing it.
  const bool isClosedAllRound = std::ranges::all_of(fan, &RayResult::IsStopped);
  const std::optional<XnPoint3D> forearm =
      isClosedAllRound ? FindForearmBetweenRays(settings, view, blob, lowerArmLength) : FindForearmInOpening(view, fan);
  if (forearm) return Normalize3(blob.tip - *forearm);
  // The camera is at the origin, so this points from the hand to the camera and later puts the
  // elbow on the view ray behind the hand.
  if (isClosedAllRound) return -Normalize3(blob.tip);  // the hand hides its forearm
  return {};
}

// The product is not divided by any length, so this holds only for a forearm that was put on the view ray.
bool IsForearmAlongViewRay(const XnPoint3D& elbow, const XnPoint3D& hand, float radius) {
  // With the hand 2000 mm away, a midpoint only 1 mm off the view ray gives a product of length
  // 2000, far above a radius of 50.
  return SquaredLength(Cross(Midpoint(elbow, hand), hand)) < radius * radius;
}

// The arc tangent is that of a cubic, good to 0.01. Just above direction 0 the answer is still the last ray.
int NearestRay(ImagePoint direction) {
  constexpr float Pi = std::numbers::pi_v<float>;
  // The tiny addend keeps the ratio's divisor from being 0 when the direction is zero.
  const float x = direction.x, y = std::abs(direction.y) + 1e-10f;
  const float ratio = x >= 0 ? (x - y) / (x + y) : (x + y) / (y - x);
  // For direction (0, 1) the ratio is -1 and the angle Pi / 4 + 0.7854, a quarter of a turn, which
  // gives ray RayCount / 4.
  float angle = (x >= 0 ? Pi / 4 : 3 * Pi / 4) + (0.1963f * ratio * ratio - 0.9817f) * ratio;
  if (direction.y < 0) angle = -angle;
  if (angle < 0) angle += 2 * Pi;
  return std::clamp(Truncate(RayCount * angle / (2 * Pi) + 0.5f), 0, RayCount - 1);
}

// For a hand that hides its forearm no opening is expected: every ray must stop, though up to 15 %
// of them may do so without a strong edge.
bool HasEdgesAllRound(const RayWalker& walker, ImagePoint hand) {
  const RayFan fan = CastRays(walker, hand);
  const auto strongEdges = std::ranges::count_if(fan, &RayResult::strongEdge);
  return std::ranges::all_of(fan, &RayResult::IsStopped) &&
         static_cast<float>(strongEdges) >= MinStrongEdgeShare * RayCount;
}

bool HasEdgesAhead(const RayWalker& walker, ImagePoint hand, int ahead) {
  const Pixel handQ12 = ToFixedPoint(hand, RayFractionBits);
  // The indices are not wrapped. For ahead = 0 they start at -QuarterTurn, so RayDirectionQ12 has
  // to take indices outside the fan.
  for (int direction = ahead - QuarterTurn; direction <= ahead + QuarterTurn; ++direction)
    if (!walker.WalkRayFixedPoint(handQ12, RayDirectionQ12(direction)).strongEdge) return false;
  return true;
}

bool IsThinAt(const RayWalker& walker, const DetectorView& view, const XnPoint3D& point, int ahead, float maxWidthMm) {
  const Pixel startQ12 = ToFixedPoint(view.converter.Project(point), RayFractionBits);
  const RayResult right = walker.WalkRayFixedPoint(startQ12, RayDirectionQ12(ahead + QuarterTurn));
  const RayResult left = walker.WalkRayFixedPoint(startQ12, RayDirectionQ12(ahead - QuarterTurn));
  // The steps to either side add up to the width: 6 and 5 make 11, which must not exceed the
  // pixels that maxWidthMm covers at this depth.
  return right.strongEdge && left.strongEdge && point.Z > 0 &&
         static_cast<float>(right.lastIndex + left.lastIndex) <= view.ToPixels(maxWidthMm, point.Z);
}

bool StandsFree(const BodyPartDetectorSettings& settings, const DetectorView& view, const BodyParameters& body,
                const XnPoint3D& hand, const XnVector3D& direction) {
  const XnPoint3D elbow = hand - direction * body.lowerArmLength;
  const int steps = ToFixedPoint(view.ToPixels(settings.maxRayLengthRW, hand.Z), 0);
  const RayWalker walker{settings, view.depth, steps, ToFixedPoint(hand.Z, 0)};
  const Segment2D forearm = ProjectSegmentToImage(view.converter, {elbow, hand});
  // This case has to be settled first, because a forearm along the view ray shrinks to about a
  // point in the picture and gives no usable direction for NearestRay.
  if (IsForearmAlongViewRay(elbow, hand, body.lowerArmRadius)) return HasEdgesAllRound(walker, forearm.end);

  const int ahead = NearestRay(forearm.GetDirection());
  return HasEdgesAhead(walker, forearm.end, ahead) &&
         IsThinAt(walker, view, Midpoint(elbow, hand), ahead, MaxForearmWidthInRadii * body.lowerArmRadius);
}

}  // namespace

std::optional<HandCandidate> DetectHand(const BodyPartDetectorSettings& settings, const DetectorView& view,
                                        const BodyParameters& body, const ExtremePointInfo& blob) {
  const RayFan fan = WithFarStopsReopened(view, blob, body.lowerArmLength);
  // The boundary must be built from the reopened fan, or far stops would still add to its sweep.
  const FanBoundary boundary = FanBoundary::Of(fan, FanBoundary::Gaps::OpenBetweenStrongEdges);
  if (boundary.SweepDeg() < settings.minHandValidBoundarySweepAngleDeg) return {};
  // The view from the extreme point and that from the tip must each show a single piece of edge; a
  // second opening means the blob is not the end of an arm.
  if (!blob.ownBoundary.IsOnePiece() || !boundary.IsOnePiece()) return {};

  const std::optional<XnVector3D> direction = FindHandDirection(settings, view, blob, fan, body.lowerArmLength);
  if (!direction || !StandsFree(settings, view, body, blob.tip, *direction)) return {};

  HandCandidate hand;
  hand.m_nSource = CandidateSource::ExtremePoint;
  hand.m_fConfidence = 1;
  hand.m_position = blob.tip;
  hand.m_direction = *direction;
  hand.m_fScore = 1;
  return hand;
}
