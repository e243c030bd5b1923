#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/LearnedSearch/BodyScale.h"
#include "Research/NewFeatureExtraction/LearnedSearch/JointSearch.h"
#include "Research/NewFeatureExtraction/LearnedSearch/JointSmoothing.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsModel.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsPatchFinder.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsResult.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

// Finds one user's joints without a model of his body: patches along his contours are looked up among the examples,
// and each example that resembles one votes for where the joints are.
class LbsDetector {
public:
  // The model must outlive the detector.
  LbsDetector(LbsModel& model, bool useSSE);

  // Reads the frame's id, maps and labels and the user's id, center and box. A frame without a result, like one of
  // another user, makes the detector start anew. There never is one at 80x60.
  const LbsResult& Update(const TrackerFrame& frame);
  const LbsResult& Update(const LbsInput& input);
  // The answer of the last update.
  const LbsResult& Result() const { return m_result; }

  // Forgets the user. The last result stays, but its sizes no longer count as fixed.
  void Reset();

private:
  bool FindJoints(const LbsInput& input);
  void PublishJoints();
  const LbsResult& Fail();

  LbsModel& m_model;
  LbsPatchFinder m_patchFinder;
  LbsNeighbours m_neighbours;
  PerSlot<JointVotes> m_votes;

  std::optional<int> m_lastUserId;
  JointSearch m_search;
  LbsJointStates m_joints;
  BodyScale m_scale;
  JointSmoothing m_smoothing;
  LbsResult m_result;
};
