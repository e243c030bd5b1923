#pragma once

#include <array>

#include "SensorUtilities/Background/ZoFarfieldKernels.h"
#include "SensorUtilities/Maps/MapView.h"

class SensorDataStore;

// What the background model sees of one frame: maps of one size, borrowed until the next frame.
struct FarfieldFrame {
  FarfieldFrame() = default;
  // The store's current frame; where it has depth must have been measured.
  FarfieldFrame(SensorDataStore& store, int resolution);

  XnUInt64 timestamp = 0;  // microseconds
  ConstMap depth;          // millimetres
  ConstMap previousDepth;
  std::array<ConstMap, 3> shift;  // of this frame and the two before
  Rect2D validRect;               // where this frame has depth

  FarfieldRow Row(int y, int x = 0) const {  // from this column on
    return {shift[0].Row(y) + x, shift[1].Row(y) + x, shift[2].Row(y) + x, depth.Row(y) + x, previousDepth.Row(y) + x};
  }
};
