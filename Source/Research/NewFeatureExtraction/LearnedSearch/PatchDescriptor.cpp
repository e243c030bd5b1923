#include "Research/NewFeatureExtraction/LearnedSearch/PatchDescriptor.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace {

constexpr int FullTurn = LbsEdgeSample::FullTurn;
// A column of the window whose first step is above this begins lower, by as much as the step exceeds it.
constexpr int SkippingStep = 128;

// How the entries of a patch's place are fitted into bytes.
constexpr int StepsPerQvgaPixel = 2;
constexpr int MinCenterDepthMm = -500;  // of the silhouette's center, from the patch's depth
constexpr int MaxCenterDepthMm = 250;
constexpr int DepthStepMm = 3;
constexpr int StepsAcross = 250;

// The edges in one part of a window.
struct EdgeBin {
  static constexpr int NoOrientation = -1;

  // Orientations are summed as they lie to the first, so that those on both sides of 0 have their mean there.
  void AddOrientation(int orientation) {
    if (first == NoOrientation) first = orientation;
    const int turn = orientation - first;
    orientationSum += orientation + (turn < -FullTurn / 2 ? FullTurn : turn > FullTurn / 2 ? -FullTurn : 0);
  }
  int MeanOrientation() const { return (orientationSum / count + FullTurn) % FullTurn; }

  int count = 0;
  int first = NoOrientation;
  int orientationSum = 0;
};

// The depths in one part of a window. Sum and count are in one word: the inner loop of the search's costliest step then
// adds once for each bin, and does not have to ask whether a pixel has depth.
class DepthBin {
public:
  void Add(uint16_t depth) { m_nWord += depth + (uint64_t{depth != 0} << 32); }
  int Count() const { return static_cast<int>(m_nWord >> 32); }
  int MeanFrom(int reference) const { return (static_cast<int32_t>(m_nWord) - Count() * reference) / Count(); }

private:
  uint64_t m_nWord = 0;
};

}  // namespace

PatchDescriptor::PatchDescriptor(const LbsCamera& camera, const DescriptorParameters& parameters)
    : m_camera(camera), m_parameters(parameters), m_columnStarts(camera.Width() + 1) {
  m_edges.reserve(PatchSampler::MaxEdgeSamples);
  m_descriptors.reserve(PatchSampler::MaxPatches);
}

std::span<const LbsDescriptor> PatchDescriptor::Compute(std::span<const LbsPatch> patches,
                                                        std::span<const LbsEdgeSample> samples,
                                                        const SilhouetteWarp& warp) {
  SortEdges(samples);
  // A user who is seen small has fewer edge samples.
  const float countFactor = warp.MeanMagnification() * m_parameters.edgeCountBinSize;
  m_descriptors.clear();
  for (const LbsPatch& patch : patches) {
    LbsDescriptor& descriptor = m_descriptors.emplace_back();
    DescribeEdges(patch, countFactor, descriptor);
    DescribeDepths(patch, warp, descriptor);
    DescribePlace(patch, warp, descriptor);
  }
  return m_descriptors;
}

void PatchDescriptor::SortEdges(std::span<const LbsEdgeSample> samples) {
  m_edges.clear();
  std::ranges::fill(m_columnStarts, 0);
  for (const LbsEdgeSample& sample : samples) {
    m_edges.push_back({static_cast<int16_t>(sample.warped.x), static_cast<int16_t>(sample.warped.y),
                       static_cast<int16_t>(sample.orientation)});
    ++m_columnStarts[sample.warped.x + 1];
  }
  std::ranges::sort(m_edges);
  std::partial_sum(m_columnStarts.begin(), m_columnStarts.end(), m_columnStarts.begin());
}

Rect2D PatchDescriptor::WindowOf(const LbsPatch& patch) const {
  return Rect2D{patch.x, patch.y, patch.x, patch.y}
      .WidenedBy(m_parameters.radius)
      .ClippedTo(Rect2D::Whole(m_camera.Width(), m_camera.Height()));
}

int PatchDescriptor::PlaceInWindow(int x, int y, const LbsPatch& patch) const {
  return (x - patch.x + m_parameters.radius) * m_parameters.WindowSize() + y - patch.y + m_parameters.radius;
}

