#pragma once

#include <XnTypes.h>

#include <optional>
#include <span>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsParameters.h"

// A place for a joint, and how much it counts.
struct WeightedVote {
  static constexpr int MaxWeight = 2048;

  XnPoint3D position;  // mm
  int weight;          // Q10, from 0 to MaxWeight
};

// A place where votes gather.
struct VoteMode {
  XnPoint3D position;
  int score;  // the weights of the votes around it, the nearer the more
};

enum class ModeKernel { Narrow, Wide };  // with radii of 181 and 362 mm

// The place where the votes gather most, by mean shift from a few of them. The same votes give the same answer. None
// when no start has a vote with weight near it.
std::optional<VoteMode> FindMode(std::span<const WeightedVote> votes, ModeKernel kernel,
                                 const VotingParameters& parameters);
