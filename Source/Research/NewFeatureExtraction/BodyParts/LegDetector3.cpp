#include "Research/NewFeatureExtraction/BodyParts/LegDetector3.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/BodyParts/LimbAngles.h"
#include "Research/NewFeatureExtraction/BodyParts/LimbGeometry.h"
#include "SensorUtilities/Geometry/Sphere3D.h"

namespace {

constexpr float OutlineToBoneMm = 50;
constexpr float MaxHipToThighLineMm = 150;
constexpr float MinThighShare = 0.75f, MaxThighShare = 1.25f;  // of the body's length
constexpr int MinOccluderMm = 100;                             // before a leg that it may hide
constexpr int MaxBeforeSurfaceMm = 150;
constexpr int BottomRows = 3;  // a knee in them is as good as out of the picture
constexpr float NoScore = -1;

// The line in the middle of the leg that has this piece of outline, from its upper end down.
LimbSegment BoneBeside(const LimbSegment& outline) {
  const XnVector3D sight = Normalize3(Midpoint(outline.start, outline.end));
  const XnVector3D inwards = Normalize3(Cross(outline.direction, sight)) * OutlineToBoneMm;
  const XnPoint3D start = outline.start + inwards, end = outline.end + inwards;
  return end.Y >= start.Y ? LimbSegment(end, start) : LimbSegment(start, end);
}

// The column in which one side of a user ends, from where it was in the row above. Nothing where that is an edge of the
// picture. Outwards is -1 on the left side and 1 on the right.
std::optional<int> FollowOutline(ConstMap labels, int userId, int x, int y, int outwards) {
  const auto edge = [&](int direction) { return direction < 0 ? 0 : labels.Width() - 1; };
  if (labels(x, y) == userId) {
    while (x != edge(outwards) && labels(x + outwards, y) == userId)
      x += outwards;
    return x == edge(outwards) ? std::nullopt : std::optional(x);
  }
  while (x != edge(-outwards) && labels(x, y) != userId)
    x -= outwards;
  return x == edge(-outwards) ? std::nullopt : std::optional(x);
}

// The search for one side's leg. Of equally good ones the first stays.
class LegSearch {
public:
  LegSearch(const TrackerFrame& frame, const SkeletonPose& pose, const Contours& contours,
            const JointLimitTable& hipLimits, int side)
      : m_level(frame.levels[contours.resolution]),
        m_labels(contours.labels),
        m_nUserId(frame.user.id),
        m_torso(pose.torso),
        m_hipLimits(hipLimits),
        m_nSide(side),
        m_hip(pose.legs[side].root),
        m_fThighMm(frame.body.upperLegLength),
        m_fShinMm(frame.body.lowerLegLength) {}

  void Try(const LimbSegment& bone) {
    const float distance = Distance3(m_hip, bone.ClosestPoint(m_hip));
    if (distance <= m_fThighMm) TryAsThigh(bone);
    if (distance <= m_fThighMm + m_fShinMm) TryAsShin(bone);
  }

  const std::optional<LimbCandidateInfo>& Best() const { return m_best; }

private:
  // This is only for a leg that shows no shin.
  void TryAsThigh(const LimbSegment& bone) {
    if (bone.Line().DistanceToPoint(m_hip) > MaxHipToThighLineMm) return;
    const XnPoint3D knee = bone.GetPoint(bone.Project(m_hip) + m_fThighMm);
    const XnPoint3D foot = knee + Normalize3(knee - m_hip) * m_fShinMm;
    if (IsKneeHidden(knee) && CheckLeg(knee, foot) && CheckSegmentAgainstDepth(m_hip, knee))
      Offer(knee, foot, false, 0);
  }

  // The more of the shin lies along the bone, the better.
  void TryAsShin(const LimbSegment& bone) {
    const std::optional<float> kneeAt = FindKnee(bone);
    if (!kneeAt) return;
    const float footAt = *kneeAt + m_fShinMm;
    const XnPoint3D knee = bone.GetPoint(*kneeAt), foot = bone.GetPoint(footAt);
    if (CheckLeg(knee, foot) && CheckSegmentAgainstDepth(m_hip, knee) && CheckSegmentAgainstDepth(knee, foot))
      Offer(knee, foot, true, std::min(footAt, bone.length) - std::max(*kneeAt, 0.0f));
  }

