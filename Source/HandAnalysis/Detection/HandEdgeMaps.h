#pragma once

#include <cstdint>
#include <vector>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// What counts as a narrow object: in its row, it lies between a depth step towards the camera and one away from it.
struct NarrowObjects {
  int minStep;               // mm that each step is larger than
  int maxWidthMm = 150;      // from the left step to the right one
  bool nearTopEdge = false;  // only pixels close to an upper edge; each side may then be up to maxWidthMm away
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

private:
  Array2D<int16_t> m_stepFromLeft;        // mm, from the left neighbour to the pixel
  Array2D<int16_t> m_stepToAbove;         // mm, from the pixel to the upper neighbour
  Array2D<uint16_t> m_verticalDistance;   // pixels below the last upper edge, up to FarFromTopEdge
  std::vector<uint16_t> m_edgeDepth;      // mm, of the last upper edge in each column
  std::vector<uint16_t> m_reachFromLeft;  // of one row: how many pixels farther an object may reach to the right
};
