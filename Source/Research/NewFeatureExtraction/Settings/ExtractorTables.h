/*
 * Ties the text of each key in the ini file to the struct member that receives its value, with one
 * table for each struct that section "FeatureExtractor" is split into. An entry gives the key, a
 * pointer to member and, where needed, the lowest and highest value and a list of names. Because
 * the pointers name a member and not an object, ReadFeatureExtractorSettings can hand a table and
 * the matching part of its settings to ReadSettings, and the tests can walk the same tables. A
 * refused value leaves the member as it was, so the defaults live in the structs and not here.
 */
#pragma once

#include "Research/NewFeatureExtraction/Settings/FeatureExtractorSettings.h"
#include "SensorUtilities/Settings/SettingsTable.h"

// The keys of section "FeatureExtractor", with the bounds that the stages rely on.
namespace SettingsTables {

// SSE is a direct member of FeatureExtractorSettings and belongs to none of its parts, so this
// table is typed on the whole struct.
inline constexpr Setting<FeatureExtractorSettings> KernelTable[] = {{"SSE", &FeatureExtractorSettings::SSE}};

// Values are written as names such as VGA; QQQQVGA and INVALID leave the default. The bounds here
// are only the first limit: after the reading, LimitTo lowers the results to suit the working
// level. BodyPartDetectorRes=VGA passes this table, for example, but ends as QVGA when the working
// level is QQVGA.
inline constexpr Setting<ResolutionSettings> ResolutionSettingsTable[] = {
    {"HandFilterRes", &ResolutionSettings::handFilterRes, QQQVGA, SXGA, ResolutionNames},
    {"BodySegmentationRes", &ResolutionSettings::bodySegmentationRes, QQQVGA, SXGA, ResolutionNames},
    {"BodySegmentationUpscaledRes", &ResolutionSettings::bodySegmentationUpscaledRes, QQQVGA, SXGA, ResolutionNames},
    {"BodyPartDetectorRes", &ResolutionSettings::bodyPartDetectorRes, QQQVGA, SXGA, ResolutionNames},
    {"LegTrackerRes", &ResolutionSettings::legTrackerRes, QQQVGA, SXGA, ResolutionNames},
    {"TorsoSegmentationRes", &ResolutionSettings::torsoSegmentationRes, QQQVGA, SXGA, ResolutionNames},
    {"DilatedRes", &ResolutionSettings::dilatedRes, QQQVGA, SXGA, ResolutionNames},
    {"DistanceTransformRes", &ResolutionSettings::distanceTransformRes, QQQVGA, SXGA, ResolutionNames},
};

// OverrideHeight takes effect only above 0, so its range reaches below zero merely to let a file
// switch it off with 0 or a negative number. The upper bound keeps an absurd height from scaling
// the body: 3001 is refused and the default of 0 stays.
inline constexpr Setting<CalibrationControlSettings> CalibrationControlSettingsTable[] = {
    {"AutoCalibrate", &CalibrationControlSettings::autoCalibrate},
    {"CalibrationPoseFrameCountThreshold", &CalibrationControlSettings::calibrationPoseFrameCountThreshold},
    {"ComputePoseBeforeCalibration", &CalibrationControlSettings::computePoseBeforeCalibration},
    {"StrictCalibrationPose", &CalibrationControlSettings::strictCalibrationPose},
    {"AutoBodyParameters", &CalibrationControlSettings::autoBodyParameters},
    {"OverrideHeight", &CalibrationControlSettings::OverrideHeight, -BodyParameters::MaxSizeMm,
     BodyParameters::MaxSizeMm},
    {"PsiPoseDetectorNoDetectionThreshold", &CalibrationControlSettings::psiPoseDetectorNoDetectionThreshold},
    {"CalibrationEventNoDetectionThreshold", &CalibrationControlSettings::calibrationEventNoDetectionThreshold},
    {"AlwaysRunCalibration", &CalibrationControlSettings::alwaysRunCalibration},
    {"AsyncCalibrationEnabled", &CalibrationControlSettings::AsyncCalibrationEnabled},
};

// BodyPartDetectionRate is the n of "every n-th frame", so it has to be at least 1; a 0 in the
// file is refused and leaves the default of 1. The three distances for the same candidate are
// written in plain millimetres, and CandidateSettings squares them on request: 150 for hands
// becomes 22500. Code that compares squared distances must take those methods and not the members.
inline constexpr Setting<CandidateSettings> CandidateSettingsTable[] = {
    {"BodyPartDetectionRate", &CandidateSettings::BodyPartDetectionRate, 1},
    {"UseMedialAxisForExtremes", &CandidateSettings::useMedialAxisForExtremes},
    {"AddMedialAxisFootCandidates2", &CandidateSettings::addMedialAxisFootCandidates2},
    {"AddLegDetector2Candidates", &CandidateSettings::addLegDetector2Candidates},
    {"AddLegDetector3Candidates", &CandidateSettings::addLegDetector3Candidates},
    {"UseTrackedCandidates", &CandidateSettings::useTrackedCandidates},
    {"UseTrackedHandCandidates", &CandidateSettings::useTrackedHandCandidates},
    {"UseTrackedFootCandidates", &CandidateSettings::useTrackedFootCandidates},
    {"UseOtherSideTrackedFootCandidates", &CandidateSettings::useOtherSideTrackedFootCandidates},
    {"HeadCandidateSameCandidateDistanceThreshold", &CandidateSettings::headCandidateSameCandidateDistanceThreshold},
    {"HandCandidateSameCandidateDistanceThreshold", &CandidateSettings::handCandidateSameCandidateDistanceThreshold},
    {"FootCandidateSameCandidateDistanceThreshold", &CandidateSettings::footCandidateSameCandidateDistanceThreshold},
    {"AllowSimilarCandidates", &CandidateSettings::allowSimilarCandidates},
    {"AllowSimilarCandidatesToTrackedOnes", &CandidateSettings::allowSimilarCandidatesToTrackedOnes},
    {"AllowMissingArms", &CandidateSettings::allowMissingArms},
    {"AllowMissingLegs", &CandidateSettings::allowMissingLegs},
    {"PartialModelLegHeuristic", &CandidateSettings::partialModelLegHeuristic},
    {"UseShoulderJointLimits", &CandidateSettings::useShoulderJointLimits},
    {"UseHipJointLimits", &CandidateSettings::useHipJointLimits},
    {"LowerArmOverlapThresholdRW", &CandidateSettings::lowerArmOverlapThresholdRW},
    {"LowerLegOverlapThresholdRW", &CandidateSettings::lowerLegOverlapThresholdRW},
    {"CrossedLegsMethod", &CandidateSettings::crossedLegsMethod},
    {"ForceCrossedLegs", &CandidateSettings::forceCrossedLegs},
    {"AddMedialAxisHandCandidates", &CandidateSettings::addMedialAxisHandCandidates},
    {"AddMedialAxisFootCandidates", &CandidateSettings::addMedialAxisFootCandidates},
};

// The second template argument adds IcpType to the types that a member may have, which the two fit
// types need. Their values are words such as "full_transformation", read in any case, and an
// unknown word leaves the default. Unlike the resolutions, these entries carry no list of names.
inline constexpr Setting<TorsoCandidateSettings, IcpType> TorsoCandidateSettingsTable[] = {
    {"AddTorsoCandidateFromFitting", &TorsoCandidateSettings::addTorsoCandidateFromFitting},
    {"AddSampledTorsoCandidates", &TorsoCandidateSettings::addSampledTorsoCandidates},
    {"AlwaysUseTorsoDetectorCandidate", &TorsoCandidateSettings::alwaysUseTorsoDetectorCandidate},
    {"BackfacingTorsoFix", &TorsoCandidateSettings::backfacingTorsoFix},
    {"UpsidedownTorsoFix", &TorsoCandidateSettings::upsidedownTorsoFix},
    {"IcpTypeStep1", &TorsoCandidateSettings::icpTypeStep1},
    {"IcpTypeStep2", &TorsoCandidateSettings::icpTypeStep2},
    {"MinLegalHandHeadDistanceRW", &TorsoCandidateSettings::minLegalHandHeadDistanceRW},
    {"AddTorsoCandidateFromOptimization", &TorsoCandidateSettings::addTorsoCandidateFromOptimization},
};

inline constexpr Setting<TorsoSegmentationSettings> TorsoSegmentationSettingsTable[] = {
    {"RunTorsoSegmentation", &TorsoSegmentationSettings::runTorsoSegmentation},
    {"TorsoSegmentationThreshold", &TorsoSegmentationSettings::torsoSegmentationThreshold},
};

// UseWindowedPoseOptimizer is a key of section "FeatureExtractor", while the optimizer's own
// numbers, such as NumFrames, stand in section "WindowedPoseOptimizer". Setting the switch in that
// other section would not reach this member.
inline constexpr Setting<PoseChoiceSettings> PoseChoiceSettingsTable[] = {
    {"UseWindowedPoseOptimizer", &PoseChoiceSettings::useWindowedPoseOptimizer},
    {"TemporalJumpPenaltyFactor", &PoseChoiceSettings::temporalJumpPenaltyFactor},
    {"LegUncrossingScoreThreshold", &PoseChoiceSettings::legUncrossingScoreThreshold},
    {"DisableCrossedLegsHysteresisWhenLegRaised", &PoseChoiceSettings::disableCrossedLegsHysteresisWhenLegRaised},
    {"UsePoseSimilarityScore", &PoseChoiceSettings::usePoseSimilarityScore},
    {"AddExtremePointsToDepthMapPointSamples", &PoseChoiceSettings::addExtremePointsToDepthMapPointSamples},
    {"AddDownsampledDepthToDepthMapPointSamples", &PoseChoiceSettings::addDownsampledDepthToDepthMapPointSamples},
    {"DepthMapPointSamplesAboveCOMOnly", &PoseChoiceSettings::depthMapPointSamplesAboveCOMOnly},
    {"AddSegmentMidpointsToDepthMapPointSamples", &PoseChoiceSettings::addSegmentMidpointsToDepthMapPointSamples},
};

// The reader recognises this table by the type OutputSettings and has its values printed as they
// are read. A switch moved to another struct would be read in silence. These members also start
// from what the caller passed in, so a key that the file lacks keeps the application's choice and
// not the struct's default.
inline constexpr Setting<OutputSettings> OutputSettingsTable[] = {
    {"UseFixedLengthSkeleton", &OutputSettings::UseFixedLengthSkeleton},
    {"UseSkeletonPostProcessing", &OutputSettings::UseSkeletonPostProcessing},
    {"UseLinearPrediction", &OutputSettings::UseLinearPrediction},
};

// These keys are read like the others, and the tests hold them to the same rule: the shipped file
// must name each of them, if only in a line that is commented out. An entry removed here therefore
// has to leave that file too, and a new one has to be added there.
inline constexpr Setting<IneffectiveSettings> IneffectiveSettingsTable[] = {
    {"TransformTrackedCandidatesToNewTorsoFrame", &IneffectiveSettings::transformTrackedCandidatesToNewTorsoFrame},
    {"ReallyTrackArms", &IneffectiveSettings::reallyTrackArms},
    {"ReallyTrackLegs", &IneffectiveSettings::reallyTrackLegs},
    {"HandCandidateTrackingDistanceThresholdRW", &IneffectiveSettings::handCandidateTrackingDistanceThresholdRW},
    {"FootCandidateTrackingDistanceThresholdRW", &IneffectiveSettings::footCandidateTrackingDistanceThresholdRW},
    {"UseOptimizedPose", &IneffectiveSettings::useOptimizedPose},
    {"KeepInvalidTrackedHead", &IneffectiveSettings::keepInvalidTrackedHead},
    {"KeepInvalidTrackedHand", &IneffectiveSettings::keepInvalidTrackedHand},
    {"KeepInvalidTrackedFoot", &IneffectiveSettings::keepInvalidTrackedFoot},
    {"ComputeSampledTorsoCandidates", &IneffectiveSettings::computeSampledTorsoCandidates},
    {"QQQQVGAEdgeThreshold", &IneffectiveSettings::QQQQVGAEdgeThreshold},
    {"QQQVGAEdgeThreshold", &IneffectiveSettings::QQQVGAEdgeThreshold},
    {"QQVGAEdgeThreshold", &IneffectiveSettings::QQVGAEdgeThreshold},
    {"QVGAEdgeThreshold", &IneffectiveSettings::QVGAEdgeThreshold},
    {"VGAEdgeThreshold", &IneffectiveSettings::VGAEdgeThreshold},
    {"SXGAEdgeThreshold", &IneffectiveSettings::SXGAEdgeThreshold},
    {"AllowMissingLimbsAsLastResortOnly", &IneffectiveSettings::allowMissingLimbsAsLastResortOnly},
    {"AddICPRotationTestSamples", &IneffectiveSettings::addICPRotationTestSamples},
    {"AddICPIntermediateTorsoSamples", &IneffectiveSettings::addICPIntermediateTorsoSamples},
    {"StaggeredICP", &IneffectiveSettings::staggeredICP},
    {"DistanceTransformMethod", &IneffectiveSettings::distanceTransformMethod},
};

}  // namespace SettingsTables
