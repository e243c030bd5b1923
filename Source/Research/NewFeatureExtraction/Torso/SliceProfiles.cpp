/*
 * Turns the raw slices of a torso into smooth front radii and half-widths. ComputeSliceRadii first
 * rejects unusable slices, then fits each slice's front, smooths both profiles along the torso and
 * writes them back. Both paths share a parabola fit weighted by a trust per slice, which spikes
 * and lopsided widths lower to zero, and both end in FinishProfile, which derives the end slices
 * from the inner ones. The fronts blend three parabolas, while the widths blend one parabola with
 * a line between the joints.
 */
#include "Research/NewFeatureExtraction/Torso/SliceProfiles.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

namespace {

constexpr int SliceCount = TorsoModel::SliceCount;
constexpr int MiddleSlice = 10, TopSlice = SliceCount - 1;
constexpr int FirstInnerSlice = 2, LastInnerSlice = 17;  // the profiles hold between these
constexpr int FirstOfMiddleProfile = 5, LastOfMiddleProfile = 14;
constexpr int MiddleProfileReach = 5;  // slices from the middle one

constexpr float MaxCoordinateMm = 10000;
constexpr double MinDeterminant = 1e-8;
constexpr float SpikeMm = 25, BottomSpikeMm = 60;
constexpr int MaxSpikes = 3;  // more in one half are its shape

constexpr float ShoulderToleranceMm = 100, HipToleranceMm = 150;
constexpr double ShoulderWidthFactor = 1.1, HipWidthFactor = 1.4;  // from the joints to the skin
constexpr float TrustedAsymmetryMm = 100, MaxAsymmetryMm = 120;
constexpr float MinTotalTrust = 4;  // slices
constexpr float MaxDistanceFromLineMm = 140;
constexpr PerSlice<float> LineShare = {0.35f, 0.35f, 0.33f, 0.31f, 0.29f, 0.27f, 0.25f, 0.25f, 0.25f, 0.25f,
                                       0.25f, 0.25f, 0.25f, 0.25f, 0.27f, 0.29f, 0.31f, 0.33f, 0.35f, 0.35f};

// A radius as a parabola over the slices.
struct QuadraticProfile {
  // Offsets count from slice 10, so the constant is the radius there.
  double square, linear, constant;

