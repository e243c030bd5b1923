/*
 * Turns the chosen pose of a frame into the skeletons that are shown. Data runs one way: the pose
 * is published with its orientations, blended into the smoothed pose, and one of these two, as the
 * settings say, drives the fixed skeleton. The frame's validation comes afterwards and can take
 * the confidences away again, while the positions stay.
 */
#include "Research/NewFeatureExtraction/Pose/FrameOutput.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Pose/JointOrientation.h"
#include "Research/NewFeatureExtraction/Pose/PoseSmoothing.h"

namespace {

// The share that the old smoothed pose keeps, held within 0 and 1 so that the blend cannot
// overshoot.
float TrackingSmoothingWeight(const OutputSettings& settings) {
  return std::clamp(settings.smoothingFactor, 0.0f, 1.0f);
}

// The eighth power: the learned search has smoothed its joints already.
float LbsSmoothingWeight(const OutputSettings& settings) {
  // A factor of 0.5 becomes 1/256: a jump of 256 mm is followed for 255 mm at once.
  const float squared = TrackingSmoothingWeight(settings) * TrackingSmoothingWeight(settings);
  return (squared * squared) * (squared * squared);
}

// Even 0.01 becomes 1; applications see a joint either as sure or as unknown.
void MakeAllOrNothing(float& confidence) {
  confidence = confidence > 0 ? 1 : 0;
}

}  // namespace

void FrameOutput::FinishFrameTrackingMode(const SkeletonPose* chosen, const SkeletonPose* previous, FacingState facing,
                                          uint32_t frameId, const BodyParameters& body,
                                          const OutputSettings& settings) {
  if (!chosen)
    ClearConfidences(nullptr);
  else if (settings.UseLinearPrediction)
    PublishPrediction(*chosen, frameId);
  else
    Publish(*chosen);

  // Runs without a chosen pose as well, so that the cleared confidences reach the smoothed pose
  // too.
  SmoothOutputPose(m_smoothedPose, m_outputPose.pose, TrackingSmoothingWeight(settings));

  if (chosen && settings.UseSkeletonPostProcessing)
    m_fixedSkeletonUpdate.FollowPose(SourcePose(settings), previous, facing, m_fixedSkeleton);
  else if (chosen)
    FixedSkeletonUpdate::CopyPose(SourcePose(settings), m_fixedSkeleton);
  // Comes after the update, which sets orientations but no positions beyond the torso's.
  PlaceFixedSkeleton(body, settings);
}

void FrameOutput::FinishFrameLbsMode(const LbsFrameState& lbs, SkeletonPose* chosen, const BodyParameters& body,
                                     const OutputSettings& settings) {
  if (!lbs.userHasPixels) {
    ClearConfidences(chosen);
    // ClearConfidences does not cover the smoothed pose, which may be the one that is shown.
    m_smoothedPose.pose.ClearConfidences();
  }
  if (!lbs.userHasPixels || !lbs.resultValid || !chosen) return;

  Publish(*chosen);
  SmoothOutputPose(m_smoothedPose, m_outputPose.pose, LbsSmoothingWeight(settings));
  if (settings.UseSkeletonPostProcessing)
    FixedSkeletonUpdate::CopyPoseKeepingLostLegs(SourcePose(settings), m_fixedSkeleton);
  else
    FixedSkeletonUpdate::CopyPose(SourcePose(settings), m_fixedSkeleton);
  PlaceFixedSkeleton(body, settings);

  // Comes last because publishing has just set confidences: somebody not yet accepted has a
  // skeleton that moves but is not believed.
  if (!lbs.calibrated) ClearConfidences(chosen);
}

// The gate is asked last, so output that is invalid or has no torso does not change its state. The
// depth is the unsmoothed one.
void FrameOutput::ValidateFrameOutput(SkeletonPose* chosen, bool recentOutputValid) {
  const SkeletonPose& output = m_outputPose.pose;
  // Without a torso nothing is known of the distance: the gate stays as it is.
  if (!recentOutputValid || !output.hasTorso || !m_distanceGate.Update(output.torso.origin.Z)) ClearConfidences(chosen);
}

void FrameOutput::ClearConfidences(SkeletonPose* chosen) {
  m_fixedSkeleton.ClearConfidences();
  m_outputPose.pose.ClearConfidences();
  if (chosen) chosen->ClearConfidences();
}

// The distance gate is kept: a user who was believed before the pause may come back somewhat
// nearer.
void FrameOutput::ResetTracking() {
  m_outputPose.pose.ClearPresence();
  m_smoothedPose.pose.ClearPresence();
}

// The shown skeleton starts with its arms out, while the one that lost limbs sink towards has them
// down. Confidences need their own clearing, since the skeleton's reset leaves them.
void FrameOutput::ResetToRestPose(const BodyParameters& body, const XnPoint3D& torsoPosition) {
  m_fixedSkeleton.ResetToRestPose(FixedSkeleton::RestPose::ArmsOut, body, torsoPosition);
  m_fixedSkeletonUpdate.ResetToRestPose(body, torsoPosition);
  ClearConfidences(nullptr);
}

void FrameOutput::SetBoneLengths(const BodyParameters& body) {
  m_fixedSkeleton.SetBoneLengths(body);
}

// Post-processing also shows the fixed skeleton, but without fixed lengths its bones are fitted
// anew in every frame.
const SkeletonInterface& FrameOutput::Skeleton(const OutputSettings& settings) const {
  if (settings.UseFixedLengthSkeleton || settings.UseSkeletonPostProcessing) return m_fixedSkeleton;
  return SourcePose(settings);
}

void FrameOutput::Publish(const SkeletonPose& pose) {
  SkeletonPose& output = m_outputPose.pose = pose;
  ComputeJointOrientations(m_outputPose);
  MakeAllOrNothing(output.torsoConfidence);
  MakeAllOrNothing(output.headConfidence);
  for (const int side : BothSides) {
    for (LimbPose* limb : {&output.arms[side], &output.legs[side]}) {
      MakeAllOrNothing(limb->middleConfidence);
      MakeAllOrNothing(limb->endConfidence);
    }
  }
}

// Every chosen pose enters the history, also while the predictor is not ready and the pose is
// published unchanged.
void FrameOutput::PublishPrediction(const SkeletonPose& chosen, uint32_t frameId) {
  m_predictor.AddPose(chosen, frameId);
  Publish(m_predictor.IsReady() ? m_predictor.PredictPose() : chosen);
}

// The lengths must be settled first, as the world positions are built from them.
void FrameOutput::PlaceFixedSkeleton(const BodyParameters& body, const OutputSettings& settings) {
  if (!settings.UseFixedLengthSkeleton) m_fixedSkeleton.FitBoneLengths(SourcePose(settings), body);
  m_fixedSkeleton.UpdateWorldPositions();
}
