// A tracker's steps while the learned search is in charge of its user.

#include "Research/NewFeatureExtraction/Core/FeatureExtractor.h"

// The search's skeleton stands in for the chosen pose until there is a model to choose one with.
void FeatureExtractor::UpdateLbsDetection(const TrackerFrame& frame) {
  if (!m_calibrationData.valid) {
    if (m_pLearnedSearch->RunLbsDetector(frame)) TakeLbsSkeleton(frame);
  } else if (m_settings.lbs.RunLBSEveryFrame) {
    m_pLearnedSearch->RunLbsDetector(frame);
  }
  DecideHumanFromLbs(frame);
  if (!m_chosenPose) m_bChosenInLbsMode = false;
}

void FeatureExtractor::TakeLbsSkeleton(const TrackerFrame& frame) {
  const PoseWithOrientations& skeleton = m_pLearnedSearch->Skeleton();
  m_chosenPose.emplace().pose = skeleton.pose;
  m_output.Publish(skeleton.pose);
  m_user.com = skeleton.GetTorso().position;
  m_motionModel.AddObservation(skeleton.pose, frame.timestamp);
}

void FeatureExtractor::DecideHumanFromLbs(const TrackerFrame& frame) {
  switch (m_pLearnedSearch->DecideHuman(frame.id)) {
    case LearnedSearchStage::Verdict::None:
      break;
    case LearnedSearchStage::Verdict::Person:
      m_pLearnedSearch->Accept();
      m_output.ResetToRestPose(frame.body, {0, 0, 0});
      EndCalibration(true);
      break;
    case LearnedSearchStage::Verdict::NoPerson:
      m_calibrationData.failureBits = CalibrationFailure::NonHuman;
      EndCalibration(false);
      m_calibrationData.failureBits = 0;
      break;
  }
}

// The body follows the search's estimate until a torso model has been made to fit it.
void FeatureExtractor::MeasureFromLbsSkeleton(const TrackerFrame& frame) {
  if (!m_pLearnedSearch->HasResult()) return;
  FinishCalibration();
  if (!m_calibrationData.valid && !m_calibrationData.torsoModel.valid)
    m_pLearnedSearch->MeasureBody(frame, m_calibrationData.body);
}

void FeatureExtractor::FinishCalibration() {
  const bool isDue =
      m_settings.lbs.BuildTorsoModelEveryFrame || (IsBeingMeasured() && !m_calibrationState.bodyMeasured);
  if (!isDue || !m_pLearnedSearch->IsBodyKnown()) return;
  if (m_settings.calibrationControl.computePoseBeforeCalibration) UseDefaultTorsoModel();
  m_calibrationState.bodyMeasured = true;
}

// Prepares the hand-over: a torso model along the skeleton, and limb trackers that will start from its limbs.
void FeatureExtractor::RunLbs(const TrackerFrame& frame) {
  if (m_pLearnedSearch->IsTorsoModelDue(frame, m_calibrationState, m_calibrationData)) {
    m_candidates.parts.heads.push_back(m_pLearnedSearch->Head(frame));
    m_candidates.fittedTorso =
        m_torsoModelJob.UpdateFromSkeleton(frame, {m_pLearnedSearch->Skeleton(), frame.body}, m_torsoDetector.Result(),
                                           m_calibrationState, m_calibrationData);
    if (m_candidates.fittedTorso) m_output.SetBoneLengths(frame.body);
  }
  m_armTracker.StartSides(frame.body);
  m_legTracker.StartSides(frame.body);
}

// The first pose that the tracker chooses by itself ends the search.
void FeatureExtractor::HandOverFromLbs() {
  m_bChosenInLbsMode = m_chosenPose.has_value();
  if (m_chosenPose && !m_settings.lbs.RunLBSEveryFrame) m_bLbsMode = false;
}

void FeatureExtractor::FinishFrameLbsMode(const TrackerFrame& frame) {
  const LbsFrameState state{frame.user.HasPixels(), m_pLearnedSearch->HasResult(), m_pLearnedSearch->IsAccepted()};
  m_output.FinishFrameLbsMode(state, ChosenSkeleton(), frame.body, ModuleOutputSettings());
  const bool recentOutputValid = m_pLearnedSearch->ValidateOutput(frame, m_output.OutputPose());
  m_output.ValidateFrameOutput(ChosenSkeleton(), recentOutputValid);
}