  float At(int slice) const {
    const int offset = slice - MiddleSlice;
    return static_cast<float>((square * offset + linear) * offset + constant);
  }
};

// A fit by least squares. A trust below 1 weighs the slice's place with its square, but its value only once.
std::optional<QuadraticProfile> FitProfile(const PerSlice<float>& values, const PerSlice<float>& trust, int first,
                                           int last) {
  using Column = std::array<double, 3>;
  // For a parabola, the normal equations need only these five sums and the three moments: entry
  // (i, j) of their matrix is the sum of offset to the power i + j.
  std::array<double, 5> powers{};  // sums of the offset's powers, from the 0th
  Column moments{};
  for (int slice = first; slice <= last; ++slice) {
    if (trust[slice] == 0) continue;
    double term = trust[slice];
    // The term is multiplied after each pass, so at step k it holds the trust times the offset to
    // the power k.
    for (size_t k = 0; k < powers.size(); ++k, term *= slice - MiddleSlice) {
      powers[k] += term * trust[slice];
      if (k < moments.size()) moments[k] += term * values[slice];
    }
  }

  const auto determinant = [](const Column& a, const Column& b, const Column& c) {
    return a[0] * (b[1] * c[2] - b[2] * c[1]) - a[1] * (b[0] * c[2] - b[2] * c[0]) + a[2] * (b[0] * c[1] - b[1] * c[0]);
  };
  // Cramer's rule: each coefficient is the determinant with its own column replaced by the
  // moments, divided by the whole one.
  const Column constant{powers[0], powers[1], powers[2]};
  const Column linear{powers[1], powers[2], powers[3]};
  const Column square{powers[2], powers[3], powers[4]};
  const double whole = determinant(constant, linear, square);
  // Fewer than three different trusted slices do not determine a parabola and make the determinant
  // vanish. Callers must expect an empty result.
  if (std::abs(whole) <= MinDeterminant || moments == Column{}) return std::nullopt;
  return QuadraticProfile{determinant(constant, linear, moments) / whole,
                          determinant(constant, moments, square) / whole, determinant(moments, linear, square) / whole};
}

// An inner slice must stand out from both neighbours in the same direction, so a step is no spike:
// 100, 150, 100 has one in the middle, 100, 150, 150 has none. The end slices have a single
// neighbour to compare with.
bool IsSpike(const PerSlice<float>& values, int slice) {
  const float value = values[slice];
  if (slice == 0) return std::abs(value - values[1]) > BottomSpikeMm;
  if (slice == TopSlice) return std::abs(value - values[TopSlice - 1]) > SpikeMm;
  const auto [low, high] = std::minmax(values[slice - 1], values[slice + 1]);
  return value > high + SpikeMm || low - SpikeMm > value;
}

// Counts before it marks anything, as one spike too many must leave the trust of the whole half
// unchanged. Slices that are already distrusted still count.
void DistrustFewSpikes(const PerSlice<float>& values, int first, int last, PerSlice<float>& trust) {
  int spikes = 0;
  for (int slice = first; slice <= last; ++slice)
    spikes += IsSpike(values, slice);
  if (spikes > MaxSpikes) return;
  for (int slice = first; slice <= last; ++slice)
    if (IsSpike(values, slice)) trust[slice] = 0;
}

// Draws the two slices at each end towards the last inner one, then evens out all but the outermost.
void FinishProfile(PerSlice<float>& values) {
  constexpr double OutermostShare = 0.2, NextShare = 0.1;  // what they keep of their own value
  const auto draw = [&](int slice, int towards, double ownShare) {
    values[slice] = static_cast<float>(ownShare * values[slice] + (1 - ownShare) * values[towards]);
  };
  // Both slices at an end draw on the inner slice, not on each other, so the order of these calls
  // does not matter.
  draw(1, FirstInnerSlice, NextShare);
  draw(0, FirstInnerSlice, OutermostShare);
  draw(TopSlice - 1, LastInnerSlice, NextShare);
  draw(TopSlice, LastInnerSlice, OutermostShare);

  constexpr float OwnShare = 0.8f, NeighbourShare = (1 - OwnShare) / 2;
  // A copy, so that each slice is averaged with neighbours not yet evened out. For example, 100,
  // 110, 100 gives 108 in the middle.
  const PerSlice<float> rough = values;
  for (int slice = 1; slice < TopSlice; ++slice)
    values[slice] = OwnShare * rough[slice] + NeighbourShare * (rough[slice - 1] + rough[slice + 1]);
}

// How far each slice's width can be believed: an arm at the body makes it lopsided or lets one side jump.
PerSlice<float> TrustInWidths(const PerSlice<SlicePoints>& slices, JointPairSlice shoulders, JointPairSlice hips) {
  PerSlice<float> left, right;
  for (int slice = 0; slice < SliceCount; ++slice) {
    // Both sides become distances from the middle, positive outwards, so that they can be
    // compared.
    left[slice] = -slices[slice].extent.minX;
    right[slice] = slices[slice].extent.maxX;
  }
  // Limits the edges in a joint's slice, in these copies only: shoulders at 140 mm allow 40 to
  // 240. The widths that are fitted later keep their measured values. The slice serves as an index
  // and must be within the torso.
  const auto keepNear = [&](JointPairSlice joints, float toleranceMm) {
    for (float* edge : {&left[joints.slice], &right[joints.slice]})
      *edge = std::clamp(*edge, joints.halfWidth - toleranceMm, joints.halfWidth + toleranceMm);
  };
  keepNear(shoulders, ShoulderToleranceMm);
  keepNear(hips, HipToleranceMm);

  PerSlice<float> trust{};
  for (int slice = 0; slice < SliceCount; ++slice) {
    if (IsSpike(left, slice) || IsSpike(right, slice)) continue;
    const float asymmetry = std::abs(std::abs(left[slice]) - std::abs(right[slice]));
    // Full trust up to 100 mm of difference between the sides, half at 110, none from 120.
    trust[slice] = std::clamp((MaxAsymmetryMm - asymmetry) / (MaxAsymmetryMm - TrustedAsymmetryMm), 0.0f, 1.0f);
  }
  return trust;
}

}  // namespace

