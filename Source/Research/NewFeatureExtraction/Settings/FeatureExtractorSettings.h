#pragma once

#include <string>

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "Research/NewFeatureExtraction/Model/MotionModelSettings.h"
#include "Research/NewFeatureExtraction/Settings/ArmTrackerSettings.h"
#include "Research/NewFeatureExtraction/Settings/BodyPartDetectorSettings.h"
#include "Research/NewFeatureExtraction/Settings/BodySegmentationSettings.h"
#include "Research/NewFeatureExtraction/Settings/CalibrationControlSettings.h"
#include "Research/NewFeatureExtraction/Settings/CalibrationSettings.h"
#include "Research/NewFeatureExtraction/Settings/CandidateSettings.h"
#include "Research/NewFeatureExtraction/Settings/DistanceFromEdgesSettings.h"
#include "Research/NewFeatureExtraction/Settings/HandFilterSettings.h"
#include "Research/NewFeatureExtraction/Settings/HeadTrackerSettings.h"
#include "Research/NewFeatureExtraction/Settings/IneffectiveSettings.h"
#include "Research/NewFeatureExtraction/Settings/LbsSettings.h"
#include "Research/NewFeatureExtraction/Settings/LegDetector2Settings.h"
#include "Research/NewFeatureExtraction/Settings/LegDetector3Settings.h"
#include "Research/NewFeatureExtraction/Settings/LegTrackerSettings.h"
#include "Research/NewFeatureExtraction/Settings/MedialAxisSettings.h"
#include "Research/NewFeatureExtraction/Settings/OutputSettings.h"
#include "Research/NewFeatureExtraction/Settings/PoseChoiceSettings.h"
#include "Research/NewFeatureExtraction/Settings/PoseScoringSettings.h"
#include "Research/NewFeatureExtraction/Settings/ResolutionSettings.h"
#include "Research/NewFeatureExtraction/Settings/TorsoCandidateSettings.h"
#include "Research/NewFeatureExtraction/Settings/TorsoFittingSettings.h"
#include "Research/NewFeatureExtraction/Settings/TorsoModelCreatorSettings.h"
#include "Research/NewFeatureExtraction/Settings/TorsoModelSettings.h"
#include "Research/NewFeatureExtraction/Settings/TorsoSegmentationSettings.h"
#include "Research/NewFeatureExtraction/Settings/WindowedPoseOptimizerSettings.h"

// All that "FeatureExtraction.ini" says about the skeleton tracker. It is read once; every stage copies its part.
struct FeatureExtractorSettings {
  // Section "FeatureExtractor", by who reads it.
  bool SSE = true;  // the vectorised kernels; both kinds give the same results
  ResolutionSettings resolutions;
  CalibrationControlSettings calibrationControl;
  CandidateSettings candidates;
  TorsoCandidateSettings torsoCandidates;
  TorsoSegmentationSettings torsoSegmentation;
  PoseChoiceSettings poseChoice;
  OutputSettings output;
  IneffectiveSettings ineffective;

  // The other sections.
  BodyParameters bodyParameters;
  CalibrationSettings calibration;
  TorsoModelSettings torsoModel;
  TorsoModelCreatorSettings torsoModelCreator;
  DistanceFromEdgesSettings distanceFromEdges;
  HandFilterSettings handFilter;
  MedialAxisSettings medialAxis;
  BodySegmentationSettings bodySegmentation;
  MotionModelSettings motionModel;
  BodyPartDetectorSettings bodyPartDetector;
  LegDetector2Settings legDetector2;
  LegDetector3Settings legDetector3;
  TorsoFittingSettings torsoFitting;
  HeadTrackerSettings headTracker;
  ArmTrackerSettings armTracker;
  LegTrackerSettings legTracker;
  PoseScoringSettings poseScoring;
  WindowedPoseOptimizerSettings windowedPoseOptimizer;
  LbsSettings lbs;
};

// A missing file or key, and a value out of its bounds, leave the default. The resolutions are limited to what the
// working level offers. The three switches of the output are printed when they are read; they start from the values
// given, which an application may have set.
FeatureExtractorSettings ReadFeatureExtractorSettings(const std::string& path, int workLevel,
                                                      const OutputSettings& output = {});
