#pragma once

#include <cstdint>

#include "Farfield.h"
#include "Floor/FloorDetector.h"
#include "Frames/ShiftTables.h"
#include "Maps/MapView.h"
#include "RoomProjection.h"

// One frame as the steps of user segmentation see it: all maps have the analysis resolution.
struct SegmentationFrame {
  int frameId = 0;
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
};
