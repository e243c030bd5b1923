#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "Research/NewFeatureExtraction/LearnedSearch/EntryTree.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsSlot.h"

// How the window around a patch becomes a descriptor. The window's tables run column by column.
struct DescriptorParameters {
  static constexpr int BinCount = 37;  // three rings of twelve, and one for what is not to count
  static constexpr int MaxDepthDifferenceMm = 1000;

  int WindowSize() const { return 2 * radius + 1; }

  int radius;  // pixels
  // The window's bins, four for each pixel. Depths and orientations go to the first and the last; edges are counted in
  // all.
  std::vector<uint8_t> bins;
  std::vector<uint8_t> edgeMask;        // 0 where edges do not count
  std::vector<uint8_t> depthSteps;      // from each pixel to the next one whose depth counts
  std::vector<uint16_t> depthFeatures;  // by the difference in depth, from the most negative
  uint16_t farValue;                    // the depth feature of an empty bin
  uint16_t noEdgeDirection;             // the orientation feature of one without edges
  float edgeCountBinSize;
  float edgeDirBinSize;
  std::array<int16_t, 3> ringWeights;  // of the counts, from the inside
  int16_t featureWeightQ7;
};

// How votes are weighed and brought together. Weights are Q10; a negative partner is none.
struct VotingParameters {
  static constexpr int FullWeight = 1024;

  // A vote's weight falls to nothing over this distance from where it is expected, but not below the least weight.
  struct Falloff {
    int distance;
    int leastWeight;
  };

  int nearDisplacement;  // the largest displacement code of a vote from nearby

  PerSlot<int32_t> imagePartners;  // whose neighbourhood in the picture the voting patch should lie in
  Falloff image;                   // pixels at 320x240
  PerSlot<int32_t> bonePartners;
  PerSlot<int32_t> boneLengths;    // mm, until the user's own are known
  Falloff bone;                    // mm
  PerSlot<int32_t> depthPartners;  // to whom the line from the patch must not lead through the air
  Falloff tracking;                // mm

  int startPointsQ7;          // of a mode search: their number, or if negative their share of the votes
  float squaredStartSpacing;  // square millimetres; no search starts this near to a mode that is known
  float squaredModeSpacing;   // and one that comes this near ends
};

// How the examples that resemble a patch are looked up.
struct NeighbourParameters {
  static constexpr int MaxCount = 5;

  int count;                   // neighbours for each patch
  int checks;                  // the effort, where the settings give none
  int branching;               // children of each node of the tree
  float clusterBoundaryIndex;  // how much the spread of a branch counts when the next one is chosen
};

// The contents of a parameter file, which holds for one resolution.
struct LbsParameters {
  // The finest resolution has file 1.
  static std::string FileName(const std::string& baseName, int resolution);
  static int WindowRadius(int resolution);

  // Throws SensorError when a value is missing or unsound.
  LbsParameters(const EntryTree& entries, int resolution);

  float userHeight;  // mm; users are scaled to this
  int targetDepth;   // mm; and moved here, with the camera that saw the examples
  DescriptorParameters descriptor;
  VotingParameters voting;
  NeighbourParameters neighbours;
};
