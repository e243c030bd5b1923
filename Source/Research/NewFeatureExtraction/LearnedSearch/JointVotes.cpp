/*
 * Turns the examples found for each patch into guesses of where the joints are. CastVotes empties
 * the lists, works out from the number of patches how sparsely far votes are taken, and then walks
 * the neighbours. The joints of each example are shifted so that its patch falls on the user's.
 * The random numbers come from the model, so the votes also depend on what drew from it before.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/JointVotes.h"

#include <algorithm>
#include <cmath>

#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr uint32_t KeptFarVotes = 10;

// Descriptors are whole numbers, so all but equal ones get the least.
int MatchWeightQ8(float squaredDistance) {
  constexpr float Reach = 0.55f;
  constexpr float WeightPerDistance = 463.63635f;  // 255 over the reach
  constexpr int LeastWeight = 64;
  // Distance 0 gives about 255; distance 1 would give -208, so 64 is taken.
  return std::max(Truncate((Reach - std::sqrt(squaredDistance)) * WeightPerDistance), LeastWeight);
}

// The number of votes from afar of which ten are kept: all of them when there are few patches, a tenth when there are
// many.
uint32_t FarVoteRound(std::size_t patchCount, int patchLimit) {
  const float share = static_cast<float>(patchCount) / static_cast<float>(patchLimit);
  // At half the limit the round is 3 + 1 = 4, below ten, so all are kept; at the full limit it is
  // 101, and about a tenth stay.
  return Truncate(share * share * share * share * share * 100) + 1;
}

void CastVotesOfExample(const LbsPatch& patch, int example, int matchWeightQ8, uint32_t farVoteRound, LbsModel& model,
                        PerSlot<JointVotes>& joints) {
  const LbsDatabase& database = model.Database();
  const XnVector3D exampleToUser =
      model.Camera().converter.PixelToWorld(patch.x, patch.y, patch.depth) - database.PatchPosition(example);
  for (const int slot : LbsSlot::Voted) {
    const int code = database.DisplacementCode(example, slot);
    const bool isNear = code <= model.Parameters().voting.nearDisplacement;
    if (!isNear && model.Random().Next() % farVoteRound >= KeptFarVotes) continue;
    JointVotes& joint = joints[slot];
    const XnPoint3D position = database.JointPosition(example, slot) + exampleToUser;
    // A full list drops what comes later. This test precedes the count, so nearCount never exceeds
    // the number of votes.
    if (joint.votes.size() == JointVotes::MaxVotes || position.Z <= 0) continue;
    joint.votes.push_back({position, {patch.x, patch.y}, code, matchWeightQ8});
    joint.nearCount += isNear;
  }
}

}  // namespace

void CastVotes(std::span<const LbsPatch> patches, const LbsNeighbours& neighbours, LbsModel& model,
               PerSlot<JointVotes>& joints) {
  for (const int slot : LbsSlot::Voted) {
    joints[slot].votes.clear();
    joints[slot].votes.reserve(JointVotes::MaxVotes);
    joints[slot].nearCount = 0;
  }
  const uint32_t farVoteRound = FarVoteRound(patches.size(), model.PatchLimit());
  for (std::size_t i = 0; i < neighbours.examples.size(); ++i) {
    // Each patch owns perDescriptor entries in a row: with 5 of them, entry 12 belongs to patch 2.
    const LbsPatch& patch = patches[i / neighbours.perDescriptor];
    const int example = neighbours.examples[i];
    if (example == LbsNeighbours::None || patch.depth > model.Camera().tables.MaxDepth()) continue;
    CastVotesOfExample(patch, example, MatchWeightQ8(neighbours.squaredDistances[i]), farVoteRound, model, joints);
  }
}
