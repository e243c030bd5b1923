#pragma once

#include <array>
#include <cstdint>
#include <cstdlib>

#include "SceneAnalysis/Farfield.h"
#include "SceneAnalysis/Floor/FloorDetector.h"
#include "SceneAnalysis/RoomProjection.h"
#include "SensorUtilities/Frames/ShiftTables.h"
#include "SensorUtilities/Maps/MapView.h"

// The columns and rows of an image box.
inline Rect2D ToRect(const Box3D<int>& box) {
  return {box.minX, box.minY, box.maxX, box.maxY};
}

// One frame as the steps of user segmentation see it: all maps have the analysis resolution.
struct SegmentationFrame {
  int frameId = 0;
  uint64_t gap = 0;         // in time, as GapBetween tells it, before this frame or one of the last second
  int updatesSinceGap = 0;  // 0 in the first frame after it
  int width = 0;
  int height = 0;
  Rect2D activeArea;  // where the frame has depth
  bool useSSE = true;
  bool isMirrored = false;

  ConstMap depth;          // mm, 0 for none
  ConstMap previousDepth;  // of the frame before
  ConstMap shift;
  ConstMap shadow;  // the shift of the edge that casts the sensor's shadow on this pixel, 0 outside of shadows

  MapView<uint16_t> labels;  // component numbers, and user ids after RemapLabels
  ConstMap previousLabels;   // user ids of the frame before
  MapView<uint8_t> edges;    // 1 where a component borders another label; 0 along the picture's edges

  Farfield* background = nullptr;
  const FloorDetector* floor = nullptr;
  RoomProjection room;
  const ShiftTables* tables = nullptr;

  // How far away a pixel is along the level floor, mm.
  int RoomDepth(int x, int y) const {
    const int d = depth(x, y);
    return room.RoomZ(room.WorldY(y, d), d);
  }

  // Are two neighbouring pixels, given by their numbers, on one surface?
  bool AreInContact(int pixel, int neighbour) const {
    constexpr int SurfaceStep = 4;  // shifts, exclusive
    return std::abs(shift[pixel] - shift[neighbour]) < SurfaceStep;
  }

  // The numbers of the pixels to the left, to the right, above and below, so many pixels away.
  std::array<int, 4> Neighbours(int pixel, int distance = 1) const {
    const int rows = distance * width;
    return {pixel - distance, pixel + distance, pixel - rows, pixel + rows};
  }

  // Calls visit(pixel number, row) for the pixels along a component's edge, until it answers true; answers whether it
  // did. Only for those in the window, and as far inside the picture as the neighbours are that the visitor looks at.
  template <class Visit>
  bool VisitEdge(int label, const Rect2D& window, int neighbourDistance, const Visit& visit) const {
    const Rect2D inner = window.ClippedTo(labels.Bounds().WidenedBy(-neighbourDistance));
    for (int y = inner.minY; y <= inner.maxY; ++y)
      for (int pixel = y * width + inner.minX; pixel <= y * width + inner.maxX; ++pixel)
        if (edges[pixel] && labels[pixel] == label && visit(pixel, y)) return true;
    return false;
  }
};
