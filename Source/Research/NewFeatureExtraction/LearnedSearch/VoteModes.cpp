/*
 * Finds the place where weighted votes gather most, by mean shift in fixed-point arithmetic. The
 * votes are first thinned to a sample of bounded size, and some of these serve as starting points.
 * From each start not close to a mode already found, the search moves to the weighted mean of the
 * votes around it until it rests, and the mode with the highest score is the answer. One random
 * generator, seeded afresh in each call, serves both the thinning and the choice of starts, so the
 * order of the draws affects the result.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/VoteModes.h"

#include <algorithm>
#include <numeric>
#include <random>

#include "SensorUtilities/Containers/BoundedList.h"
#include "SensorUtilities/Geometry/FixedPoint.h"

namespace {

constexpr int PositionBits = 3;  // positions are whole eighths of a millimetre here
constexpr int MaxVotes = 250;
constexpr int MinStarts = 3;
constexpr int MaxStarts = 20;
constexpr int VotesPerStart = 20;  // where the parameters leave the number of starts open
constexpr int MaxIterations = 15;
constexpr int RestingStepQ3 = 40;  // a search whose step is shorter has arrived

// A kernel weighs votes from FullKernel at its middle, in Q10, down by one for each 2^bits of the squared distance.
constexpr int FullKernel = 1024;
// The weight reaches 0 at a squared distance of 1024 * 2^11 = 2^21, which is 1448 eighths or 181
// mm; two bits more double the radius.
constexpr int NarrowKernelBits = 11;
constexpr int WideKernelBits = 13;
constexpr uint32_t Seed = 12345;

using Chance = std::minstd_rand;

// Coordinate by coordinate, for the loop of the mean shift.
struct VoteSample {
  Vector3DFP Position(int i) const { return {x[i], y[i], z[i]}; }

  int count = 0;
  // Only the first "count" entries are set; the rest stay uninitialized.
  std::array<int32_t, MaxVotes> x, y, z, weight;
};

struct Mode {
  Vector3DFP position;
  int score;
};
using Modes = BoundedList<Mode, MaxStarts>;
using Starts = BoundedList<int, MaxStarts>;

// The limit must be positive. A plain remainder gives the same numbers with every standard
// library, which std::uniform_int_distribution does not promise.
int Below(int limit, Chance& chance) {
  return static_cast<int>(static_cast<uint32_t>(chance()) % static_cast<uint32_t>(limit));
}

// From 250 votes on, each is kept with a chance of 250 in their number, so of 1000 about every
// fourth stays. The sample may end up somewhat smaller than its limit, and once it is full the
// remaining votes are ignored.
void TakeSample(std::span<const WeightedVote> votes, Chance& chance, VoteSample& sample) {
  const int count = static_cast<int>(votes.size());
  for (const WeightedVote& vote : votes) {
    if (count >= MaxVotes && Below(count, chance) >= MaxVotes) continue;
    const Vector3DFP position = ToFixedPoint(vote.position, PositionBits);
    const int i = sample.count++;
    sample.x[i] = position.X;
    sample.y[i] = position.Y;
    sample.z[i] = std::max(position.Z, 0);
    sample.weight[i] = vote.weight;
    if (sample.count == MaxVotes) return;
  }
}

// A positive setting is the number itself in Q7, a negative one a share of the votes: 1024 gives 8
// starts, and -6 with 200 votes gives (1200 >> 7) + 1 = 10.
int StartCount(int64_t startPointsQ7, int64_t votes) {
  const int64_t wanted = startPointsQ7 < 0    ? (-startPointsQ7 * votes >> 7) + 1
                         : startPointsQ7 == 0 ? votes / VotesPerStart
                                              : startPointsQ7 >> 7;
  // The number of votes has the last word, so two votes get two starts despite the minimum of
  // three.
  return static_cast<int>(std::min(std::clamp<int64_t>(wanted, MinStarts, MaxStarts), votes));
}

// The greater half among the heavy votes, the rest among the others.
Starts ChooseStarts(const VoteSample& sample, int count, Chance& chance) {
  const std::span weights(sample.weight.data(), sample.count);
  const int threshold = (std::ranges::max(weights) + std::reduce(weights.begin(), weights.end()) / sample.count) / 2;
  Starts starts;
  // This ends because the threshold lies between the smallest and the greatest weight, so both
  // kinds of vote exist, and steps of 1 to 5 can reach each of them. The same vote may be chosen
  // twice.
  for (int i = Below(sample.count, chance); starts.Count() < count;) {
    i = (i + 1 + Below(5, chance)) % sample.count;
    // For 8 starts this holds at counts 0 to 4, which makes five heavy ones and three others.
    const bool wantsHeavy = starts.Count() <= count / 2;
    if (wantsHeavy ? weights[i] >= threshold && Below(3, chance) == 0 : weights[i] <= threshold) starts.Add(i);
  }
  return starts;
}

bool IsNearMode(const Vector3DFP& position, const Modes& modes, float squaredSpacing) {
  // The spacing is in square millimetres and the positions in eighths, hence the factor 64: 900
  // becomes 57600, or 240 eighths squared.
  const int64_t limit = Truncate(squaredSpacing * (1 << 2 * PositionBits));
  return std::ranges::any_of(modes,
                             [&](const Mode& mode) { return SquaredDistance3(position, mode.position) < limit; });
}

// The weighted mean of the votes around a place. Taken from that place, the sums stay below 250 * 2048 * 2896 and fit
// into 32 bits.
Mode MeanAround(const Vector3DFP& place, const VoteSample& sample, int kernelBits) {
  constexpr int BeyondKernelsQ3 = 3000;
  int32_t sumX = 0, sumY = 0, sumZ = 0, total = 0;
  for (int i = 0; i < sample.count; ++i) {
    // Clamped to 3000, a vote still lies outside the wide kernel's 2896 and weighs nothing, while
    // the squares fit into 32 bits. Unclamped, a distance of 6 m would give 48000 squared, which
    // overflows.
    const int32_t x = std::clamp(sample.x[i] - place.X, -BeyondKernelsQ3, BeyondKernelsQ3);
    const int32_t y = std::clamp(sample.y[i] - place.Y, -BeyondKernelsQ3, BeyondKernelsQ3);
    const int32_t z = std::clamp(sample.z[i] - place.Z, -BeyondKernelsQ3, BeyondKernelsQ3);
    const int32_t weight = std::max(FullKernel - ((x * x + y * y + z * z) >> kernelBits), 0) * sample.weight[i] >> 10;
    sumX += weight * x;
    sumY += weight * y;
    sumZ += weight * z;
    total += weight;
  }
  // Without any weight the place stays as it is, which also ends the climb, with a score of 0.
  return {total > 0 ? place + Vector3DFP{sumX, sumY, sumZ} / total : place, total};
}

// The score belongs to the place before the last step, not to the position returned with it.
// Coming near a known mode only cuts the climb short; the caller still enters the result.
Mode Climb(const Vector3DFP& start, const VoteSample& sample, int kernelBits, const Modes& known,
           float squaredModeSpacing) {
  Mode mode{start, 0};
  for (int iteration = 0; iteration < MaxIterations; ++iteration) {
    const Vector3DFP before = mode.position;
    mode = MeanAround(before, sample, kernelBits);
    if (SquaredDistance3(mode.position, before) < RestingStepQ3 * RestingStepQ3) break;
    if (IsNearMode(mode.position, known, squaredModeSpacing)) break;
  }
  return mode;
}

}  // namespace

std::optional<VoteMode> FindMode(std::span<const WeightedVote> votes, ModeKernel kernel,
                                 const VotingParameters& parameters) {
  Chance chance(Seed);
  VoteSample sample;
  TakeSample(votes, chance, sample);
  // The choice of starts divides by the sample's size and takes its maximum, so it must not be
  // empty.
  if (sample.count == 0) return {};

  const int kernelBits = kernel == ModeKernel::Narrow ? NarrowKernelBits : WideKernelBits;
  Modes modes;
  for (const int start : ChooseStarts(sample, StartCount(parameters.startPointsQ7, std::ssize(votes)), chance)) {
    if (IsNearMode(sample.Position(start), modes, parameters.squaredStartSpacing)) continue;
    const Mode mode = Climb(sample.Position(start), sample, kernelBits, modes, parameters.squaredModeSpacing);
    if (mode.score > 0) modes.Add(mode);
  }
  if (modes.Empty()) return {};
  const Mode& best = *std::ranges::max_element(modes, {}, &Mode::score);
  return VoteMode{ToFloat(best.position, PositionBits), best.score};
}
