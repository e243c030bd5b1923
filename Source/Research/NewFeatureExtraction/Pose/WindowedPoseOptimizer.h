#pragma once

#include <optional>
#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Pose/PoseScores.h"
#include "Research/NewFeatureExtraction/Pose/TransitionCost.h"
#include "Research/NewFeatureExtraction/Settings/PoseChoiceSettings.h"
#include "Research/NewFeatureExtraction/Settings/WindowedPoseOptimizerSettings.h"

// Chooses a frame's pose: the candidate that ends the likeliest path through the best candidates of the last frames,
// which is found with the Viterbi algorithm.
// The choice is always one of the current frame, so the window delays nothing.
class WindowedPoseOptimizer {
public:
  WindowedPoseOptimizer(const WindowedPoseOptimizerSettings& settings, const PoseChoiceSettings& choiceSettings,
                        const PoseScoringSettings& scoringSettings);

  // The scores are PoseScoring's, one for each candidate. Nothing is chosen when no candidate is valid.
  std::optional<PoseCandidate> Update(std::span<const PoseCandidate> candidates, std::span<const PoseScores> scores,
                                      const BodyParameters& body);

  // Empties the window.
  void Reset();

private:
  // One of the current frame's best candidates. Its place among them is its slot.
  struct Contender {
    const PoseCandidate* candidate;
    float combinedScore;
    float singleScore;  // with the transition from the pose that was chosen last
  };

  // What each candidate of a frame is worth, and each step to it from one of the frame before.
  struct WindowFrame {
    std::vector<float> scores;       // by slot
    std::vector<float> transitions;  // a row for each slot, a column for each slot of the frame before
  };

  void RankCandidates(std::span<const PoseCandidate> candidates, std::span<const PoseScores> scores);
  int ChooseByPath();
  void AdvanceWindow();
  void ComputePathScores();
  int JumpToBestSinglePose(int slot, float bestPathScore) const;
  int UncrossLegs(int slot, float bestPathScore) const;

  std::size_t m_nMaxPosesPerFrame;
  PoseChoiceSettings m_settings;
  TransitionCost m_transitionCost;

  std::vector<WindowFrame> m_frames;  // the oldest first
  std::vector<SkeletonPose> m_newestPoses;

  // These are of the current frame, by slot.
  std::vector<Contender> m_contenders;
  std::vector<float> m_pathScores, m_earlierPathScores;
};
