#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsDatabase.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsParameters.h"

// The examples that resemble some descriptors most: the same number for each, descriptor after descriptor.
struct LbsNeighbours {
  static constexpr int None = -1;

  int perDescriptor = 0;
  std::vector<int> examples;
  std::vector<float> squaredDistances;
};

// A k-means tree over the examples' descriptors, by the FLANN library. Building it takes seconds, so it is kept in a
// file; one that is damaged or was made for other descriptors is replaced.
class NeighbourIndex {
public:
  // The descriptors must stay where they are. Throws SensorError when no tree can be built; a file that cannot be
  // written is only reported.
  NeighbourIndex(std::span<const LbsDescriptor> examples, const NeighbourParameters& parameters,
                 const std::string& path);

  // The more checks, the more often the neighbours are truly the nearest. False when the library fails.
  bool Search(std::span<const LbsDescriptor> descriptors, int checks, LbsNeighbours& neighbours) const;

private:
  // Hands the tree back to the library that has made it.
  struct Release {
    void operator()(void* tree) const;
  };

  NeighbourParameters m_parameters;
  int m_nExamples;
  std::unique_ptr<void, Release> m_pTree;
};
