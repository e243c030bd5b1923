#pragma once

#include <optional>
#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Model/FittedTorso.h"
#include "Research/NewFeatureExtraction/Model/MotionModel.h"
#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Settings/TorsoCandidateSettings.h"

// The torsos that the poses of a frame may have: the fitted one; where that is missing or has turned too fast, the last
// pose's and the detector's; and those that face away or stand on their heads once more, turned round.
class TorsoCandidates {
public:
  explicit TorsoCandidates(const TorsoCandidateSettings& settings);

  // "detected" is the torso detector's frame. The result holds until the next call.
  std::span<const TorsoCandidate> Update(const FittedTorso& fitted, const Frame3D& detected,
                                         const std::optional<PoseCandidate>& previous, const MotionModel& motion);

private:
  void AddTurnedRound(int wrongAxis, CandidateSource source, float confidence);

  TorsoCandidateSettings m_settings;
  std::vector<TorsoCandidate> m_torsos;
};
