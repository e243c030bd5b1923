#pragma once

#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsModel.h"
#include "Research/NewFeatureExtraction/LearnedSearch/PatchSampler.h"

// Where a joint lies if a patch is what its example was.
struct JointVote {
  XnPoint3D position;  // mm, warped
  Pixel patch;
  int displacementCode;
  int matchWeightQ8;
};

// All votes of one frame for one joint.
struct JointVotes {
  static constexpr std::size_t MaxVotes = 1000;

  std::vector<JointVote> votes;
  int nearCount = 0;  // how many of them come from patches near the joint
};

// Every neighbour of every patch votes for every joint; of the votes from afar only some are kept.
void CastVotes(std::span<const LbsPatch> patches, const LbsNeighbours& neighbours, LbsModel& model,
               PerSlot<JointVotes>& joints);
