#pragma once

#include <cstdint>

#include "Research/NewFeatureExtraction/Pose/DistanceGate.h"
#include "Research/NewFeatureExtraction/Pose/FixedSkeletonUpdate.h"
#include "Research/NewFeatureExtraction/Pose/JointLinearPredictor.h"
#include "Research/NewFeatureExtraction/Settings/OutputSettings.h"

// How the learned search stands with a user at the end of a frame.
struct LbsFrameState {
  bool userHasPixels = false;
  bool resultValid = false;  // it found joints in this frame
  bool calibrated = false;   // it has decided that he is a person
};

// The three skeletons of a user that an application may read: the chosen pose as it is, smoothed, and as a fixed
// skeleton. Every frame ends with one of the two FinishFrame calls and then ValidateFrameOutput.
//
// "chosen" is the frame's chosen pose, null when there is none. Where the output loses its confidences the chosen pose
// does too, so that the next frame does not rely on it.
class FrameOutput {
public:
  // After the limb trackers have been brought in line with the chosen pose, which also gives the facing state. The
  // previous pose may be absent.
  void FinishFrameTrackingMode(const SkeletonPose* chosen, const SkeletonPose* previous, FacingState facing,
                               uint32_t frameId, const BodyParameters& body, const OutputSettings& settings);

  // Without a result or a chosen pose the skeletons stay as they are.
  void FinishFrameLbsMode(const LbsFrameState& lbs, SkeletonPose* chosen, const BodyParameters& body,
                          const OutputSettings& settings);
  // Makes a pose the output pose at once, with all-or-nothing confidences; the other two skeletons do not follow.
  void Publish(const SkeletonPose& pose);

  // Takes the confidences from a user who is too near, or whose recent output is not valid. Only the learned search
  // finds it so (IsRecentOutputValid), and only while it is in charge.
  void ValidateFrameOutput(SkeletonPose* chosen, bool recentOutputValid = true);

  // Clears those of the output pose, the fixed skeleton and the chosen pose; also for the start of tracking.
  void ClearConfidences(SkeletonPose* chosen);
  // Forgets where the body was: the next pose is not smoothed towards the last.
  void ResetTracking();
  // Whenever a calibration has become usable. The skeleton has no confidence until the next pose.
  void ResetToRestPose(const BodyParameters& body, const XnPoint3D& torsoPosition);
  // For a calibration that ends while the skeleton is being shown: it stays where it is until the next pose.
  void SetBoneLengths(const BodyParameters& body);

  // The skeleton that the settings select for applications.
  const SkeletonInterface& Skeleton(const OutputSettings& settings) const;
  const PoseWithOrientations& OutputPose() const { return m_outputPose; }

private:
  void PublishPrediction(const SkeletonPose& chosen, uint32_t frameId);
  void PlaceFixedSkeleton(const BodyParameters& body, const OutputSettings& settings);
  const PoseWithOrientations& SourcePose(const OutputSettings& settings) const {
    return settings.smoothingEnabled ? m_smoothedPose : m_outputPose;
  }

  PoseWithOrientations m_outputPose;
  PoseWithOrientations m_smoothedPose;
  FixedSkeleton m_fixedSkeleton;

  JointLinearPredictor m_predictor;
  FixedSkeletonUpdate m_fixedSkeletonUpdate;
  DistanceGate m_distanceGate;
};