  // The place on the bone's line that is a thigh's length from the hip.
  std::optional<float> FindKnee(const LimbSegment& bone) const {
    const auto fitsThigh = [&](const XnPoint3D& knee) {
      const float length = Distance3(m_hip, knee);
      return MinThighShare * m_fThighMm <= length && length <= MaxThighShare * m_fThighMm;
    };
    if (fitsThigh(bone.start) && bone.start.Y < m_hip.Y) return 0;

    const auto [count, points] = IntersectLineWithSphere({m_hip, m_fThighMm}, bone.Line());
    if (count < 0) return std::nullopt;
    XnPoint3D knee = count == 2 && !(points[0].Y < m_hip.Y) ? points[1] : points[0];
    if (count == 0) {
      knee = bone.Line().ClosestPoint(m_hip);
      if (!fitsThigh(knee)) return std::nullopt;
    }
    const float kneeAt = bone.Project(knee);
    return kneeAt < bone.length && knee.Y < m_hip.Y ? std::optional(kneeAt) : std::nullopt;
  }

  bool IsKneeHidden(const XnPoint3D& knee) const {
    const auto [x, y] = m_level.converter->ProjectTruncated(knee);
    if (!m_level.depth.Contains(x, y) || y >= m_level.depth.Height() - BottomRows) return true;
    const int depth = m_level.depth(x, y);
    return m_labels(x, y) != m_nUserId && depth != 0 && depth < Truncate(knee.Z + 0.5f) - MinOccluderMm;
  }

  bool CheckLeg(const XnPoint3D& knee, const XnPoint3D& foot) const {
    return m_hipLimits.IsAllowed(ComputeLegAnglesOfJoints(m_torso, m_hip, knee, foot, m_nSide, false), false);
  }

  // Whether all of it is in the user, behind something else, or out of the picture.
  bool CheckSegmentAgainstDepth(const XnPoint3D& from, const XnPoint3D& to) const {
    for (const float share : {0.0f, 0.25f, 0.5f, 0.75f, 1.0f}) {
      const XnPoint3D sample = from + (to - from) * share;
      const auto [x, y] = m_level.converter->ProjectTruncated(sample);
      if (!m_level.depth.Contains(x, y)) continue;
      const int depth = m_level.depth(x, y), sampleDepth = Truncate(sample.Z + 0.5f);
      const bool fits = m_labels(x, y) == m_nUserId ? depth <= sampleDepth + MaxBeforeSurfaceMm
                                                    : depth != 0 && depth <= sampleDepth - MinOccluderMm;
      if (!fits) return false;
    }
    return true;
  }

  void Offer(const XnPoint3D& knee, const XnPoint3D& foot, bool isFootSeen, float score) {
    if (!(score > m_fBestScore)) return;
    m_fBestScore = score;
    m_best = {.source = CandidateSource::LimbSegments,
              .root = m_hip,
              .middle = knee,
              .end = foot,
              .middleConfidence = 1,
              .endConfidence = isFootSeen ? 1.0f : 0.0f};
  }

  const MultiResLevel& m_level;
  ConstMap m_labels;
  int m_nUserId;
  const Frame3D& m_torso;
  const JointLimitTable& m_hipLimits;
  int m_nSide;
  XnPoint3D m_hip;
  float m_fThighMm;
  float m_fShinMm;

  std::optional<LimbCandidateInfo> m_best;
  float m_fBestScore = NoScore;
};

}  // namespace

PerSide<std::optional<LimbCandidateInfo>> LegDetector3::Detect(const TrackerFrame& frame, const SkeletonPose& pose,
                                                               const Contours& contours,
                                                               const JointLimitTable& hipLimits) {
  if (contours.segments.empty()) return {};
  const Pixel pelvis =
      frame.levels[contours.resolution].converter->ProjectTruncated(ComputePelvisCenter(pose.torso, frame.body));
  if (!contours.labels.Contains(pelvis.x, pelvis.y)) return {};

  PerSide<std::optional<LimbCandidateInfo>> legs;
  for (const int side : BothSides) {
    MarkOutline(contours, frame.user.id, pelvis, side);
    LegSearch search(frame, pose, contours, hipLimits, side);
    for (size_t i = 0; i < contours.segments.size(); ++i) {
      const ContourSegment& segment = contours.segments[i];
      const float rise = segment.line.end.Y - segment.line.start.Y;
      const bool facesOutwards = side == LeftSide ? rise >= 0 : rise <= 0;
      if (m_isOnOutline[i] && segment.strong && facesOutwards) search.Try(BoneBeside(segment.line));
    }
    legs[side] = search.Best();
  }
  return legs;
}

// Goes down from the pelvis, until the outline meets an edge of the picture.
void LegDetector3::MarkOutline(const Contours& contours, int userId, Pixel pelvis, int side) {
  m_isOnOutline.assign(contours.segments.size(), false);
  std::optional<int> x = pelvis.x;
  for (int y = pelvis.y; y < contours.labels.Height(); ++y) {
    x = FollowOutline(contours.labels, userId, *x, y, side == LeftSide ? -1 : 1);
    if (!x) return;
    if (const int segment = contours.SegmentAt(*x, y); segment != ContourSegment::None) m_isOnOutline[segment] = true;
  }
}
