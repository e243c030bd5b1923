#pragma once

#include <memory>

#include "Research/NewFeatureExtraction/BodyParts/JointLimitTable.h"
#include "Research/NewFeatureExtraction/Core/FeatureExtractorEvents.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsModel.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/FeatureExtractorSettings.h"

class SceneAnalyzer;

// What the trackers of all users have in common. Their manager owns it and brings it up to date for every frame.
struct FeatureExtractorSharedData {
  FeatureExtractorSettings settings;
  JointLimits jointLimits;
  std::unique_ptr<LbsModel> lbsModel;  // none when users calibrate by the pose
  int workLevel = QQVGA;
  FeatureExtractorEvents events;

  // This frame.
  SceneAnalyzer* sceneAnalyzer = nullptr;
  MultiResContainer levels;
  EdgeDistances edges;
  TrackerFloor floor;
};

// What applications set through a user node holds for all user nodes of the module.
inline OutputSettings& ModuleOutputSettings() {
  static OutputSettings settings;
  return settings;
}
