/*
 * Rates how plausible a skeleton is from its joints and limb axes alone, without the picture.
 * Lengths and cosines pass through ramps that turn them into scores from 0 to 1, and ScorePosture
 * and ScoreLegShape multiply theirs, so that a single 0 rejects the whole. Both lean on the
 * spine's direction: without a torso it is the zero vector, its cosines are 0, and both products
 * become 0.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/PostureScores.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/LearnedSearch/Ramps.h"

namespace {

constexpr float HandNearHeadMm = 350;

// Cosines of the angles from a thigh to the torso's front and to its spine, for a thigh that is raised backwards.
constexpr float MaxBackwardCosine = -0.5f;
// The first limit is an angle of 120 degrees from the front, the second one of about 96 degrees
// from the spine. A thigh must pass both, so one that only trails a little behind a standing body
// is not counted.
constexpr float MinRaisedCosine = -0.1f;

// How a head may sit. Its neck runs from the middle of the shoulders to the head's center.
struct HeadLimits {
  ScoreRamp tooShortMm;  // for a neck below the usual length
  ScoreRamp tooLongMm;   // for one above it
  ScoreRamp uprightness;
};
constexpr float UsualNeckMm = 150;
// A neck of 75 mm scores 0.5, one from 100 to 350 mm scores 1, and one of 450 mm 0.5 again. Full
// uprightness needs a cosine of 0.5, which is 60 degrees from the spine.
constexpr HeadLimits UsualHead{{50, 100}, {350, 550}, {0, 0.5f}};
constexpr HeadLimits HeadBesideHand{{30, 80}, {400, 600}, {0, 0.3f}};
constexpr ScoreRamp SidewaysTilt{0.6f, 1};  // the cosine between neck and shoulders

// Cosines, too.
constexpr ScoreRamp HipsAlongShoulders{-0.7f, -0.1f};
// Full score up to about 37 degrees between shin and thigh, none from 60 degrees on.
constexpr ScoreRamp ShinAlongThigh{0.5f, 0.8f};
constexpr ScoreRamp ThighDownwards{0.1f, 0.3f};
constexpr ScoreRamp TorsoTowardsCamera{0.1f, 0.25f};

// The torso's upward direction; (0, 0, 0) without a torso.
XnVector3D Spine(const PoseWithOrientations& skeleton) {
  if (!skeleton.pose.hasTorso) return {0, 0, 0};
  return Normalize3(skeleton.GetShoulderCenter().position - skeleton.GetHipCenter().position);
}

XnVector3D ShoulderLine(const SkeletonInterface& skeleton) {
  return Normalize3(skeleton.GetShoulder(LeftSide).position - skeleton.GetShoulder(RightSide).position);
}

// Without confidence in the leg's middle joint the thigh's direction means nothing, so such legs
// are left out of the judgement.
bool IsThighKnown(const LimbPose& leg) {
  return leg.present && leg.middleConfidence != 0;
}

float ScoreThighsForward(const PoseWithOrientations& skeleton) {
  if (!skeleton.pose.hasTorso) return 1;
  const XnVector3D front = -skeleton.pose.torso.Axis(2);
  const XnVector3D spine = Spine(skeleton);
  // The torso's third axis points to its back, hence the minus sign above.
  const auto isRaisedBackwards = [&](int side) {
    const XnVector3D thigh = skeleton.legFrames[side].upperAxis;
    return IsThighKnown(skeleton.pose.legs[side]) && Dot(front, thigh) < MaxBackwardCosine &&
           Dot(thigh, spine) > MinRaisedCosine;
  };
  return std::ranges::any_of(BothSides, isRaisedBackwards) ? 0 : 1;
}

float ScoreHeadPlacement(const PoseWithOrientations& skeleton) {
  const XnVector3D neck = skeleton.GetHead().position - skeleton.GetShoulderCenter().position;
  const float lengthMm = Length(neck);
  const bool isHandNear = IsHandNearHead(skeleton);
  const HeadLimits& limits = isHandNear ? HeadBesideHand : UsualHead;
  // Both ramps give 1 at the usual length, so the score does not jump where one takes over from
  // the other.
  const float lengthScore =
      lengthMm > UsualNeckMm ? Fall(lengthMm, limits.tooLongMm) : Rise(lengthMm, limits.tooShortMm);
  const float score = lengthScore * Rise(Dot(Spine(skeleton), Normalize3(neck)), limits.uprightness);
  // A head leaning towards a shoulder loses score from a cosine of 0.6 on; at 0.8 half is left.
  // With a hand near the head this is not asked.
  return isHandNear ? score : score * Fall(std::abs(Dot(ShoulderLine(skeleton), Normalize3(neck))), SidewaysTilt);
}

float ScoreShoulderHipAlignment(const SkeletonInterface& skeleton) {
  const XnVector3D hipLine = Normalize3(skeleton.GetHip(LeftSide).position - skeleton.GetHip(RightSide).position);
  // Hips turned crosswise to the shoulders, with a cosine of 0, still score 1. At -0.4 the score
  // is 0.5, and from -0.7 down it is 0.
  return Rise(Dot(ShoulderLine(skeleton), hipLine), HipsAlongShoulders);
}

// The cosine between the torso's downward direction and the thigh that is further from it.
float ComputeThighUprightness(const PoseWithOrientations& skeleton) {
  const auto cosine = [&](int side) {
    // A missing leg counts as a cosine of 0, which lies below the ramp, so ScoreLegShape is 0
    // unless both legs are present.
    return skeleton.pose.legs[side].present ? -Dot(skeleton.legFrames[side].upperAxis, Spine(skeleton)) : 0;
  };
  return std::min(cosine(LeftSide), cosine(RightSide));
}

float ScoreKneeStraightness(const PoseWithOrientations& skeleton) {
  // With either thigh unknown there is no verdict, and the factor 1 leaves the decision to the
  // thighs' uprightness.
  if (!std::ranges::all_of(skeleton.pose.legs, IsThighKnown)) return 1;
  float sum = 0;
  for (const LimbOrientation& leg : skeleton.legFrames)
    sum += Rise(std::abs(Dot(leg.upperAxis, leg.lowerAxis)), ShinAlongThigh);
  return sum / 2;
}

}  // namespace

float TorsoFacingScore(const SkeletonInterface& skeleton) {
  // The two diagonals of the torso span its plane, so their cross product is its normal. Only
  // views close to the side lose score: full marks reach to about 75 degrees from the camera's
  // axis, and 0 begins at about 84.
  const XnVector3D normal = Cross(skeleton.GetShoulder(LeftSide).position - skeleton.GetHip(RightSide).position,
                                  skeleton.GetShoulder(RightSide).position - skeleton.GetHip(LeftSide).position);
  return Rise(std::abs(Normalize3(normal).Z), TorsoTowardsCamera);
}

float ScorePosture(const PoseWithOrientations& skeleton) {
  return ScoreThighsForward(skeleton) * ScoreHeadPlacement(skeleton) * ScoreShoulderHipAlignment(skeleton);
}

float ScoreLegShape(const PoseWithOrientations& skeleton) {
  return ScoreKneeStraightness(skeleton) * Rise(ComputeThighUprightness(skeleton), ThighDownwards);
}

bool IsHandNearHead(const SkeletonInterface& skeleton) {
  return std::ranges::any_of(BothSides, [&](int side) {
    return SquaredDistance3(skeleton.GetHand(side).position, skeleton.GetHead().position) <
           HandNearHeadMm * HandNearHeadMm;
  });
}