PerSlice<float> SmoothSliceProfiles(PerSlice<float> frontRadii) {
  PerSlice<float> trust;
  trust.fill(1);
  trust[0] = trust[1] = trust[TopSlice] = 0;
  // Slice 10 is in both halves, so a spike there counts in each.
  DistrustFewSpikes(frontRadii, 0, MiddleSlice, trust);
  DistrustFewSpikes(frontRadii, MiddleSlice, TopSlice, trust);

  // All three fits are made before the loop overwrites the radii they read.
  const auto lower = FitProfile(frontRadii, trust, 0, MiddleSlice - 1);
  const auto upper = FitProfile(frontRadii, trust, MiddleSlice, TopSlice);
  const auto middle = FitProfile(frontRadii, trust, FirstOfMiddleProfile, LastOfMiddleProfile);
  for (int slice = FirstInnerSlice; slice <= LastInnerSlice; ++slice) {
    const auto& half = slice < MiddleSlice ? lower : upper;
    const int fromMiddle = std::abs(slice - MiddleSlice);
    if (half && middle && fromMiddle <= MiddleProfileReach) {
      const int fromEnd = std::abs(slice - (slice < MiddleSlice ? FirstOfMiddleProfile : LastOfMiddleProfile));
      // Moves from the middle parabola to that of the half: slice 10 takes the middle one alone,
      // slice 9 a fifth of the lower one, slice 5 the lower one alone. The divisor cannot be zero,
      // as slice 10 is 4 away from the end.
      frontRadii[slice] = std::lerp(middle->At(slice), half->At(slice),
                                    static_cast<float>(fromMiddle) / static_cast<float>(fromMiddle + fromEnd));
    } else if (half || middle) {
      // With only one fit at hand it is used alone; with none the measured radius stays.
      frontRadii[slice] = (half ? half : middle)->At(slice);
    }
  }
  FinishProfile(frontRadii);
  return frontRadii;
}

PerSlice<float> FitWidthProfile(const PerSlice<SlicePoints>& slices, JointPairSlice shoulders, JointPairSlice hips) {
  PerSlice<float> halfWidths;
  std::ranges::transform(slices, halfWidths.begin(), &SlicePoints::HalfWidth);
  // The line below divides by the distance between the two slices.
  if (shoulders.slice == hips.slice) return halfWidths;

  // Runs on beyond the joints at the same slope. Hips of 100 mm in slice 0 and shoulders of 200 in
  // slice 16 give 140 and 220, and so 160 in slice 4.
  const auto line = [&](int slice) {
    return static_cast<float>(std::lerp(HipWidthFactor * hips.halfWidth, ShoulderWidthFactor * shoulders.halfWidth,
                                        static_cast<double>(slice - hips.slice) / (shoulders.slice - hips.slice)));
  };
  const PerSlice<float> trust = TrustInWidths(slices, shoulders, hips);
  std::optional<QuadraticProfile> measured;
  if (std::accumulate(trust.begin(), trust.end(), 0.0f) >= MinTotalTrust)
    measured = FitProfile(halfWidths, trust, 0, TopSlice);
  // One inner slice too far from the line discards the whole parabola, and the line alone is used.
  for (int slice = FirstInnerSlice; measured && slice <= LastInnerSlice; ++slice)
    if (std::abs(measured->At(slice) - line(slice)) > MaxDistanceFromLineMm) measured.reset();

  for (int slice = FirstInnerSlice; slice <= LastInnerSlice; ++slice)
    halfWidths[slice] = measured ? std::lerp(measured->At(slice), line(slice), LineShare[slice]) : line(slice);
  FinishProfile(halfWidths);
  return halfWidths;
}

bool ComputeSliceRadii(const PerSlice<SlicePoints>& slices, JointPairSlice shoulders, JointPairSlice hips,
                       TorsoModel& model) {
  const auto isMeasurable = [](const SlicePoints& slice) {
    return !slice.points.empty() && slice.extent.minX >= -MaxCoordinateMm && slice.extent.maxX <= MaxCoordinateMm &&
           std::abs(slice.extent.maxZ) <= MaxCoordinateMm;
  };
  // Comes before the first write, so the model is unchanged when this fails.
  if (!std::ranges::all_of(slices, isMeasurable)) return false;

  // The model must already hold all its slices, as this writes into existing elements. Of what the
  // fit yields, only the front radius and half-width are replaced below.
  std::ranges::transform(slices, model.slices.begin(), FitFrontParabola);
  PerSlice<float> measuredFronts;
  std::ranges::transform(model.slices, measuredFronts.begin(), &TorsoSlice::frontRadius);
  const PerSlice<float> frontRadii = SmoothSliceProfiles(measuredFronts);
  const PerSlice<float> halfWidths = FitWidthProfile(slices, shoulders, hips);
  for (int slice = 0; slice < SliceCount; ++slice) {
    model.slices[slice].frontRadius = frontRadii[slice];
    model.slices[slice].halfWidth = halfWidths[slice];
  }
  return true;
}
