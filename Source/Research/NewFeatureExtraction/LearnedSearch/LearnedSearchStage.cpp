/*
 * Takes a user from the detector's joints to a verdict, a body size and the start of the torso
 * model. RunLbsDetector refreshes m_skeleton, from which the size, the torso check and the head
 * candidate are derived, so it comes first in a frame. ValidateOutput fills the history that
 * DecideHuman reads, so a verdict rests on output validated before it.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LearnedSearchStage.h"

#include "Research/NewFeatureExtraction/LearnedSearch/LearnedBodySizes.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LearnedSkeleton.h"
#include "Research/NewFeatureExtraction/Model/TrackedHead.h"

LearnedSearchStage::LearnedSearchStage(LbsModel& model, const LbsSettings& settings, bool useSSE)
    : m_settings(settings), m_detector(model, useSSE) {}

void LearnedSearchStage::Reset() {
  m_detector.Reset();
  m_progress = {};
  m_skeleton = {};
  m_validationHistory.Clear();
  m_calibrationHistory.Clear();
}

bool LearnedSearchStage::RunLbsDetector(const TrackerFrame& frame) {
  const LbsResult& result = m_detector.Update(frame);
  m_progress.hasResult = result.valid;
  // The old pose stays in m_skeleton, so callers have to ask HasResult before they take it for
  // this frame's.
  if (!result.valid) return false;

  m_skeleton.pose = BuildLbsSkeleton(result.joints);
  m_handRefiner.Refine(frame, result.contours, m_skeleton.pose);
  // Comes after the refiner, which works on the pose itself, so that the fixed-point values match
  // the final joints.
  m_skeleton.pose.UpdateFixedPoint();
  return true;
}

LearnedSearchStage::Verdict LearnedSearchStage::DecideHuman(uint32_t frameId) {
  // An empty optional is less than any number, so even frame 0 counts at first. A repeated frame
  // is not counted twice.
  if (frameId > m_progress.lastCountedFrame) {
    ++m_progress.framesCounted;
    m_progress.lastCountedFrame = frameId;
  }
  if (IsAccepted()) return Verdict::None;
  if (!m_settings.UseValidation || m_validationHistory.IsConsistentlyValid()) return Verdict::Person;
  // With a limit of 30, the 31st counted frame is the first that can give NoPerson.
  return m_progress.framesCounted > m_settings.FramesToDecideIfHuman ? Verdict::NoPerson : Verdict::None;
}

void LearnedSearchStage::MeasureBody(const TrackerFrame& frame, BodyParameters& body) {
  m_calibrationHistory.AddLbsHeightMeasurement(frame, m_skeleton);
  EstimateBodyParametersFromLbs(m_detector.Result().sizes, m_calibrationHistory.Height(), body);
}

bool LearnedSearchStage::IsTorsoModelDue(const TrackerFrame& frame, const CalibrationState& state,
                                         const CalibrationData& data) const {
  if (m_settings.PreferLBSOutput || (m_settings.UseValidation && !IsAccepted())) return false;
  if (m_settings.BuildTorsoModelEveryFrame) return true;
  // The view matters only for the beginning: a build that is running goes on even when the torso
  // turns away.
  return !data.valid && (state.torsoBuildRunning || CanMeasureTorso(frame, m_skeleton));
}

HeadCandidate LearnedSearchStage::Head(const TrackerFrame& frame) const {
  const WorldPointConverter& converter = *frame.levels[TrackedHead::Resolution].converter;
  HeadCandidate head;
  head.m_nSource = CandidateSource::LearnedSearch;
  // The joint lies inside the head, the candidate on its surface, nearer to the camera.
  head.m_position = m_skeleton.GetHead().position - XnVector3D{0, 0, frame.body.headSurfaceOffset};
  head.m_fRadius = frame.body.headHeight / 2 * converter.PixelsPerMm(converter.ClampDepth(Truncate(head.m_position.Z)));
  return head;
}

bool LearnedSearchStage::ValidateOutput(const TrackerFrame& frame, const PoseWithOrientations& output) {
  if (!m_settings.UseValidation) return true;
  m_validationHistory.Update(frame, output);
  return m_validationHistory.IsRecentOutputValid();
}
