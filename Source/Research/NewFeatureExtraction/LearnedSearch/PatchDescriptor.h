#pragma once

#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsDatabase.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsParameters.h"
#include "Research/NewFeatureExtraction/LearnedSearch/PatchSampler.h"

// Describes what lies around patches. The window of each is cut into three rings of twelve bins:
//
//   entries 0 to 35: by turns the number of edge samples in a bin and their mean orientation
//   36 to 71: each bin's mean depth, from the patch's
//   72 to 76: where the patch lies in the silhouette
class PatchDescriptor {
public:
  static constexpr int BinsPerRing = 12;
  static constexpr int FirstDepthEntry = 36;
  static constexpr int FirstPlaceEntry = 72;

  // Whether one of the first 36 entries holds a number of edges; the others of them hold an orientation.
  static constexpr bool CountsEdges(int entry) { return (entry + entry / BinsPerRing) % 2 == 0; }

  PatchDescriptor(const LbsCamera& camera, const DescriptorParameters& parameters);

  // The descriptors, one for each patch. They stay until the next call.
  std::span<const LbsDescriptor> Compute(std::span<const LbsPatch> patches, std::span<const LbsEdgeSample> samples,
                                         const SilhouetteWarp& warp);

private:
  // An edge sample: its warped pixel and its orientation.
  struct Edge {
    int16_t x;
    int16_t y;
    int16_t orientation;
    auto operator<=>(const Edge&) const = default;
  };

  void SortEdges(std::span<const LbsEdgeSample> samples);
  Rect2D WindowOf(const LbsPatch& patch) const;
  int PlaceInWindow(int x, int y, const LbsPatch& patch) const;
  void DescribeEdges(const LbsPatch& patch, float countFactor, LbsDescriptor& descriptor) const;
  void DescribeDepths(const LbsPatch& patch, const SilhouetteWarp& warp, LbsDescriptor& descriptor) const;
  void DescribePlace(const LbsPatch& patch, const SilhouetteWarp& warp, LbsDescriptor& descriptor) const;
  uint8_t Weighted(int feature) const;

  const LbsCamera& m_camera;
  const DescriptorParameters& m_parameters;
  std::vector<Edge> m_edges;        // column by column
  std::vector<int> m_columnStarts;  // in m_edges, of each column and of the one after the last
  std::vector<LbsDescriptor> m_descriptors;
};
