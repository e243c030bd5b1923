/*
 * Turns a user's contours, frame by frame, into limbs, an upper body, a judged pose and one record
 * for the running body estimate. When the estimate is old enough and its spread small enough, it
 * is accepted and the other sizes are derived from the height. From then on the estimate stands
 * still until Reset, though the pose is still judged. One of the two Finalize methods then brings
 * the result into the tracker's model.
 */
#include "Research/NewFeatureExtraction/Calibration/Calibration.h"

#include <fstream>

#include "Research/NewFeatureExtraction/Calibration/LimbExtent.h"
#include "Research/NewFeatureExtraction/Calibration/LimbRefinement.h"
#include "Research/NewFeatureExtraction/Calibration/PoseAndHeight.h"
#include "Research/NewFeatureExtraction/Model/CalibrationData.h"
#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"
#include "SensorUtilities/Frames/RecordingSource.h"

namespace {

constexpr float MaxTrustedShoulderSpreadMm = 30;
// With a height of 1700 mm, shoulders from 289 to 365.5 mm are plausible.
constexpr float MinShoulderShare = 0.17f;  // of the height
constexpr float MaxShoulderShare = 0.215f;

// ArmProb takes the place of PoseFailure, since a pose means nothing without an upper body.
// PoseFailure goes by the selection pose, so it can be set while IsInCalibrationPose is true.
uint32_t FailureBits(const Contours& contours, const UpperBody& body, const CalibrationPose& pose) {
  uint32_t bits = 0;
  if (!contours.HasCenter()) bits |= CalibrationFailure::NoUser;
  if (body.method == UpperBody::Method::None)
    bits |= CalibrationFailure::ArmProb;
  else if (!pose.IsInUserSelectionPose)
    bits |= CalibrationFailure::PoseFailure;
  return bits;
}

void LogFinalBody(const char* headline, const BodyParameters& model) {
  TrackerDebugLog::Line(headline);
  if (TrackerDebugLog::IsGood()) model.Dump(TrackerDebugLog::Stream());
}

}  // namespace

Calibration::Calibration(const CalibrationSettings& settings, float overrideHeight)
    : m_settings(settings),
      m_fOverrideHeight(overrideHeight),
      m_estimate(settings.HistoryLength),
      m_shoulderWidth(settings.ClampElbow) {}

void Calibration::BeginComparison(const std::string& recordingSource, int userId) {
  if (m_settings.CompareToGroundTruthMode)
    m_pComparison =
        std::make_unique<GroundTruthComparison>(m_settings.PathToGroundTruth, recordingSource, userId, Estimate());
}

Calibration::Result Calibration::EstimateFromFrames(const TrackerFrame& frame, const Contours& contours) {
  const MeasurementInput input{contours, frame.store.Converter(contours.resolution), frame.store.Tables()};
  UpperBody body = m_shoulderWidth.Measure(input, FindLimbs(input));
  m_pose = JudgePose(input, frame.id, body);

  // Each frame leaves a record, even without a user or after acceptance, so the history spans the
  // last frames and not the last good ones. This comes before CheckCompletion, which has to see
  // the current frame in the history.
  m_estimate.AddFrame(MeasureBody(body, m_pose, contours, frame.floor));
  const bool isMeasuring = !m_bMeasurementAccepted && contours.HasCenter();
  const Completion completion = isMeasuring ? CheckCompletion(frame.id, input.PixelSizeMm()) : Completion::NotJudged;
  if (m_pComparison) CompareToGroundTruth(frame.id, contours.center, completion);
  return {FailureBits(contours, body, m_pose), body.method};
}

// The new estimate has no first frame either, so the next measurement has to fill the history and
// mature again.
void Calibration::Reset() {
  m_estimate = BodyEstimate(m_settings.HistoryLength);
  m_bMeasurementAccepted = false;
}

std::span<LimbPair> Calibration::FindLimbs(const MeasurementInput& input) {
  if (!input.contours.HasCenter()) return {};
  const std::span<LimbPair> limbs = m_limbPairs.PairLimbSegments(input.contours);
  for (LimbPair& limb : limbs) {
    FindLimbExtent(input, limb);
    if (m_settings.ImproveLimbs) RefineLimbFromContour(input, limb);
  }
  return limbs;
}

Calibration::Completion Calibration::CheckCompletion(uint32_t frameId, float pixelSizeMm) {
  m_estimate.Update(frameId);
  // An estimate that is too young is not refused, because a refusal makes the comparison give up.
  // With a history of 6, an estimate first made in frame 5 is judged from frame 11 on.
  if (!m_estimate.IsMature(frameId)) return Completion::NotJudged;
  if (!m_estimate.HasConverged(pixelSizeMm)) return Completion::Refused;

  m_bMeasurementAccepted = true;
  // A given height replaces the measured one only here, so the user still has to be measured until
  // the heights converge.
  SetBodyParametersFromHeight(m_fOverrideHeight > 0 ? m_fOverrideHeight : Estimate().height);
  return Completion::Accepted;
}

// Shoulders that were measured well count for more than a height that does not go with them.
void Calibration::SetBodyParametersFromHeight(float height) {
  BodyParameters& body = m_estimate.Body();
  // Kept aside because SetFromHeight overwrites the shoulder width. Shoulders that were never
  // measured have the initial spread of 200 and are not trusted.
  const float width = body.shoulderWidth;
  const bool trustShoulders = m_fOverrideHeight == 0 && body.shoulderWidthStd <= MaxTrustedShoulderSpreadMm;
  const bool disagree = width != 0 && (width / height < MinShoulderShare || width / height > MaxShoulderShare);

  // Shoulders of 320 mm with a height of 1400 mm have a share of 0.229, above 0.215, so the height
  // is derived from the 320 mm instead.
  body.SetFromHeight(trustShoulders && disagree ? width / BodyProportions::ShoulderWidth : height);
  if (trustShoulders)
    body.shoulderWidth = width;
  else
    body.shoulderWidthStd = 0;
}

void Calibration::CompareToGroundTruth(uint32_t frameId, const Vector3DFP& center, Completion completion) {
  if (m_pose.IsInCalibrationPose && m_nFirstPoseFrame == GroundTruthComparison::NoFrame) m_nFirstPoseFrame = frameId;
  // Noted before the summary is written, so that the comparison already has the accepted body.
  m_pComparison->Note({m_nFirstPoseFrame, frameId, center, Estimate()});
  if (completion == Completion::Accepted) m_pComparison->WriteGroundTruthSummary();
  if (completion == Completion::Refused) m_pComparison->GiveUpAfterLastFrame();
}

void Calibration::FinalizeMeasuredBody(const std::string& recordingSource, BodyParameters& model) const {
  // A height of 0 means that nothing was measured, and the model keeps its sizes.
  if (Estimate().height != 0) model.ApplyToModel(Estimate());
  LogFinalBody("Body parameters finalized:", model);
  if (!TrackerDebugLog::IsGood()) return;
  std::ofstream file(SplitPath(recordingSource) + ".calib");
  model.Print(file);
}

void Calibration::FinalizeConfiguredBody(BodyParameters& model) {
  if (m_fOverrideHeight > 0) {
    // A given height rules out trust in the shoulders, so this needs no measured frame.
    SetBodyParametersFromHeight(m_fOverrideHeight);
    model.ApplyToModel(Estimate());
    LogFinalBody("Body parameters finalized using OverrideHeight", model);
  } else {
    LogFinalBody("Body parameters finalized from INI", model);
  }
}