void PatchDescriptor::DescribeEdges(const LbsPatch& patch, float countFactor, LbsDescriptor& descriptor) const {
  std::array<EdgeBin, DescriptorParameters::BinCount> bins;
  const Rect2D window = WindowOf(patch);
  for (int i = m_columnStarts[window.minX]; i < m_columnStarts[window.maxX + 1]; ++i) {
    const Edge& edge = m_edges[i];
    if (edge.y < window.minY || edge.y > window.maxY) continue;
    const int place = PlaceInWindow(edge.x, edge.y, patch);
    if (m_parameters.edgeMask[place] == 0) continue;
    const std::span<const uint8_t, 4> binsOfPlace(&m_parameters.bins[4 * place], 4);
    for (const uint8_t bin : binsOfPlace)
      ++bins[bin].count;
    bins[binsOfPlace.front()].AddOrientation(edge.orientation);
    bins[binsOfPlace.back()].AddOrientation(edge.orientation);
  }

  for (int entry = 0; entry < FirstDepthEntry; ++entry) {
    const EdgeBin& bin = bins[entry];
    int feature = m_parameters.noEdgeDirection;
    if (CountsEdges(entry)) {
      feature = static_cast<int16_t>(Truncate(static_cast<float>(bin.count) * countFactor)) *
                m_parameters.ringWeights[entry / BinsPerRing];
    } else if (bin.count > 0) {
      feature = Truncate(static_cast<float>(bin.MeanOrientation()) * m_parameters.edgeDirBinSize);
    }
    descriptor[entry] = Weighted(feature);
  }
}

void PatchDescriptor::DescribeDepths(const LbsPatch& patch, const SilhouetteWarp& warp,
                                     LbsDescriptor& descriptor) const {
  std::array<DepthBin, DescriptorParameters::BinCount> bins;
  const Rect2D window = WindowOf(patch);
  const Rect2D painted = window.ClippedTo(warp.PaintedBox());
  for (int x = painted.minX; x <= painted.maxX; ++x) {
    const int top = PlaceInWindow(x, window.minY, patch);
    const uint8_t* steps = &m_parameters.depthSteps[top];
    const uint8_t* binsOfPlaces = &m_parameters.bins[4 * top];
    const uint16_t* depths = warp.Column(x) + window.minY;
    const int last = painted.maxY - window.minY;
    for (int i = steps[0] > SkippingStep ? steps[0] - SkippingStep : 0; i <= last; i += steps[i]) {
      bins[binsOfPlaces[4 * i]].Add(depths[i]);
      bins[binsOfPlaces[4 * i + 3]].Add(depths[i]);
    }
  }

  constexpr int Limit = DescriptorParameters::MaxDepthDifferenceMm;
  for (int bin = 0; bin < FirstPlaceEntry - FirstDepthEntry; ++bin) {
    const int feature =
        bins[bin].Count() == 0
            ? m_parameters.farValue
            : m_parameters.depthFeatures[std::clamp(bins[bin].MeanFrom(patch.depth), -Limit, Limit) + Limit];
    descriptor[FirstDepthEntry + bin] = Weighted(feature);
  }
}

// Writes the direction and distance to the silhouette's center, and how far from its left to its right edge the patch
// lies.
void PatchDescriptor::DescribePlace(const LbsPatch& patch, const SilhouetteWarp& warp,
                                    LbsDescriptor& descriptor) const {
  const SilhouetteWarp::WarpedPixel& center = warp.Centroid();
  const ImagePoint toCenter = ToImagePoint({center.x - patch.x, center.y - patch.y});
  const auto stepsPerPixel = static_cast<float>(StepsPerQvgaPixel * m_camera.Scale());
  const int distance = std::min(Truncate(Length(toCenter) * stepsPerPixel + 0.5f), UINT8_MAX);
  const int direction = LbsEdgeSample::OrientationOf(toCenter.x, toCenter.y);
  const int depth =
      (std::clamp(center.depth - patch.depth, MinCenterDepthMm, MaxCenterDepthMm) - MinCenterDepthMm) / DepthStepMm;
  const SilhouetteWarp::Extent& extent = warp.ExtentAt(patch.y);
  const int64_t across = int64_t{patch.x - extent.first} * StepsAcross / (extent.last - extent.first);

  const int64_t entries[] = {distance, direction, depth, (distance + direction + depth) / 3, across};
  std::ranges::transform(entries, descriptor.begin() + FirstPlaceEntry,
                         [](int64_t entry) { return static_cast<uint8_t>(entry); });
}

// What overflows wraps round, as it did when the examples were described.
uint8_t PatchDescriptor::Weighted(int feature) const {
  const auto product = static_cast<int16_t>(static_cast<int16_t>(feature) * m_parameters.featureWeightQ7);
  return static_cast<uint8_t>(product >> 7);
}
