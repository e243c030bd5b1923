/*
 * Binds the keys of a settings file to the fields of the settings structs, with one constant table
 * for each section. An entry pairs a key with a pointer to a member and, where a stage needs it, a
 * lowest and a highest value; the tables hold no values themselves, and defaults stay in the
 * structs. An entry bounds its field alone and cannot express a relation between two fields. The
 * key is what existing files contain, so a field may be renamed freely, while a renamed key no
 * longer matches those files.
 */
#pragma once

#include <limits>

#include "Research/NewFeatureExtraction/Settings/FeatureExtractorSettings.h"
#include "SensorUtilities/Settings/SettingsTable.h"

// The keys of all other sections than "FeatureExtractor", with the bounds that the stages rely on.
namespace SettingsTables {

// For entries that need a highest value alone: the bounds are given by position, lowest first, so
// the lowest cannot be skipped. Minus infinity rules out no finite number. It is used for
// iteration counts, where zero and negative values stay allowed and the highest value limits the
// work.
inline constexpr double NoLowest = -std::numeric_limits<double>::infinity();
// Taken from BodyParameters so that the struct and these tables cannot disagree about the smallest
// size. Entries whose value may be zero, such as NeckHeight, give 0 instead of this bound.
inline constexpr double MinSizeMm = BodyParameters::MinSizeMm;
// Also used with its sign reversed, as the lowest value of offsets that may point either way, and
// as the limit of search distances and bin sizes that are no body measures.
inline constexpr double MaxSizeMm = BodyParameters::MaxSizeMm;

// Three kinds of range occur here. Lengths, widths and most radii start at MinSizeMm.
// MinHeadRadius and NeckHeight may be 0, so code that divides by either has to allow for that. The
// surface offsets run from -MaxSizeMm to MaxSizeMm, because they are signed shifts and not sizes.
// NarrowLinesShoulderWidthFactor is a factor and no length, so the millimetre bounds do not apply
// to it.
inline constexpr Setting<BodyParameters> BodyParametersTable[] = {
    {"Height", &BodyParameters::height, MinSizeMm, MaxSizeMm},
    {"ShoulderWidth", &BodyParameters::shoulderWidth, MinSizeMm, MaxSizeMm},
    {"UpperArmLength", &BodyParameters::upperArmLength, MinSizeMm, MaxSizeMm},
    {"LowerArmLength", &BodyParameters::lowerArmLength, MinSizeMm, MaxSizeMm},
    {"HeadHeight", &BodyParameters::headHeight, MinSizeMm, MaxSizeMm},
    {"MinHeadRadius", &BodyParameters::minHeadRadius, 0, MaxSizeMm},
    {"MaxHeadRadius", &BodyParameters::maxHeadRadius, MinSizeMm, MaxSizeMm},
    {"NeckHeight", &BodyParameters::neckHeight, 0, MaxSizeMm},
    {"TorsoHeight", &BodyParameters::torsoHeight, MinSizeMm, MaxSizeMm},
    {"HipWidth", &BodyParameters::hipWidth, MinSizeMm, MaxSizeMm},
    {"UpperLegLength", &BodyParameters::upperLegLength, MinSizeMm, MaxSizeMm},
    {"LowerLegLength", &BodyParameters::lowerLegLength, MinSizeMm, MaxSizeMm},
    {"HeadSurfaceOffset", &BodyParameters::headSurfaceOffset, -MaxSizeMm, MaxSizeMm},
    {"NarrowLinesShoulderWidthFactor", &BodyParameters::narrowLinesShoulderWidthFactor},
    {"UpperArmRadius", &BodyParameters::upperArmRadius, MinSizeMm, MaxSizeMm},
    {"LowerArmRadius", &BodyParameters::lowerArmRadius, MinSizeMm, MaxSizeMm},
    {"UpperLegRadius", &BodyParameters::upperLegRadius, MinSizeMm, MaxSizeMm},
    {"LowerLegRadius", &BodyParameters::lowerLegRadius, MinSizeMm, MaxSizeMm},
    {"UpperLegSurfaceOffset", &BodyParameters::upperLegSurfaceOffset, -MaxSizeMm, MaxSizeMm},
    {"LowerLegSurfaceOffset", &BodyParameters::lowerLegSurfaceOffset, -MaxSizeMm, MaxSizeMm},
    {"DefaultTorsoWidth", &BodyParameters::defaultTorsoWidth, MinSizeMm, MaxSizeMm},
    {"DefaultTorsoFrontRadius", &BodyParameters::defaultTorsoFrontRadius, MinSizeMm, MaxSizeMm},
    {"DefaultTorsoBackRadius", &BodyParameters::defaultTorsoBackRadius, MinSizeMm, MaxSizeMm},
};

// HistoryLength has to be at least 1, so that there is room for an entry, and at most 100, which
// limits what is kept. The other keys state no range here.
inline constexpr Setting<CalibrationSettings> CalibrationSettingsTable[] = {
    {"HistoryLength", &CalibrationSettings::HistoryLength, 1, 100},
    {"ClampElbow", &CalibrationSettings::ClampElbow},
    {"ImproveLimbs", &CalibrationSettings::ImproveLimbs},
    {"CompareToGroundTruthMode", &CalibrationSettings::CompareToGroundTruthMode},
    {"PathToGroundTruth", &CalibrationSettings::PathToGroundTruth},
    {"Fix2", &CalibrationSettings::Fix2},
};

// The lowest value of 1 keeps the grid from having no cells. The highest caps the work and memory
// that a settings file can ask for, so raising it needs a look at what the grid costs.
inline constexpr Setting<TorsoModelSettings> TorsoModelSettingsTable[] = {
    {"MaxImplicitSurfaceGridCellCount", &TorsoModelSettings::maxImplicitSurfaceGridCellCount, 1, 300},
};

// No entry here states a range, so a stage that needs one of these numbers to be positive or
// nonzero cannot take that from the table.
inline constexpr Setting<TorsoModelCreatorSettings> TorsoModelCreatorSettingsTable[] = {
    {"OldExtractionMethod", &TorsoModelCreatorSettings::oldExtractionMethod},
    {"IncludeHead", &TorsoModelCreatorSettings::includeHead},
    {"TorsoCalibrationFrameManualDZ", &TorsoModelCreatorSettings::torsoCalibrationFrameManualDZ},
    {"FrontRadiusScale", &TorsoModelCreatorSettings::frontRadiusScale},
    {"SuspiciousRadiusFactor", &TorsoModelCreatorSettings::suspiciousRadiusFactor},
    {"FixIDSharing", &TorsoModelCreatorSettings::fixIDSharing},
};

// Both keys also occur in the hand filter's table. They are told apart by their section and lead
// to different structs, so a value given for one is not seen by the other.
inline constexpr Setting<DistanceFromEdgesSettings> DistanceFromEdgesSettingsTable[] = {
    {"DepthEdgeStartThreshold", &DistanceFromEdgesSettings::depthEdgeStartThreshold},
    {"DepthEdgeEndThreshold", &DistanceFromEdgesSettings::depthEdgeEndThreshold},
};

// The first two keys set fields that are without effect; tuning starts at SideJumpThreshold.
// NarrowLinesMethod selects a rule by its number, but the table states no range for it.
// DistanceFromEdge deserves care when rule 1 is selected, since one value then moves both the
// reach of an edge and the width that counts as narrow.
inline constexpr Setting<HandFilterSettings> HandFilterSettingsTable[] = {
    {"DepthEdgeStartThreshold", &HandFilterSettings::depthEdgeStartThreshold},
    {"DepthEdgeEndThreshold", &HandFilterSettings::depthEdgeEndThreshold},
    {"SideJumpThreshold", &HandFilterSettings::sideJumpThreshold},
    {"CCDepthThreshold", &HandFilterSettings::CCDepthThreshold},
    {"NarrowLinesMethod", &HandFilterSettings::narrowLinesMethod},
    {"DistanceFromEdge", &HandFilterSettings::distanceFromEdge},
    {"SideOffsetDistance", &HandFilterSettings::sideOffsetDistance},
};

// The two pixel offsets are held between 0 and 1000: they are distances from a line's end in a
// fixed direction, and a negative one would turn the probe around. LineGrowingMaxDepthJump has no
// lowest value above 0, because 0 is meaningful and stops depth from splitting lines. That
// ExtremesMinPixelCount lies above ExtremesPixelsFromEdge, 4 against 2 by default, concerns two
// fields and cannot be stated here. The keys from MaxWidthRW to the end are without effect.
inline constexpr Setting<MedialAxisSettings> MedialAxisSettingsTable[] = {
    {"LineGrowingMaxXYJumpRW", &MedialAxisSettings::lineGrowingMaxXYJumpRW},
    {"LineGrowingMaxDepthJump", &MedialAxisSettings::lineGrowingMaxDepthJump},
    {"ExtremesDepthJumpThreshold", &MedialAxisSettings::extremesDepthJumpThreshold},
    {"ExtremesDepthJumpPixelSkip", &MedialAxisSettings::extremesDepthJumpPixelSkip, 0, 1000},
    {"ExtremesMaxWidthRW", &MedialAxisSettings::extremesMaxWidthRW},
    {"ExtremesMinPixelCount", &MedialAxisSettings::extremesMinPixelCount},
    {"ExtremesPixelsFromEdge", &MedialAxisSettings::extremesPixelsFromEdge, 0, 1000},
    {"ExtremesMinSeparationRW", &MedialAxisSettings::extremesMinSeparationRW},
    {"RunFootDetection", &MedialAxisSettings::runFootDetection},
    {"MaxWidthRW", &MedialAxisSettings::maxWidthRW},
    {"LineGrowingMaxWidthRW", &MedialAxisSettings::lineGrowingMaxWidthRW},
    {"LineGrowingMaxGap", &MedialAxisSettings::lineGrowingMaxGap},
    {"SegmentSplitDistanceThresholdRW", &MedialAxisSettings::segmentSplitDistanceThresholdRW},
    {"SegmentSplitMaxAngleDeg", &MedialAxisSettings::segmentSplitMaxAngleDeg},
    {"SegmentMinLengthRW", &MedialAxisSettings::segmentMinLengthRW},
    {"SegmentMaxAvgWidthRW", &MedialAxisSettings::segmentMaxAvgWidthRW},
    {"SegmentMaxWidthSlope", &MedialAxisSettings::segmentMaxWidthSlope},
};

// The radii may be 0 but not negative. TorsoThickness is signed, so code that uses it must not
// assume that it moves a surface in one direction only.
inline constexpr Setting<BodySegmentationSettings> BodySegmentationSettingsTable[] = {
    {"TorsoThickness", &BodySegmentationSettings::torsoThickness, -MaxSizeMm, MaxSizeMm},
    {"ArmRadius", &BodySegmentationSettings::armRadius, 0, MaxSizeMm},
    {"LegRadius", &BodySegmentationSettings::legRadius, 0, MaxSizeMm},
};

// The two keys that end in Rad are angular and take radians, unlike the angles of the other
// sections, which are in degrees. A quarter turn is 1.57 here; writing 90 would give a limit about
// 57 times too high. None of the speeds has a range that would catch such a mistake.
inline constexpr Setting<MotionModelSettings> MotionModelSettingsTable[] = {
    {"MaxHandDeviationSpeed", &MotionModelSettings::maxHandDeviationSpeed},
    {"MaxElbowDeviationSpeed", &MotionModelSettings::maxElbowDeviationSpeed},
    {"MaxLowerArmAngularDeviationSpeedRad", &MotionModelSettings::maxLowerArmAngularDeviationSpeedRad},
    {"MaxFootDeviationSpeed", &MotionModelSettings::maxFootDeviationSpeed},
    {"MaxKneeDeviationSpeed", &MotionModelSettings::maxKneeDeviationSpeed},
    {"MaxTorsoAngularSpeedRad", &MotionModelSettings::MaxTorsoAngularSpeedRad},
};

// Units are mixed and can be told by the ending of a key: RW is millimetres in the world, Deg is
// degrees and Pix is pixels. A distance in pixels covers a different length in the world when the
// image size or the depth changes, so DepthEdgeSlopeDeltaPix should be looked at again whenever
// the detector's resolution is changed.
inline constexpr Setting<BodyPartDetectorSettings> BodyPartDetectorSettingsTable[] = {
    {"DepthEdgeThreshold", &BodyPartDetectorSettings::depthEdgeThreshold},
    {"MaxRayLengthRW", &BodyPartDetectorSettings::maxRayLengthRW},
    {"MinValidBoundarySweepAngleDeg", &BodyPartDetectorSettings::minValidBoundarySweepAngleDeg},
    {"MinHandValidBoundarySweepAngleDeg", &BodyPartDetectorSettings::minHandValidBoundarySweepAngleDeg},
    {"NeckDirectionMaxAngleFromVerticalDeg", &BodyPartDetectorSettings::neckDirectionMaxAngleFromVerticalDeg},
    {"StrongEdgeThreshold", &BodyPartDetectorSettings::strongEdgeThreshold},
    {"HeadCheckMaskHeuristic", &BodyPartDetectorSettings::headCheckMaskHeuristic},
    {"LowerLegMedialAxisSplitDistanceThresholdRW",
     &BodyPartDetectorSettings::lowerLegMedialAxisSplitDistanceThresholdRW},
    {"DepthEdgeSlopeDeltaPix", &BodyPartDetectorSettings::depthEdgeSlopeDeltaPix},
    {"DepthEdgeMinRelSlope", &BodyPartDetectorSettings::depthEdgeMinRelSlope},
};

// MinSeparation is a whole number of millimetres, as its field is an integer.
// AddDuplicatesAsInvalid is accepted but changes nothing.
inline constexpr Setting<LegDetector2Settings> LegDetector2SettingsTable[] = {
    {"MinSeparation", &LegDetector2Settings::minSeparation},
    {"AddDuplicatesAsInvalid", &LegDetector2Settings::addDuplicatesAsInvalid},
};

// Of these keys only the first changes what the detector does. The three angles are without
// effect, so trying other values for them in a file tells nothing about leg detection.
inline constexpr Setting<LegDetector3Settings> LegDetector3SettingsTable[] = {
    {"AddDetectedLegOnlyIfNotTracked", &LegDetector3Settings::addDetectedLegOnlyIfNotTracked},
    {"AddDuplicatesAsInvalid", &LegDetector3Settings::addDuplicatesAsInvalid},
    {"UpperLegMaxAngleFromVerticalDeg", &LegDetector3Settings::upperLegMaxAngleFromVerticalDeg},
    {"LowerLegMaxAngleFromVerticalDeg", &LegDetector3Settings::lowerLegMaxAngleFromVerticalDeg},
    {"MaxSegmentAngleFromVerticalDeg", &LegDetector3Settings::maxSegmentAngleFromVerticalDeg},
};

// The downscales start at 1, which means no reduction, so 0 cannot come in as a step or divisor.
// The two division counts allow from 2 x 1 = 2 to 100 x 100 = 10000 combinations of height and
// angle, which limits the cost of sampling the model. MaxICPIterations has a highest value only.
// Keys that end in 2 set fields of their own: changing RemoveHeadFromMask leaves
// RemoveHeadFromMask2 as it was, so a change meant for both needs both keys.
inline constexpr Setting<TorsoFittingSettings> TorsoFittingSettingsTable[] = {
    {"DepthMapSampleDownscale", &TorsoFittingSettings::DepthMapSampleDownscale, 1, 1000},
    {"DepthMapSampleDownscale2", &TorsoFittingSettings::DepthMapSampleDownscale2, 1, 1000},
    {"UseTorsoMaskForFitting", &TorsoFittingSettings::UseTorsoMaskForFitting},
    {"RemoveNarrowPixelsFromMask", &TorsoFittingSettings::RemoveNarrowPixelsFromMask},
    {"RemoveHeadFromMask", &TorsoFittingSettings::RemoveHeadFromMask},
    {"AddHeadToMask", &TorsoFittingSettings::AddHeadToMask},
    {"RemoveShouldersFromMask", &TorsoFittingSettings::RemoveShouldersFromMask},
    {"RemoveStomachFromMask", &TorsoFittingSettings::RemoveStomachFromMask},
    {"RemoveLegsFromMask", &TorsoFittingSettings::RemoveLegsFromMask},
    {"MaxICPIterations", &TorsoFittingSettings::MaxICPIterations, NoLowest, 1000},
    {"ICPStopAngleThresholdDeg", &TorsoFittingSettings::ICPStopAngleThresholdDeg},
    {"ICPStopDisplacementThreshold", &TorsoFittingSettings::ICPStopDisplacementThreshold},
    {"OutlierOutsideDistanceThreshold", &TorsoFittingSettings::OutlierOutsideDistanceThreshold, 4, 3000},
    {"OutlierInsideDistanceThreshold", &TorsoFittingSettings::OutlierInsideDistanceThreshold},
    {"AddPointCorrespondenceFromCloserModelPoints", &TorsoFittingSettings::AddPointCorrespondenceFromCloserModelPoints},
    {"AddPointCorrespondenceFromModelPointsOutsideSilhouette",
     &TorsoFittingSettings::AddPointCorrespondenceFromModelPointsOutsideSilhouette},
    {"UseDepthMapNormalsForPointsInside", &TorsoFittingSettings::UseDepthMapNormalsForPointsInside},
    {"ApproximateNormalValidationForPointsInside", &TorsoFittingSettings::approximateNormalValidationForPointsInside},
    {"UseRayIntersectionForPointsInside", &TorsoFittingSettings::UseRayIntersectionForPointsInside},
    {"ApplyRayIntersectionThreshold", &TorsoFittingSettings::applyRayIntersectionThreshold},
    {"TorsoModelPointSamplesNumVerticalDivisions", &TorsoFittingSettings::TorsoModelPointSamplesNumVerticalDivisions, 2,
     100},
    {"TorsoModelPointSamplesNumAngleDivisions", &TorsoFittingSettings::TorsoModelPointSamplesNumAngleDivisions, 1, 100},
    {"UseElbowConstraints", &TorsoFittingSettings::UseElbowConstraints},
    {"ElbowConstraintFixedLength", &TorsoFittingSettings::ElbowConstraintFixedLength},
    {"UseHeadConstraint", &TorsoFittingSettings::UseHeadConstraint},
    {"ConstrainTorsoToContainApproximateCOM", &TorsoFittingSettings::ConstrainTorsoToContainApproximateCOM},
    {"UseRandomSampling", &TorsoFittingSettings::UseRandomSampling},
    {"NumRandomSamples", &TorsoFittingSettings::NumRandomSamples},
    {"RemoveNarrowPixelsFromMask2", &TorsoFittingSettings::RemoveNarrowPixelsFromMask2},
    {"RemoveHeadFromMask2", &TorsoFittingSettings::RemoveHeadFromMask2},
    {"AddHeadToMask2", &TorsoFittingSettings::AddHeadToMask2},
    {"RemoveShouldersFromMask2", &TorsoFittingSettings::RemoveShouldersFromMask2},
    {"RemoveStomachFromMask2", &TorsoFittingSettings::RemoveStomachFromMask2},
    {"RemoveLegsFromMask2", &TorsoFittingSettings::RemoveLegsFromMask2},
    {"UsePointCorrespondenceWeights", &TorsoFittingSettings::UsePointCorrespondenceWeights},
    {"PointCorrespondenceMinWeight", &TorsoFittingSettings::PointCorrespondenceMinWeight},
    {"ElbowConstraintWeight", &TorsoFittingSettings::ElbowConstraintWeight},
    {"HeadConstraintWeight", &TorsoFittingSettings::HeadConstraintWeight},
    {"ConstrainRotationToYAxis1", &TorsoFittingSettings::ConstrainRotationToYAxis1},
    {"ConstrainRotationToYAxis2", &TorsoFittingSettings::ConstrainRotationToYAxis2},
    {"ConstrainRotationToBend", &TorsoFittingSettings::ConstrainRotationToBend},
};

// Two conditions end the search, and the count is the one that can be relied on. With a
// DistanceThresholdRW of 0 or below no step is short enough to stop it, so it runs for all of
// MaxIterations; the limit of 1000 keeps that from holding up a frame.
inline constexpr Setting<HeadTrackerSettings> HeadTrackerSettingsTable[] = {
    {"MaxIterations", &HeadTrackerSettings::maxIterations, NoLowest, 1000},
    {"DistanceThresholdRW", &HeadTrackerSettings::distanceThresholdRW},
};

// ApproximateHandBinSize needs a lowest value of 1, since a bin of size 0 could hold nothing, but
// no highest. HandTrackingMaxIterations is the reverse: NoLowest fills the first place so that
// 1000 can stand in the second. Thresholds and their hysteresis are separate keys, so moving a
// threshold leaves the width of its band unchanged.
inline constexpr Setting<ArmTrackerSettings> ArmTrackerSettingsTable[] = {
    {"ElbowFullyExtendedAngleThresholdDeg", &ArmTrackerSettings::elbowFullyExtendedAngleThresholdDeg},
    {"ElbowFullyFlexedAngleThresholdDeg", &ArmTrackerSettings::elbowFullyFlexedAngleThresholdDeg},
    {"ElbowStateHysteresisDeg", &ArmTrackerSettings::elbowStateHysteresisDeg},
    {"MinElbowAngleForElbowTrackingDeg", &ArmTrackerSettings::minElbowAngleForElbowTrackingDeg},
    {"ElbowTrackingClampPosition", &ArmTrackerSettings::elbowTrackingClampPosition},
    {"TorsoTouchingDistanceThreshold", &ArmTrackerSettings::torsoTouchingDistanceThreshold},
    {"TorsoTouchingDistanceHysteresis", &ArmTrackerSettings::torsoTouchingDistanceHysteresis},
    {"FixedLengths", &ArmTrackerSettings::fixedLengths},
    {"AllowLostArms", &ArmTrackerSettings::allowLostArms},
    {"ElbowConstraintTorsoDistanceThreshold", &ArmTrackerSettings::elbowConstraintTorsoDistanceThreshold},
    {"ElbowConstraintTorsoDistanceHysteresis", &ArmTrackerSettings::elbowConstraintTorsoDistanceHysteresis},
    {"MaxElbowSilhouetteDeviationRW", &ArmTrackerSettings::maxElbowSilhouetteDeviationRW},
    {"LowerArmFacingSensorAngleThresholdDeg", &ArmTrackerSettings::lowerArmFacingSensorAngleThresholdDeg},
    {"LowerArmFacingSensorAngleHysteresisDeg", &ArmTrackerSettings::lowerArmFacingSensorAngleHysteresisDeg},
    {"ApproximateHandMinAreaRW", &ArmTrackerSettings::approximateHandMinAreaRW},
    {"ApproximateHandBinSize", &ArmTrackerSettings::approximateHandBinSize, 1},
    {"UseTrackedHand", &ArmTrackerSettings::useTrackedHand},
    {"UseTrackedElbow", &ArmTrackerSettings::useTrackedElbow},
    {"HandTrackingMethod", &ArmTrackerSettings::handTrackingMethod},
    {"HandTrackingMaxIterations", &ArmTrackerSettings::handTrackingMaxIterations, NoLowest, 1000},
    {"WristLocationOffset", &ArmTrackerSettings::wristLocationOffset},
    {"WristLocationParamRadius", &ArmTrackerSettings::wristLocationParamRadius},
};

// Bin sizes start at 1 because a distance is divided by them to find its bin: 150 mm in bins of 30
// mm makes 5 bins, in bins of 1 mm 150, and 0 would have no result. The offsets are signed;
// KneeValidationLineOffset is -30 by default, so a lowest value of 0 would exclude its own
// default. The knee angles state no range, and neither does the order between the extended and the
// flexed one. The last three keys are without effect.
inline constexpr Setting<LegTrackerSettings> LegTrackerSettingsTable[] = {
    {"MaxHipOffsetRW", &LegTrackerSettings::maxHipOffsetRW},
    {"TrackingDistanceRW", &LegTrackerSettings::trackingDistanceRW, 1, MaxSizeMm},
    {"MinKneeAngleForKneeTrackingDeg", &LegTrackerSettings::minKneeAngleForKneeTrackingDeg},
    {"KneeValidationRadiusRW", &LegTrackerSettings::kneeValidationRadiusRW, 0, MaxSizeMm},
    {"KneeValidationLineOffset", &LegTrackerSettings::kneeValidationLineOffset, -MaxSizeMm, MaxSizeMm},
    {"KneeFullyExtendedAngleThresholdDeg", &LegTrackerSettings::kneeFullyExtendedAngleThresholdDeg},
    {"KneeFullyFlexedAngleThresholdDeg", &LegTrackerSettings::kneeFullyFlexedAngleThresholdDeg},
    {"KneeStateHysteresisDeg", &LegTrackerSettings::kneeStateHysteresisDeg},
    {"FootTrackingBinSize", &LegTrackerSettings::footTrackingBinSize, 1, MaxSizeMm},
    {"FootTrackingHistogramMinAreaRW", &LegTrackerSettings::footTrackingHistogramMinAreaRW},
    {"FootTrackingOffsetFromApproximateFoot", &LegTrackerSettings::footTrackingOffsetFromApproximateFoot, -MaxSizeMm,
     MaxSizeMm},
    {"KneeTrackingBinSize", &LegTrackerSettings::kneeTrackingBinSize, 1, MaxSizeMm},
    {"KneeTrackingHistogramMinAreaRW", &LegTrackerSettings::kneeTrackingHistogramMinAreaRW},
    {"KneeTrackingOffsetFromApproximateKnee", &LegTrackerSettings::kneeTrackingOffsetFromApproximateKnee, -MaxSizeMm,
     MaxSizeMm},
    {"MinReliableFitSegmentLengthFraction", &LegTrackerSettings::minReliableFitSegmentLengthFraction},
    {"AllowLostLegs", &LegTrackerSettings::allowLostLegs},
    {"UseStrictOcclusionCheck", &LegTrackerSettings::useStrictOcclusionCheck},
    {"UseSideConfidence", &LegTrackerSettings::useSideConfidence},
    {"MaxKneeSilhouetteDeviationRW", &LegTrackerSettings::maxKneeSilhouetteDeviationRW},
    {"UseTrackedFoot", &LegTrackerSettings::useTrackedFoot},
    {"UseTrackedKnee", &LegTrackerSettings::useTrackedKnee},
};

// Weight() divides by twice the square of a deviation, so 0 would give an infinite factor. From a
// lowest value of 1 the factor is at most -1 / 2 = -0.5 in strength, and from 2, as for feet and
// knees, -1 / 8 = -0.125. HandOverlapStdDev is left without a lowest value on purpose of its
// meaning: 0 or below switches that penalty off, so the code must test it before it asks for a
// weight.
inline constexpr Setting<PoseScoringSettings> PoseScoringSettingsTable[] = {
    {"TorsoMovementStdDev", &PoseScoringSettings::torsoMovementStdDev, 1},
    {"HeadMovementStdDev", &PoseScoringSettings::headMovementStdDev, 1},
    {"HandMovementStdDev", &PoseScoringSettings::handMovementStdDev, 1},
    {"ElbowMovementStdDev", &PoseScoringSettings::elbowMovementStdDev, 1},
    {"FootMovementStdDev", &PoseScoringSettings::footMovementStdDev, 2},
    {"KneeMovementStdDev", &PoseScoringSettings::kneeMovementStdDev, 2},
    {"HandOverlapStdDev", &PoseScoringSettings::handOverlapStdDev},
    {"DepthSampleAvgDistanceStdDev", &PoseScoringSettings::depthSampleAvgDistanceStdDev, 1},
    {"ModelSampleAvgDistanceStdDev", &PoseScoringSettings::modelSampleAvgDistanceStdDev, 1},
    {"UseDilatedMapForImageLikelihood", &PoseScoringSettings::useDilatedMapForImageLikelihood},
    {"PoseTransitionMinProbability", &PoseScoringSettings::poseTransitionMinProbability},
    {"PoseTransitionIgnoreLegs", &PoseScoringSettings::poseTransitionIgnoreLegs},
    {"ImageLikelihoodIgnoreLegs", &PoseScoringSettings::imageLikelihoodIgnoreLegs},
    {"TorsoFittingDistanceStdDev", &PoseScoringSettings::torsoFittingDistanceStdDev, 1},
};

// At least one pose and one frame have to remain, or there would be nothing to choose from. At
// both highest values the window holds 100 x 100 = 10000 poses, so the two limits should be judged
// together when either is raised.
inline constexpr Setting<WindowedPoseOptimizerSettings> WindowedPoseOptimizerSettingsTable[] = {
    {"MaxPosesPerFrame", &WindowedPoseOptimizerSettings::maxPosesPerFrame, 1, 100},
    {"NumFrames", &WindowedPoseOptimizerSettings::numFrames, 1, 100},
};

// Resolution is bounded by enumerators but read as an integer, so a file has to give the number
// and not a name, and renumbering the enumeration would change what existing files mean.
// UseAutoCalibration is not enough to start the search: both file names are empty by default and
// have to be given as well. SaveTorsoModel is without effect.
inline constexpr Setting<LbsSettings> LbsSettingsTable[] = {
    {"UseAutoCalibration", &LbsSettings::UseAutoCalibration},
    {"DatabaseFilename", &LbsSettings::DatabaseFilename},
    {"ParameterFilename", &LbsSettings::ParameterFilename},
    {"Resolution", &LbsSettings::Resolution, QQQVGA, QVGA},
    {"LBSPatchN", &LbsSettings::LBSPatchN},
    {"LBSSearchN", &LbsSettings::LBSSearchN},
    {"FramesToDecideIfHuman", &LbsSettings::FramesToDecideIfHuman},
    {"UseValidation", &LbsSettings::UseValidation},
    {"BuildTorsoModelEveryFrame", &LbsSettings::BuildTorsoModelEveryFrame},
    {"RunLBSEveryFrame", &LbsSettings::RunLBSEveryFrame},
    {"PreferLBSOutput", &LbsSettings::PreferLBSOutput},
    {"SaveTorsoModel", &LbsSettings::SaveTorsoModel},
};

}  // namespace SettingsTables
