#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Silhouette/ContourInput.h"
#include "Research/NewFeatureExtraction/Silhouette/ContourParameters.h"

// A pixel on the near side of a step in the surface.
struct EdgePixel {
  int16_t column;
  int16_t row;
  uint16_t value;         // its depth or shift, whichever was searched
  int8_t horizontalSide;  // -1, 0 or 1: where the far side is
  int8_t verticalSide;
  bool strong;
};

// Finds the pixels of a user at which the step to a neighbour is larger than at the pixels beside them (non-maximum
// suppression).
class EdgeMaps {
public:
  explicit EdgeMaps(bool useSSE) : m_bUseSSE(useSSE) {}

  // The edge pixels row by row, until the next call. The box must lie inside the maps and have at least two rows and
  // two columns.
  std::span<const EdgePixel> Find(const ContourInput& input, const ContourParameters& parameters);

private:
  void CopyBox(ConstMap values, ConstMap labels);
  void ComputeHorizontalStrength(const Rect2D& validBox);
  void ComputeVerticalStrength(const Rect2D& validBox);
  void MeasureInnerSteps(int step, Array2D<uint16_t>& strength);
  void SetBorder(int place, bool isSilhouette, Array2D<uint16_t>& strength);
  void MarkCandidates();
  void CollectEdgePixels(std::size_t maxCount);
  void AddWhenEdge(int x, int y);
  bool IsPeak(int x, int y) const;
  int8_t FarSide(int place, int step) const;

  bool m_bUseSSE;

  // This frame's.
  Rect2D m_box;
  uint16_t m_nUserId = 0;
  EdgeThresholds m_thresholds{};
  std::vector<EdgePixel> m_pixels;

  // Maps of the box alone, so that a kernel passes all of it in one loop.
  Array2D<uint16_t> m_values;
  Array2D<uint16_t> m_labels;
  Array2D<uint16_t> m_horizontalEdges;
  Array2D<uint16_t> m_verticalEdges;
  Array2D<uint16_t> m_stepsOfPrevious;
  std::vector<uint8_t> m_candidates;
};
