#include "Research/NewFeatureExtraction/LearnedSearch/ValidationMeasures.h"

#include <algorithm>
#include <optional>

#include "Research/NewFeatureExtraction/LearnedSearch/LimbCapsules.h"
#include "Research/NewFeatureExtraction/LearnedSearch/PostureScores.h"
#include "Research/NewFeatureExtraction/LearnedSearch/Ramps.h"
#include "Research/NewFeatureExtraction/LearnedSearch/UserView.h"
#include "SensorUtilities/Geometry/LineFit.h"

namespace {

constexpr float CapsuleOverhang = 0.1f;
constexpr float OutlierFromTorsoMm = 50;
constexpr float OutlierFromLimbsMm = 200;

constexpr int MaxSurfaceBehindHeadMm = 300;
constexpr float MaxHeadWidthMm = 600;

// One half of the torso: around the triangle of two of its corners and its centre.
class TorsoBox {
public:
  TorsoBox(const XnPoint3D& first, const XnPoint3D& second, const XnPoint3D& center) {
    const XnVector3D across = Normalize3(second - first);
    const XnVector3D normal = Normalize3(Cross(second - first, center - second));
    m_frame = {(first + second + center) / 3, FromColumns(across, Normalize3(Cross(normal, across)), normal)};
    m_fHalfWidth = 0.6f * Distance3(first, second);
    m_fHalfHeight = 1.2f * Distance3(m_frame.origin, center);
  }

  // What lies above or below the box soon belongs to the head or a leg.
  float WeightedSquaredDistance(const XnPoint3D& point) const {
    constexpr float HeightWeight = 3;
    const XnPoint3D local = m_frame.ToLocal(point);
    const auto beyond = [](float coordinate, float half) { return std::max(std::abs(coordinate) - half, 0.0f); };
    return SquaredLength(XnVector3D{beyond(local.X, m_fHalfWidth), HeightWeight * beyond(local.Y, m_fHalfHeight),
                                    beyond(local.Z, m_fHalfWidth)});
  }

private:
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
  // In square millimetres.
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

// In pixels. The middle distances have the widest step, not one between the others.
int ChooseSampleStep(float torsoDepthMm, float heightMm) {
  const int step = torsoDepthMm < 2200 ? 7 : torsoDepthMm < 3200 ? 10 : 2;
  return std::max(step - (heightMm < 120 ? 2 : heightMm < 150 ? 1 : 0), 1);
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
  const XnPoint3D head = skeleton.GetHead().position, neck = skeleton.GetShoulderCenter().position;
  for (const XnPoint3D& point : {head, Midpoint(head, neck), 0.25f * head + 0.75f * neck}) {
    if (!IsInImage(view, point)) continue;
    const int depth = view.DepthAt(point);
    if (depth == 0 || depth - UserView::WholeDepth(point) > MaxSurfaceBehindHeadMm) return false;
  }
  return true;
}

// Where the label ends beside the head while the surface goes on, as it does on a piece of a larger thing.
std::optional<XnPoint3D> FindSideOfHead(const UserView& view, const XnPoint3D& head, int direction) {
  const int reach = Truncate(view.PixelsOf(MaxHeadWidthMm, head));
  const Pixel start = NearestPixel(view.Converter(), head);
  const int toBorder = direction > 0 ? view.Width() - 2 - start.x : start.x - 1;
  return view.FindLabelEdge(start, {direction, 0}, std::min(reach - 1, toBorder), view.Depth(start));
}

bool IsHeadTooWide(const UserView& view, const XnPoint3D& head) {
  if (!IsInImage(view, head)) return false;
  const std::optional<XnPoint3D> right = FindSideOfHead(view, head, +1), left = FindSideOfHead(view, head, -1);
  return right && left && SquaredDistance3(*right, *left) > MaxHeadWidthMm * MaxHeadWidthMm;
}

float ScoreHead(const UserView& view, const PoseWithOrientations& skeleton) {
  if (!CheckHeadDepth(view, skeleton)) return 0;
  return IsHandNearHead(skeleton) || !IsHeadTooWide(view, skeleton.GetHead().position) ? 1 : 0;
}

// The share of the user's pixels that his legs should have, by how many of eight points along them lie on him.
float ExpectedLegShare(const UserView& view, const SkeletonInterface& skeleton) {
  const Rect2D inner = Rect2D::Whole(view.Width(), view.Height()).WidenedBy(-1);
  int seen = 0;
  for (const int side : BothSides) {
    const XnPoint3D knee = skeleton.GetKnee(side).position, foot = skeleton.GetFoot(side).position;
    for (const XnPoint3D& point : {Midpoint(skeleton.GetHip(side).position, knee), knee, Midpoint(knee, foot), foot}) {
      const Pixel pixel = NearestPixel(view.Converter(), point);
      seen += inner.Contains(pixel.x, pixel.y) && view.ShowsUser(pixel);
    }
  }
  return seen == 0 ? 0 : 0.04f + 0.16f * static_cast<float>(seen - 1) / 7;
}

float ScoreLegVisibility(const UserView& view, const SkeletonInterface& skeleton, float legShare) {
  return legShare > 0 ? Fall(ExpectedLegShare(view, skeleton) / legShare, 1, 2) : 1;
}

}  // namespace

LbsValidationMeasures MeasureSkeleton(const TrackerFrame& frame, const PoseWithOrientations& skeleton) {
  const UserView view(frame, QQVGA);
  const UserSamples samples = CollectUserSamples(frame, view, skeleton);
  return {.m_fPosture = ScorePosture(skeleton),
          .m_fHead = ScoreHead(view, skeleton),
          .m_fLabelConsistency = Fall(samples.OutlierShare(), 0.1f, 0.2f),
          .m_fThickness = Rise(samples.SmallestVariance(), 800, 1500),
          .m_fLegShape = ScoreLegShape(skeleton),
          .m_fLegVisibility = ScoreLegVisibility(view, skeleton, samples.LegShare())};
}
