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

// One user's way through the learned search. It finds his skeleton in every frame. Within a second the skeletons show
// whether he is a person, which ends the calibration for the application. Some seconds later his size is known, the
// torso is measured along the skeleton, and the tracker goes on by itself.
class LearnedSearchStage {
public:
  enum class Verdict { None, Person, NoPerson };

  // The model must outlive the step.
  LearnedSearchStage(LbsModel& model, const LbsSettings& settings, bool useSSE);

  // Forgets the user.
  void Reset();
  // Forgets how his last skeletons were judged.
  void ResetTracking() { m_validationHistory.Clear(); }

  // Whether there is a new skeleton.
  bool RunLbsDetector(const TrackerFrame& frame);
  // The last one found, of which only the joints are filled in; none of its parts before the first.
  const PoseWithOrientations& Skeleton() const { return m_skeleton; }
  bool HasResult() const { return m_progress.hasResult; }

  // In every frame. No verdict follows Accept.
  Verdict DecideHuman(uint32_t frameId);
  void Accept() { m_progress.lbsCalibrated = true; }
  bool IsAccepted() const { return m_progress.lbsCalibrated; }

  // In a frame with a result.
  void MeasureBody(const TrackerFrame& frame, BodyParameters& body);
  bool IsBodyKnown() const { return HasResult() && m_detector.Result().sizes.fixed; }

  // Whether the torso model should be begun or continued in this frame, and the head that goes with it.
  bool IsTorsoModelDue(const TrackerFrame& frame, const CalibrationState& state, const CalibrationData& data) const;
  HeadCandidate Head(const TrackerFrame& frame) const;

  // At the end of every frame, with what it has published: whether that may be shown.
  bool ValidateOutput(const TrackerFrame& frame, const PoseWithOrientations& output);

private:
  struct Progress {
    bool hasResult = false;
    bool lbsCalibrated = false;  // he is a person
    int64_t framesCounted = 0;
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
