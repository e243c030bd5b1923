/*
 * Rates each pose candidate in two directions: whether the depth map shows something where the
 * limbs are, and whether the body fills the places where the depth samples lie. Both comparisons
 * use a volume built from the candidate, and both turn a mean cost into a negative score that
 * falls with its square or squared distance. The change since the previous pose is scored apart.
 * The samples are gathered once per call and shared by all the candidates.
 */
#include "Research/NewFeatureExtraction/Pose/PoseScoring.h"

#include <algorithm>
#include <cmath>

#include "Research/NewFeatureExtraction/Pose/CostArithmetic.h"
#include "Research/NewFeatureExtraction/Pose/DepthSamples.h"
#include "Research/NewFeatureExtraction/Pose/PoseVolume.h"

namespace {

constexpr int SamplesPerSegment = 10;
constexpr int64_t UnseenSampleCostMm = 500;
// A sample that floats before the surface costs its squared gap over this.
constexpr int64_t FloatingSampleScaleMm = 50;
// Corresponds to a distance of about 724 mm; beyond it a pose gets no worse.
constexpr int64_t MaxMeanSquaredDistance = 524288;

// Legs often reach out of the picture, so they do not pay for it.
enum class OutsideImage { Penalised, Ignored };

// The mean cost, in millimetres, of points along a pose's limbs.
class LimbSampler {
public:
  // Volume and converter are kept by reference and must outlive the sampler.
  LimbSampler(const PoseVolume& volume, ConstMap depth, const WorldPointConverter& converter)
      : m_volume(volume), m_depth(depth), m_converter(converter) {}

  // Each half depends only on the confidence of its far joint, so the lower half is sampled even
  // when the middle joint has confidence 0.
  void AddLimb(const LimbPose& limb, OutsideImage outside) {
    if (!limb.present) return;
    if (limb.middleConfidence > 0) AddSegment(limb.rootFP, limb.middleFP, outside);
    if (limb.endConfidence > 0) AddSegment(limb.middleFP, limb.endFP, outside);
  }

  // With no samples the cost is 0, so a pose without usable limbs gets the perfect likelihood.
  int64_t MeanCost() const { return m_nCount == 0 ? 0 : m_nSum / m_nCount; }

private:
  void AddSegment(const Vector3DFP& from, const Vector3DFP& to, OutsideImage outside) {
    for (int i = 0; i < SamplesPerSegment; ++i) {
      // Dividing by one less than the count puts samples on both ends: i = 0 gives 0, i = 1 gives
      // 113 and i = 9 gives 1024, the whole way.
      const int fractionQ10 = 1024 * i / (SamplesPerSegment - 1);
      const Vector3DFP sample = from + ScaleAndShift(to - from, fractionQ10, 10);
      const auto [x, y] = m_converter.ProjectFixedPoint(sample);
      const bool inside = m_depth.Contains(x, y);
      // Skipped samples do not enter the count either, so they leave the mean of the others as it
      // is.
      if (!inside && outside == OutsideImage::Ignored) continue;
      m_nSum += inside ? SampleCost(x, y, std::max(sample.Z, 0)) : UnseenSampleCostMm;
      ++m_nCount;
    }
  }

  // The cost depends on which side of the seen surface the sample lies. In front of it the cost
  // grows with the square: a gap of 50 mm costs 50, one of 100 mm costs 200, and from about 158 mm
  // on it exceeds that of an unseen sample.
  int64_t SampleCost(int x, int y, int sampleDepth) const {
    const int depth = m_depth(x, y);
    if (depth == 0) return UnseenSampleCostMm;
    const int64_t gap = std::abs(depth - sampleDepth);
    if (depth >= sampleDepth) return gap * gap / FloatingSampleScaleMm;
    // The sample is hidden. That costs nothing if the body itself is what hides it.
    const int64_t unexplained = m_volume.DistanceSquared(m_converter.PixelToWorldRounded(x, y, depth));
    // Behind the surface the cost is linear, and never more than the gap itself. For an arm of
    // radius 50 mm whose axis is 130 mm behind the surface, the unexplained part is 130^2 - 50^2 =
    // 120^2, so the cost is 120 and not 130.
    return std::min<int64_t>(gap, ToFixedPoint(std::sqrt(static_cast<float>(unexplained)), 0));
  }

  const PoseVolume& m_volume;
  ConstMap m_depth;
  const WorldPointConverter& m_converter;
  int64_t m_nSum = 0;
  int m_nCount = 0;
};

}  // namespace

PoseScoring::PoseScoring(const PoseScoringSettings& settings, const PoseChoiceSettings& choiceSettings)
    : m_settings(settings),
      m_choiceSettings(choiceSettings),
      m_transitionCost(settings),
      m_nCoverageSpread(
          WholeSpread(2 * settings.depthSampleAvgDistanceStdDev * settings.depthSampleAvgDistanceStdDev)) {}

std::span<const PoseScores> PoseScoring::Update(const TrackerFrame& frame, const TorsoModel& torsoModel,
                                                std::span<const XnPoint3D> tips, const SkeletonPose* previous,
                                                std::span<const PoseCandidate> candidates) {
  BuildDepthMapPointSamples(frame, tips, m_choiceSettings, m_depthSamples);
  // Old entries are not cleared, so an invalid candidate may show a score from an earlier call.
  // The returned span looks into this vector, which is why the next call ends its validity.
  m_scores.resize(candidates.size());
  for (std::size_t i = 0; i < candidates.size(); ++i) {
    if (!candidates[i].valid) continue;
    const SkeletonPose& pose = candidates[i].pose;
    // Volume and sampler read the fixed-point twins of the joints, so these must be up to date in
    // each valid candidate.
    const PoseVolume volume(pose, frame.body, torsoModel.surface);
    m_scores[i] = {.imageLikelihood = ComputeImageLikelihood(pose, volume, frame.levels[frame.levels.dilatedRes]),
                   .depthCoverage = ComputeDepthCoverage(volume),
                   .transition = m_transitionCost.Score(previous, pose)};
  }
  return m_scores;
}

float PoseScoring::ComputeImageLikelihood(const SkeletonPose& pose, const PoseVolume& volume,
                                          const MultiResLevel& level) const {
  LimbSampler sampler(volume, m_settings.useDilatedMapForImageLikelihood ? level.dilated : level.depth,
                      *level.converter);
  for (const int side : BothSides) {
    sampler.AddLimb(pose.arms[side], OutsideImage::Penalised);
    if (!m_settings.imageLikelihoodIgnoreLegs) sampler.AddLimb(pose.legs[side], OutsideImage::Ignored);
  }
  const auto cost = static_cast<float>(sampler.MeanCost());
  const float stdDev = m_settings.modelSampleAvgDistanceStdDev;
  // The logarithm of a Gaussian without its constant factor. With a deviation of 50 mm, a mean
  // cost of 200 mm gives -40000 / 5000 = -8.
  return -(cost * cost) / (2 * stdDev * stdDev);
}

float PoseScoring::ComputeDepthCoverage(const PoseVolume& volume) const {
  // Without samples there is nothing to explain, and the division below would have a zero divisor.
  if (m_depthSamples.empty()) return 0;
  int64_t sum = 0;
  for (const Vector3DFP& sample : m_depthSamples)
    sum += volume.DistanceSquared(sample);
  // The cap also bounds the product in the next step. It acts on the mean, so one far sample can
  // still use up the whole of it.
  const int64_t mean = std::min(DivideRounded(sum, std::ssize(m_depthSamples)), MaxMeanSquaredDistance);
  return CostToScore(DivideRounded(mean * CostOneQ10, m_nCoverageSpread));
}
