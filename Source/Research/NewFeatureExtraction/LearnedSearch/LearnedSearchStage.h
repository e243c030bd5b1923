#pragma once

#include <cstdint>
#include <optional>

#include "Research/NewFeatureExtraction/LearnedSearch/HandRefiner.h"
#include "Research/NewFeatureExtraction/LearnedSearch/HeightMeasurement.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsDetector.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsValidationHistory.h"
#include "Research/NewFeatureExtraction/Model/BodyPartCandidates.h"
#include "Research/NewFeatureExtraction/Model/CalibrationData.h"
#include "Research/NewFeatureExtraction/Model/CalibrationState.h"

// One user's passage through the learned search. It finds his skeleton in every frame. Within a second the skeletons
// show whether he is a person, which ends the calibration for the application. Some seconds later his size is known,
// the torso is measured along the skeleton, and the tracker goes on by itself.
class LearnedSearchStage {
public:
  // Whether the user is a person; None while that is open, and when it has been settled.
  enum class Verdict { None, Person, NoPerson };

  // The model must outlive the stage.
  LearnedSearchStage(LbsModel& model, const LbsSettings& settings, bool useSSE);

  // Forgets the user.
  void Reset();
  // Forgets how his last skeletons were judged.
  void ResetTracking() { m_validationHistory.Clear(); }

  // True when there is a new skeleton.
  bool RunLbsDetector(const TrackerFrame& frame);
  // The last one found, of which only the joints are filled in; none of its parts before the first.
  const PoseWithOrientations& Skeleton() const { return m_skeleton; }
  bool HasResult() const { return m_progress.hasResult; }

  // To be called in every frame. After Accept there is no further verdict.
  Verdict DecideHuman(uint32_t frameId);
  void Accept() { m_progress.lbsCalibrated = true; }
  bool IsAccepted() const { return m_progress.lbsCalibrated; }

  // To be called only in a frame with a result.
  void MeasureBody(const TrackerFrame& frame, BodyParameters& body);
  bool IsBodyKnown() const { return HasResult() && m_detector.Result().sizes.fixed; }

  // Whether the torso model should be begun or continued in this frame, and the head that goes with it.
  bool IsTorsoModelDue(const TrackerFrame& frame, const CalibrationState& state, const CalibrationData& data) const;
  HeadCandidate Head(const TrackerFrame& frame) const;

  // To be called at the end of every frame, with what it has published. Answers whether that may be shown.
  bool ValidateOutput(const TrackerFrame& frame, const PoseWithOrientations& output);

private:
  // How far the search has come with this user.
  struct Progress {
    bool hasResult = false;
    bool lbsCalibrated = false;  // he is a person
    int64_t framesCounted = 0;   // since the last reset
    std::optional<uint32_t> lastCountedFrame;
  };

  LbsSettings m_settings;
  LbsDetector m_detector;
  HandRefiner m_handRefiner;

  Progress m_progress;
  PoseWithOrientations m_skeleton;
  LbsValidationHistory m_validationHistory;
  CalibrationHistory m_calibrationHistory;
};
