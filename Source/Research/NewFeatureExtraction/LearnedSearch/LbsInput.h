#pragma once

#include <cstdint>

#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Frames/ShiftTables.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"
#include "SensorUtilities/Maps/MapView.h"

// The device as the learned search sees it.
struct LbsCamera {
  LbsCamera(int searchResolution, const ShiftTables& deviceTables, int targetDepthMm)
      : resolution(searchResolution),
        tables(deviceTables),
        converter(ResolutionWidths[resolution], ResolutionHeights[resolution], tables.ZeroPlanePixelSize(),
                  tables.ZeroPlaneDistance(), tables.MaxDepth()),
        targetDepth(targetDepthMm) {}

  int Width() const { return converter.Width(); }
  int Height() const { return converter.Height(); }
  // The search's distances in the picture are given at 320x240. One of its own pixels is this many of those.
  int Scale() const { return ResolutionWidths[QVGA] / Width(); }

  int resolution;
  ShiftTables tables;
  WorldPointConverter converter;
  int targetDepth;  // mm; here a user covers as many pixels as the examples did
};

// One user in one frame. Maps and boxes have the camera's resolution.
struct LbsInput {
  bool IsUser(int x, int y) const { return labels.Contains(x, y) && labels(x, y) == userId; }

  uint32_t frameId;
  ConstMap depth;
  ConstMap shift;
  ConstMap labels;
  Rect2D validBox;  // where the frame has depth

  int userId;
  Rect2D box;
  XnPoint3D center;  // mm
};
