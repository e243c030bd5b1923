#pragma once

#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Pose/PoseScores.h"
#include "Research/NewFeatureExtraction/Pose/TransitionCost.h"
#include "Research/NewFeatureExtraction/Settings/PoseChoiceSettings.h"

class PoseVolume;

// Scores a frame's pose candidates against its depth and against the previous pose.
class PoseScoring {
public:
  PoseScoring(const PoseScoringSettings& settings, const PoseChoiceSettings& choiceSettings);

  // One entry for each candidate, valid until the next call; those of invalid candidates mean nothing. The tips are the
  // hand filter's. The previous pose may be absent.
  std::span<const PoseScores> Update(const TrackerFrame& frame, const TorsoModel& torsoModel,
                                     std::span<const XnPoint3D> tips, const SkeletonPose* previous,
                                     std::span<const PoseCandidate> candidates);

private:
  float ComputeImageLikelihood(const SkeletonPose& pose, const PoseVolume& volume, const MultiResLevel& level) const;
  float ComputeDepthCoverage(const PoseVolume& volume) const;

  PoseScoringSettings m_settings;
  PoseChoiceSettings m_choiceSettings;
  TransitionCost m_transitionCost;
  int64_t m_nCoverageSpread;  // twice the variance, in mm2

  std::vector<Vector3DFP> m_depthSamples;
  std::vector<PoseScores> m_scores;
};
