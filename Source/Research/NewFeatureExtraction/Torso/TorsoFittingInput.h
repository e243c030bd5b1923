#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "Research/NewFeatureExtraction/Model/HandFilterResult.h"
#include "Research/NewFeatureExtraction/Model/HeadVisibility.h"
#include "Research/NewFeatureExtraction/Model/MotionModel.h"
#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Model/TorsoDetection.h"
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"
#include "Research/NewFeatureExtraction/Model/TrackedArm.h"
#include "Research/NewFeatureExtraction/Model/TrackedHead.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

// What the earlier stages of a frame give to the torso's fitting.
struct TorsoFittingInput {
  const TrackerFrame& frame;
  const TorsoModel& model;  // a valid one
  const TorsoDetection& detection;
  const HandFilterResult& narrowParts;
  const BodyLabels& labels;
  const BodyPartCandidates& candidates;
  const TrackedHead& trackedHead;
  const HeadVisibility& headVisibility;
  const TrackedArms& arms;
  const MotionModel& motion;
  const std::optional<PoseCandidate>& previous;
  const Frame3D* learnedTorso = nullptr;               // only while the learned search runs
  const XnMatrix3X3* orientationWhenHidden = nullptr;  // only of somebody who was hidden a moment ago
};
