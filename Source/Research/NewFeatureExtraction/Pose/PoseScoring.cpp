#include "Research/NewFeatureExtraction/Pose/PoseScoring.h"

#include <algorithm>
#include <cmath>

#include "Research/NewFeatureExtraction/Pose/CostArithmetic.h"
#include "Research/NewFeatureExtraction/Pose/PoseVolume.h"

namespace {

constexpr int SamplesPerSegment = 10;
constexpr int64_t UnseenSampleCostMm = 500;
constexpr int64_t FloatingSampleScaleMm =
    50;  // a sample further than this in front of the surface costs more than its way
constexpr int64_t MaxMeanSquaredDistance = 524288;
constexpr std::size_t MaxGridSamples = 40 * 30;

// Legs often reach out of the picture, so they do not pay for it.
enum class OutsideImage { Penalised, Ignored };

// The mean cost, in millimetres, of points along a pose's limbs.
class LimbSampler {
public:
  LimbSampler(const PoseVolume& volume, ConstMap depth, const WorldPointConverter& converter)
      : m_volume(volume), m_depth(depth), m_converter(converter) {}

  void AddLimb(const LimbPose& limb, OutsideImage outside) {
    if (!limb.present) return;
    if (limb.middleConfidence > 0) AddSegment(limb.rootFP, limb.middleFP, outside);
    if (limb.endConfidence > 0) AddSegment(limb.middleFP, limb.endFP, outside);
  }

  int64_t MeanCost() const { return m_nCount == 0 ? 0 : m_sum / m_nCount; }

private:
  void AddSegment(const Vector3DFP& from, const Vector3DFP& to, OutsideImage outside) {
    for (int i = 0; i < SamplesPerSegment; ++i) {
      const int fractionQ10 = 1024 * i / (SamplesPerSegment - 1);
      const Vector3DFP sample = from + ScaleAndShift(to - from, fractionQ10, 10);
      const auto [x, y] = m_converter.ProjectFixedPoint(sample);
      const bool inside = m_depth.Contains(x, y);
      if (!inside && outside == OutsideImage::Ignored) continue;
      m_sum += inside ? SampleCost(x, y, std::max(sample.Z, 0)) : UnseenSampleCostMm;
      ++m_nCount;
    }
  }

  int64_t SampleCost(int x, int y, int sampleDepth) const {
    const int depth = m_depth(x, y);
    if (depth == 0) return UnseenSampleCostMm;
    const int64_t gap = std::abs(depth - sampleDepth);
    if (depth >= sampleDepth) return gap * gap / FloatingSampleScaleMm;
    // The sample is hidden. That costs nothing if the body itself is what hides it.
    const int64_t unexplained = m_volume.DistanceSquared(m_converter.PixelToWorldRounded(x, y, depth));
    return std::min<int64_t>(gap, ToFixedPoint(std::sqrt(static_cast<float>(unexplained)), 0));
  }

  const PoseVolume& m_volume;
  ConstMap m_depth;
  const WorldPointConverter& m_converter;
  int64_t m_sum = 0;
  int m_nCount = 0;
};

int RoundUpToMultiple(int value, int step) {
  return (value + step - 1) / step * step;
}

}  // namespace

PoseScoring::PoseScoring(const PoseScoringSettings& settings, const PoseChoiceSettings& choiceSettings)
    : m_settings(settings),
      m_choiceSettings(choiceSettings),
      m_transitionCost(settings),
      m_coverageSpread(WholeSpread(2 * settings.depthSampleAvgDistanceStdDev * settings.depthSampleAvgDistanceStdDev)) {
  m_depthSamples.reserve(MaxGridSamples);
}

std::span<const PoseScores> PoseScoring::Update(const TrackerFrame& frame, const TorsoModel& torsoModel,
                                                std::span<const XnPoint3D> tips, const SkeletonPose* previous,
                                                std::span<const PoseCandidate> candidates) {
  BuildDepthMapPointSamples(frame, tips);
  m_scores.resize(candidates.size());
  for (std::size_t i = 0; i < candidates.size(); ++i) {
    if (!candidates[i].valid) continue;
    const SkeletonPose& pose = candidates[i].pose;
    const PoseVolume volume(pose, frame.body, torsoModel.surface);
    m_scores[i] = {.imageLikelihood = ComputeImageLikelihood(pose, volume, frame.levels[frame.levels.dilatedRes]),
                   .depthCoverage = ComputeDepthCoverage(volume),
                   .transition = m_transitionCost.Score(previous, pose)};
  }
  return m_scores;
}

void PoseScoring::BuildDepthMapPointSamples(const TrackerFrame& frame, std::span<const XnPoint3D> tips) {
  m_depthSamples.clear();
  if (m_choiceSettings.addExtremePointsToDepthMapPointSamples)
    for (const XnPoint3D& tip : tips)
      m_depthSamples.push_back(ToFixedPoint(tip, 0));
  if (m_choiceSettings.addDownsampledDepthToDepthMapPointSamples > 0) AddGridSamples(frame);
}

// The user's pixels on a grid of 40x30.
void PoseScoring::AddGridSamples(const TrackerFrame& frame) {
  const int resolution = std::min(frame.workLevel, QQVGA);
  const int step = resolution == QQQVGA ? 2 : 4;
  const MultiResLevel& level = frame.levels[resolution];
  const Rect2D& box = frame.user.boundsPix[resolution];
  if (box.IsEmpty()) return;

  for (int y = RoundUpToMultiple(box.minY, step); y <= box.maxY; y += step) {
    for (int x = RoundUpToMultiple(box.minX, step); x <= box.maxX; x += step) {
      if (level.labels.ValueOrZero(x, y) != frame.user.id) continue;
      const Vector3DFP point = level.converter->PixelToWorldRounded(x, y, level.depth(x, y));
      if (m_choiceSettings.depthMapPointSamplesAboveCOMOnly && frame.user.com.Y > static_cast<float>(point.Y)) continue;
      m_depthSamples.push_back(point);
    }
  }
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
  return -(cost * cost) / (2 * stdDev * stdDev);
}

float PoseScoring::ComputeDepthCoverage(const PoseVolume& volume) const {
  if (m_depthSamples.empty()) return 0;
  int64_t sum = 0;
  for (const Vector3DFP& sample : m_depthSamples)
    sum += volume.DistanceSquared(sample);
  const int64_t mean = std::min(DivideRounded(sum, std::ssize(m_depthSamples)), MaxMeanSquaredDistance);
  return CostToScore(DivideRounded(mean * CostOneQ10, m_coverageSpread));
}
