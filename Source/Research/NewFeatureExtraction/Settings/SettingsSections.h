#pragma once

#include "Research/NewFeatureExtraction/Settings/ExtractorTables.h"
#include "Research/NewFeatureExtraction/Settings/SectionTables.h"

// Calls visit(section, table, part) for every table, with the part of the settings that it fills.
void ForEachSettingsTable(FeatureExtractorSettings& settings, auto&& visit) {
  using namespace SettingsTables;
  visit("FeatureExtractor", KernelTable, settings);
  visit("FeatureExtractor", ResolutionSettingsTable, settings.resolutions);
  visit("FeatureExtractor", CalibrationControlSettingsTable, settings.calibrationControl);
  visit("FeatureExtractor", CandidateSettingsTable, settings.candidates);
  visit("FeatureExtractor", TorsoCandidateSettingsTable, settings.torsoCandidates);
  visit("FeatureExtractor", TorsoSegmentationSettingsTable, settings.torsoSegmentation);
  visit("FeatureExtractor", PoseChoiceSettingsTable, settings.poseChoice);
  visit("FeatureExtractor", OutputSettingsTable, settings.output);
  visit("FeatureExtractor", IneffectiveSettingsTable, settings.ineffective);
  visit("BodyParameters", BodyParametersTable, settings.bodyParameters);
  visit("Calibration", CalibrationSettingsTable, settings.calibration);
  visit("TorsoModel", TorsoModelSettingsTable, settings.torsoModel);
  visit("TorsoModelCreator", TorsoModelCreatorSettingsTable, settings.torsoModelCreator);
  visit("DistanceFromEdges", DistanceFromEdgesSettingsTable, settings.distanceFromEdges);
  visit("HandFilter", HandFilterSettingsTable, settings.handFilter);
  visit("MedialAxis", MedialAxisSettingsTable, settings.medialAxis);
  visit("BodySegmentation", BodySegmentationSettingsTable, settings.bodySegmentation);
  visit("MotionModel", MotionModelSettingsTable, settings.motionModel);
  visit("BodyPartDetector", BodyPartDetectorSettingsTable, settings.bodyPartDetector);
  visit("LegDetector2", LegDetector2SettingsTable, settings.legDetector2);
  visit("LegDetector3", LegDetector3SettingsTable, settings.legDetector3);
  visit("TorsoFitting", TorsoFittingSettingsTable, settings.torsoFitting);
  visit("HeadTracker", HeadTrackerSettingsTable, settings.headTracker);
  visit("ArmTracker", ArmTrackerSettingsTable, settings.armTracker);
  visit("LegTracker", LegTrackerSettingsTable, settings.legTracker);
  visit("PoseScoring", PoseScoringSettingsTable, settings.poseScoring);
  visit("WindowedPoseOptimizer", WindowedPoseOptimizerSettingsTable, settings.windowedPoseOptimizer);
  visit("LBS", LbsSettingsTable, settings.lbs);
}
