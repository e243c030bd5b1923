#include "Research/NewFeatureExtraction/LearnedSearch/ValidationMeasures.h"

#include <algorithm>
#include <optional>

#include "Research/NewFeatureExtraction/LearnedSearch/LimbCapsules.h"
#include "Research/NewFeatureExtraction/LearnedSearch/PostureScores.h"
#include "Research/NewFeatureExtraction/LearnedSearch/Ramps.h"
#include "Research/NewFeatureExtraction/LearnedSearch/UserView.h"
#include "SensorUtilities/Geometry/LineFit.h"

namespace {

// A pixel is an outlier when it is farther than both from the skeleton.
constexpr float OutlierFromTorsoMm = 50;
constexpr float OutlierFromLimbsMm = 200;
constexpr float CapsuleOverhang = 0.1f;  // the share by which forearms and thighs are lengthened for that

constexpr int MaxSurfaceBehindHeadMm = 300;
constexpr float MaxHeadWidthMm = 600;

// The share of the user's pixels that his legs should have: from the least, when one of the points along them is seen,
// up by the range, when all are.
constexpr int LegPoints = 8;
constexpr float LeastLegShare = 0.04f;
constexpr float LegShareRange = 0.16f;

constexpr ScoreRamp ToleratedOutliers{0.1f, 0.2f};  // share of the user's pixels
constexpr ScoreRamp ThicknessMm2{800, 1500};        // the variance of his points where he is thinnest
constexpr ScoreRamp ExpectedPerVisibleLegs{1, 2};   // the share that his legs should have over the one they have

// One half of the torso, as a box around the triangle of two of its corners and its center.
class TorsoBox {
public:
  TorsoBox(const XnPoint3D& first, const XnPoint3D& second, const XnPoint3D& center) {
    const XnVector3D across = Normalize3(second - first);
    const XnVector3D normal = Normalize3(Cross(second - first, center - second));
    m_frame = {(first + second + center) / 3, FromColumns(across, Normalize3(Cross(normal, across)), normal)};
    m_fHalfWidth = HalfWidthPerSide * Distance3(first, second);
    m_fHalfHeight = HalfHeightPerReach * Distance3(m_frame.origin, center);
  }

  // What lies above or below the box soon belongs to the head or a leg.
  float WeightedSquaredDistance(const XnPoint3D& point) const {
    const XnPoint3D local = m_frame.ToLocal(point);
    const auto beyond = [](float coordinate, float half) { return std::max(std::abs(coordinate) - half, 0.0f); };
    return SquaredLength(XnVector3D{beyond(local.X, m_fHalfWidth), HeightWeight * beyond(local.Y, m_fHalfHeight),
                                    beyond(local.Z, m_fHalfWidth)});
  }

private:
  static constexpr float HalfWidthPerSide = 0.6f;    // of the distance between the corners
  static constexpr float HalfHeightPerReach = 1.2f;  // of that from the triangle's middle to the torso's center
  static constexpr float HeightWeight = 3;

  Frame3D m_frame;
  float m_fHalfWidth;  // and half the depth
  float m_fHalfHeight;
};

// A sample of the user's points, each put down to the nearest part of a pose.
class UserSamples {
public:
  UserSamples(const SkeletonPose& pose, const BodyParameters& body)
      : m_bHasTorso(pose.hasTorso),
        m_upperTorso(pose.arms[LeftSide].root, pose.arms[RightSide].root, Center(pose)),
        m_lowerTorso(pose.legs[RightSide].root, pose.legs[LeftSide].root, Center(pose)),
        m_capsules(pose, body, CapsuleOverhang) {}

  void Add(const XnPoint3D& point) {
    m_moments.AddPoint(point);
    const float fromTorso = DistanceFromTorso(point);
    const LimbCapsules::Nearest nearest = m_capsules.NearestPart(point);
    if (m_bHasTorso && fromTorso > OutlierFromTorsoMm * OutlierFromTorsoMm &&
        nearest.part != LimbCapsules::Part::None && nearest.excess > OutlierFromLimbsMm * OutlierFromLimbsMm)
      ++m_nOutliers;
    else if (nearest.part == LimbCapsules::Part::Leg && fromTorso > std::max(nearest.excess, 0.0f))
      ++m_nOnLegs;
  }

  float OutlierShare() const { return ShareOf(m_nOutliers); }
  float LegShare() const { return ShareOf(m_nOnLegs); }
  // How flat the user is, in square millimetres.
  float SmallestVariance() const { return ZoPrincipalAxes::Compute(m_moments).variances[2]; }

private:
  static XnPoint3D Center(const SkeletonPose& pose) {
    return (pose.arms[LeftSide].root + pose.arms[RightSide].root + pose.legs[LeftSide].root +
            pose.legs[RightSide].root) /
           4;
  }
  float DistanceFromTorso(const XnPoint3D& point) const {
    if (!m_bHasTorso) return std::numeric_limits<float>::max();
    return std::min(m_upperTorso.WeightedSquaredDistance(point), m_lowerTorso.WeightedSquaredDistance(point));
  }
  float ShareOf(int count) const {
    return count == 0 ? 0 : static_cast<float>(count) / static_cast<float>(m_moments.count);
  }

  bool m_bHasTorso;
  TorsoBox m_upperTorso;
  TorsoBox m_lowerTorso;
  LimbCapsules m_capsules;

