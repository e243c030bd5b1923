#pragma once

#include <memory>
#include <string>

#include "Research/NewFeatureExtraction/Records/BodyLabelRecorder.h"
#include "Research/NewFeatureExtraction/Settings/ResolutionSettings.h"
#include "Research/NewFeatureExtraction/Silhouette/LabelCleanup.h"
#include "Research/NewFeatureExtraction/Silhouette/PoseLabelling.h"
#include "Research/NewFeatureExtraction/Silhouette/ZoDepthBasedUpscaler.h"

// Tells which part of the body each of a user's pixels shows, from the pose of the frame before.
class BodySegmentation {
public:
  BodySegmentation(const BodySegmentationSettings& settings, const ResolutionSettings& resolutions);

  // Only the parts that the pose has get pixels: with an empty pose all of the user is "Unknown".
  void Run(const TrackerFrame& frame, const SkeletonPose& previous, const MotionModel& motion,
           const TorsoModel& torsoModel);

  const BodyLabels& Labels() const { return m_labels; }
  const BodyLabelMap& PoseLabels() const { return m_labelling.Labels(); }  // the coarse ones before their clean-up

  // From the next frame on, the coarse labels also go to two files in this folder, which are written anew.
  void StartRecording(const std::string& dataDirectory);
  void StopRecording() { m_pRecorder.reset(); }

private:
  PoseLabelling m_labelling;
  LabelCleanup m_cleanup;
  ZoDepthBasedUpscaler m_upscaler;
  BodyLabels m_labels;
  std::unique_ptr<BodyLabelRecorder> m_pRecorder;
};
