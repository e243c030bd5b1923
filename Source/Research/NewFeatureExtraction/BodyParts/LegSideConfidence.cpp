/*
 * Moves each leg's confidence by at most one step per call, judging by depth and labels sampled
 * along the tracked limbs. Evidence is gathered for both legs before either votes, because a vote
 * also depends on what was seen at the other knee. A leg votes when it lies on the user as seen
 * from one hip but not from the other. Labels and depth at the knees add votes only while the hips
 * are in view. What lasts between calls is kept in the caller's legs.
 */
#include "Research/NewFeatureExtraction/BodyParts/LegSideConfidence.h"

#include <algorithm>
#include <cstdlib>

#include "SensorUtilities/Geometry/LimbSegment.h"

namespace {

constexpr double ConfidenceStep = 0.3;
constexpr float CrossingShareOfHips = 0.3f;
constexpr float MinFacingCosine = 0.5f;
constexpr float NearShinSquaredMm = 200 * 200;

constexpr int SamplesPerSegment = 10;
constexpr int MaxDepthStepMm = 80;
constexpr int OffUserDepthMm = 10000;

// The knees have changed sides, and the thighs are close enough for the trackers to mix them up.
bool AreTrackedLegsCrossed(const TrackedLegs& legs, const Frame3D& torso, const BodyParameters& body) {
  const TrackedLeg &left = legs[LeftSide], &right = legs[RightSide];
  // With hips 300 mm wide the limit is 90 mm: the right knee must be at least that far past the
  // left one, and the thighs no farther apart than that at their closest.
  const float limit = CrossingShareOfHips * body.hipWidth;
  return Dot(right.middle - left.middle, Normalize3(torso.Axis(0))) <= -limit &&
         SegmentToSegmentDistance({left.root, left.middle}, {right.root, right.middle}) <= limit;
}

// What a row of samples along a thigh or shin has met.
struct SegmentSamples {
  bool onUser = false;  // as far as it lies in the picture, and some of it does
  bool continuous = true;
};

SegmentSamples SampleSegment(const MultiResLevel& level, int userId, const XnPoint3D& from, const XnPoint3D& to) {
  const ImagePoint start = level.converter->Project(from), path = level.converter->Project(to) - start;
  SegmentSamples samples;
  int inImage = 0, onUser = 0, previousDepth = 0;
  for (int k = 0; k < SamplesPerSegment; ++k) {
    const auto [x, y] = Truncate(start + path * (static_cast<float>(k) / (SamplesPerSegment - 1)));
    const bool isUser = level.labels.ValueOrZero(x, y) == userId;
    const int depth = isUser ? level.depth(x, y) : 0;
    inImage += level.depth.Contains(x, y);
    onUser += isUser;
    if (k > 0 && std::abs(depth - previousDepth) > MaxDepthStepMm) samples.continuous = false;
    // A miss is compared as 0 but remembered as 10000, so two misses in a row still differ and
    // break continuity; remembered as 0 they would pass. A sample outside the picture is a miss
    // too, so a cropped thigh can be on the user and yet not continuous.
    previousDepth = depth != 0 ? depth : OffUserDepthMm;
  }
  samples.onUser = inImage > 0 && onUser == inImage;
  return samples;
}

// What the picture says about one tracked leg.
struct LegSideEvidence {
  int kneeColumn;
  bool hipOnBody;
  bool kneeOnOwnLeg;
  bool kneeNearerOtherLeg;
  SegmentSamples thigh;
  SegmentSamples thighFromOtherHip;
  SegmentSamples shin;