  LineFitAccumulator m_moments;
  int m_nOutliers = 0;
  int m_nOnLegs = 0;
};

// The distance between samples, in pixels: a tenth of a metre or less. With fewer samples a child seems flat.
int ChooseSampleStep(float torsoDepthMm, float heightMm) {
  constexpr float NearMm = 2200, MiddleMm = 3200;
  constexpr float TinyMm = 1200, SmallMm = 1500;
  const int step = torsoDepthMm < NearMm ? 7 : torsoDepthMm < MiddleMm ? 5 : 2;
  const int reduction = heightMm < TinyMm ? 2 : heightMm < SmallMm ? 1 : 0;
  return std::max(step - reduction, 1);
}

UserSamples CollectUserSamples(const TrackerFrame& frame, const UserView& view, const PoseWithOrientations& skeleton) {
  UserSamples samples(skeleton.pose, frame.body);
  const int step = ChooseSampleStep(skeleton.GetTorso().position.Z, frame.body.height);
  const Rect2D& box = frame.user.boundsPix[QQVGA];
  for (int y = box.minY; y < box.maxY; y += step)
    for (int x = box.minX; x < box.maxX; x += step)
      if (view.ShowsUser({x, y})) samples.Add(view.ToWorld({x, y}, view.Depth({x, y})));
  return samples;
}

bool IsInImage(const UserView& view, const XnPoint3D& point) {
  const auto [x, y] = view.Converter().Project(point);
  return (x != 0 || y != 0) && 0 <= x && x <= static_cast<float>(view.Width() - 1) && 0 <= y &&
         y <= static_cast<float>(view.Height() - 1);
}

// Head and neck may be covered or out of the picture, but the camera must not see through them.
bool CheckHeadDepth(const UserView& view, const PoseWithOrientations& skeleton) {
  const XnPoint3D head = skeleton.GetHead().position;
  const XnPoint3D neck = skeleton.GetShoulderCenter().position;
  for (const XnPoint3D& point : {head, Midpoint(head, neck), 0.25f * head + 0.75f * neck}) {
    if (!IsInImage(view, point)) continue;
    const int depth = view.DepthAt(point);
    if (depth == 0 || depth - UserView::WholeDepth(point) > MaxSurfaceBehindHeadMm) return false;
  }
  return true;
}

// Finds where the label ends beside the head while the surface goes on, as it does on a piece of a larger thing.
std::optional<XnPoint3D> FindSideOfHead(const UserView& view, const XnPoint3D& head, int direction) {
  const int reach = Truncate(view.PixelsOf(MaxHeadWidthMm, head));
  const Pixel start = NearestPixel(view.Converter(), head);
  const int toBorder = direction > 0 ? view.Width() - 2 - start.x : start.x - 1;
  return view.FindLabelEdge(start, {direction, 0}, std::min(reach - 1, toBorder), view.Depth(start));
}

bool IsHeadTooWide(const UserView& view, const XnPoint3D& head) {
  if (!IsInImage(view, head)) return false;
  const std::optional<XnPoint3D> right = FindSideOfHead(view, head, +1);
  const std::optional<XnPoint3D> left = FindSideOfHead(view, head, -1);
  return right && left && SquaredDistance3(*right, *left) > MaxHeadWidthMm * MaxHeadWidthMm;
}

float ScoreHead(const UserView& view, const PoseWithOrientations& skeleton) {
  if (!CheckHeadDepth(view, skeleton)) return 0;
  return IsHandNearHead(skeleton) || !IsHeadTooWide(view, skeleton.GetHead().position) ? 1 : 0;
}

// Goes by how many of the points along the legs lie on the user.
float ExpectedLegShare(const UserView& view, const SkeletonInterface& skeleton) {
  const Rect2D inner = Rect2D::Whole(view.Width(), view.Height()).WidenedBy(-1);
  int seen = 0;
  for (const int side : BothSides) {
    const XnPoint3D knee = skeleton.GetKnee(side).position;
    const XnPoint3D foot = skeleton.GetFoot(side).position;
    for (const XnPoint3D& point : {Midpoint(skeleton.GetHip(side).position, knee), knee, Midpoint(knee, foot), foot}) {
      const Pixel pixel = NearestPixel(view.Converter(), point);
      seen += inner.Contains(pixel.x, pixel.y) && view.ShowsUser(pixel);
    }
  }
  return seen == 0 ? 0 : LeastLegShare + LegShareRange * static_cast<float>(seen - 1) / (LegPoints - 1);
}

float ScoreLegVisibility(const UserView& view, const SkeletonInterface& skeleton, float legShare) {
  return legShare > 0 ? Fall(ExpectedLegShare(view, skeleton) / legShare, ExpectedPerVisibleLegs) : 1;
}

}  // namespace

LbsValidationMeasures MeasureSkeleton(const TrackerFrame& frame, const PoseWithOrientations& skeleton) {
  const UserView view(frame, QQVGA);
  const UserSamples samples = CollectUserSamples(frame, view, skeleton);
  return {.m_fPosture = ScorePosture(skeleton),
          .m_fHead = ScoreHead(view, skeleton),
          .m_fLabelConsistency = Fall(samples.OutlierShare(), ToleratedOutliers),
          .m_fThickness = Rise(samples.SmallestVariance(), ThicknessMm2),
          .m_fLegShape = ScoreLegShape(skeleton),
          .m_fLegVisibility = ScoreLegVisibility(view, skeleton, samples.LegShare())};
}
