#pragma once

#include <cstdint>
#include <vector>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// What counts as a narrow object: the depth steps (mm) at its left and its right side are so large and, in its row, so
// close to each other.
struct NarrowObjects {
  int minStep;
  int maxWidthMm = 150;
  bool nearTopEdge = false;  // only what is close to its upper edge too; then each side alone has to be close
};

// The depth steps of a frame, and the narrow objects between them.
class HandEdgeMaps {
public:
  // Widens the region to whole groups of eight columns, which the later steps use too. The steps around it stay.
  void ComputeSobel(const ZoDepthMapContainer& frame, Rect2D& region);

  // From the steps of ComputeSobel: how far each pixel of the region lies below an upper edge.
  void ComputeVerticalDistance(const ZoDepthMapContainer& frame, const Rect2D& region);

  // Writes the depth of the pixels that belong to a narrow object, and 0 for the others. Clips the region. Its last two
  // rows and its last column are not written.
  void ComputeDistanceFromEdges(const ZoDepthMapContainer& frame, Rect2D& region, const NarrowObjects& objects,
                                int maxDepth, Array2D<uint16_t>& output);

  const Array2D<int16_t>& GradientX() const { return m_gradientX; }      // step from the left neighbour
  const Array2D<int16_t>& GradientAux() const { return m_gradientAux; }  // step to the upper neighbour

private:
  Array2D<int16_t> m_gradientX;
  Array2D<int16_t> m_gradientAux;
  Array2D<uint16_t> m_verticalDistance;
  std::vector<uint16_t> m_edgeDepth;
  std::vector<uint16_t> m_pixelsLeft;  // of a row: how much farther an object may reach from its left side
};