  bool IsClear() const { return hipOnBody && kneeOnOwnLeg && !kneeNearerOtherLeg && thigh.continuous; }
};

LegSideEvidence GatherEvidence(const TrackerFrame& frame, const BodyLabels& labels, const TrackedLegs& legs, int side,
                               bool areHipsInView) {
  const int resolution = std::min(frame.workLevel, QQVGA);
  const MultiResLevel& level = frame.levels[resolution];
  const WorldPointConverter& converter = *level.converter;
  const TrackedLeg &leg = legs[side], &other = legs[OtherSide(side)];

  const BodyLabel hipLabel = labels.coarse.At(converter.ProjectTruncated(leg.root), resolution);
  const bool isHipLabel = hipLabel == BodyLabel::Torso || hipLabel == BodyLabel::LULeg || hipLabel == BodyLabel::RULeg;

  const Pixel knee = converter.ProjectTruncated(leg.middle);
  // This is the surface seen at the knee's pixel, not the tracked joint. If the other leg covers
  // the knee, the point lies on that leg: at 60 mm from its shin and 250 mm from the knee's own,
  // it counts as nearer the other leg.
  const XnPoint3D seenKnee = converter.PixelToWorld(knee.x, knee.y, level.depth.ValueOrZero(knee.x, knee.y));
  const float fromOwnShin = LimbSegment(leg.middle, leg.end).DistanceSquaredToPoint(seenKnee);
  const float fromOtherShin = LimbSegment(other.middle, other.end).DistanceSquaredToPoint(seenKnee);

  return {.kneeColumn = knee.x,
          .hipOnBody = areHipsInView && isHipLabel,
          .kneeOnOwnLeg = IsLegLabel(labels.coarse.At(knee, resolution), side) && fromOwnShin < NearShinSquaredMm,
          .kneeNearerOtherLeg = fromOtherShin < fromOwnShin && fromOtherShin < NearShinSquaredMm,
          .thigh = SampleSegment(level, frame.user.id, leg.root, leg.middle),
          .thighFromOtherHip = SampleSegment(level, frame.user.id, other.root, leg.middle),
          .shin = SampleSegment(level, frame.user.id, leg.middle, leg.end)};
}

// 1 for the leg's own hip, -1 for the other one; 0 when nothing speaks for either, or something for each.
int Vote(const LegSideEvidence& leg, const LegSideEvidence& other, bool areBothInPlace) {
  const bool fits = leg.thigh.onUser && leg.shin.onUser;
  const bool fitsOtherHip = leg.thighFromOtherHip.onUser && leg.shin.onUser;
  // The other knee is seen on this leg, and the way to it from this hip has no step in depth. Both
  // tracked legs then follow one real leg, and it hangs from this hip.
  const bool otherKneeIsOnThisLeg = leg.IsClear() && other.kneeNearerOtherLeg && other.thighFromOtherHip.continuous;
  const bool forOwnHip = areBothInPlace || (fits && !fitsOtherHip) || otherKneeIsOnThisLeg;
  const bool forOtherHip = fitsOtherHip && !fits;
  return forOwnHip - forOtherHip;
}

}  // namespace

void UpdateLegSideConfidence(const LegTrackerSettings& settings, const TrackerFrame& frame, const FittedTorso& torso,
                             const BodyLabels& labels, const TrackedArms& arms, TrackedLegs& legs) {
  if (!torso || !settings.useSideConfidence) return;
  const Frame3D& torsoFrame = torso->m_frame;
  const auto isTracked = [](const TrackedLimb& limb) { return limb.state == LimbState::Tracked; };
  // Tracking is tested first, so that crossing is judged only from joints that are tracked now.
  if (!std::ranges::all_of(legs, isTracked) || AreTrackedLegsCrossed(legs, torsoFrame, frame.body)) {
    legs[LeftSide].sideConfidence = legs[RightSide].sideConfidence = 0;
    return;
  }

  // An arm that is not accounted for could lie in front of a hip.
  const auto isSeenToItsEnd = [&](const TrackedArm& arm) { return isTracked(arm) && arm.endObserved; };
  // A cosine of 0.5 lets the torso turn up to 60 degrees from the camera. When this is false
  // neither leg can be clear, and only the fit to the two hips still votes.
  const bool areHipsInView = torsoFrame.Axis(2).Z > MinFacingCosine && std::ranges::all_of(arms, isSeenToItsEnd);
  const PerSide<LegSideEvidence> evidence = {GatherEvidence(frame, labels, legs, LeftSide, areHipsInView),
                                             GatherEvidence(frame, labels, legs, RightSide, areHipsInView)};
  const bool areBothInPlace = std::ranges::all_of(evidence, &LegSideEvidence::IsClear) &&
                              evidence[RightSide].kneeColumn > evidence[LeftSide].kneeColumn &&
                              Dot(legs[RightSide].middle - legs[LeftSide].middle, torsoFrame.Axis(0)) > 0;

  for (const int side : BothSides) {
    const int vote = Vote(evidence[side], evidence[OtherSide(side)], areBothInPlace);
    float& confidence = legs[side].sideConfidence;
    // From 0.5 one vote leads to 0.8, and a second is cut from 1.1 to 1. From 0 it takes four
    // votes to reach 1.
    confidence = std::clamp(static_cast<float>(confidence + vote * ConfidenceStep), 0.0f, 1.0f);
  }
}
