#include "Research/NewFeatureExtraction/LearnedSearch/PostureScores.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/LearnedSearch/Ramps.h"

namespace {

constexpr float HandNearHeadMm = 350;
constexpr float UsualNeckMm = 150;  // from the shoulders to the head's centre: between too short and too long

// Upwards; (0, 0, 0) without a torso.
XnVector3D Spine(const PoseWithOrientations& skeleton) {
  if (!skeleton.pose.hasTorso) return {0, 0, 0};
  return Normalize3(skeleton.GetShoulderCenter().position - skeleton.GetHipCenter().position);
}

XnVector3D ShoulderLine(const SkeletonInterface& skeleton) {
  return Normalize3(skeleton.GetShoulder(LeftSide).position - skeleton.GetShoulder(RightSide).position);
}

bool IsThighKnown(const LimbPose& leg) {
  return leg.present && leg.middleConfidence != 0;
}

float ScoreThighsForward(const PoseWithOrientations& skeleton) {
  if (!skeleton.pose.hasTorso) return 1;
  const XnVector3D front = -skeleton.pose.torso.Axis(2), spine = Spine(skeleton);
  const auto isRaisedBackwards = [&](int side) {
    const XnVector3D thigh = skeleton.legFrames[side].upperAxis;
    return IsThighKnown(skeleton.pose.legs[side]) && Dot(front, thigh) < -0.5f && Dot(thigh, spine) > -0.1f;
  };
  return std::ranges::any_of(BothSides, isRaisedBackwards) ? 0 : 1;
}

float ScoreHeadPlacement(const PoseWithOrientations& skeleton) {
  const XnVector3D neck = skeleton.GetHead().position - skeleton.GetShoulderCenter().position;
  const float lengthMm = Length(neck);
  const float uprightness = Dot(Spine(skeleton), Normalize3(neck));
  if (IsHandNearHead(skeleton))
    return (lengthMm > UsualNeckMm ? Fall(lengthMm, 400, 600) : Rise(lengthMm, 30, 80)) * Rise(uprightness, 0, 0.3f);

  const float sidewaysTilt = std::abs(Dot(ShoulderLine(skeleton), Normalize3(neck)));
  return (lengthMm > UsualNeckMm ? Fall(lengthMm, 350, 550) : Rise(lengthMm, 50, 100)) * Rise(uprightness, 0, 0.5f) *
         Fall(sidewaysTilt, 0.6f, 1);
}

float ScoreShoulderHipAlignment(const SkeletonInterface& skeleton) {
  const XnVector3D hipLine = Normalize3(skeleton.GetHip(LeftSide).position - skeleton.GetHip(RightSide).position);
  return Rise(Dot(ShoulderLine(skeleton), hipLine), -0.7f, -0.1f);
}

// The cosine between the torso's downward direction and the thigh that is further from it.
float ComputeThighUprightness(const PoseWithOrientations& skeleton) {
  const auto cosine = [&](int side) {
    return skeleton.pose.legs[side].present ? -Dot(skeleton.legFrames[side].upperAxis, Spine(skeleton)) : 0;
  };
  return std::min(cosine(LeftSide), cosine(RightSide));
}

float ScoreKneeStraightness(const PoseWithOrientations& skeleton) {
  if (!std::ranges::all_of(skeleton.pose.legs, IsThighKnown)) return 1;
  float sum = 0;
  for (const LimbOrientation& leg : skeleton.legFrames)
    sum += Rise(std::abs(Dot(leg.upperAxis, leg.lowerAxis)), 0.5f, 0.8f);
  return sum / 2;
}

}  // namespace

float TorsoFacingScore(const SkeletonInterface& skeleton) {
  const XnVector3D normal = Cross(skeleton.GetShoulder(LeftSide).position - skeleton.GetHip(RightSide).position,
                                  skeleton.GetShoulder(RightSide).position - skeleton.GetHip(LeftSide).position);
  return Rise(std::abs(Normalize3(normal).Z), 0.1f, 0.25f);
}

float ScorePosture(const PoseWithOrientations& skeleton) {
  return ScoreThighsForward(skeleton) * ScoreHeadPlacement(skeleton) * ScoreShoulderHipAlignment(skeleton);
}

float ScoreLegShape(const PoseWithOrientations& skeleton) {
  return ScoreKneeStraightness(skeleton) * Rise(ComputeThighUprightness(skeleton), 0.1f, 0.3f);
}

bool IsHandNearHead(const SkeletonInterface& skeleton) {
  return std::ranges::any_of(BothSides, [&](int side) {
    return SquaredDistance3(skeleton.GetHand(side).position, skeleton.GetHead().position) <
           HandNearHeadMm * HandNearHeadMm;
  });
}
