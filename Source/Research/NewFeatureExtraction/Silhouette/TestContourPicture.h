/*
 * Holds matching depth, shift and label pictures, and wraps them as the input that a contour run
 * takes. Shapes are drawn first, then Input is called with the user's depth and box.
 */
#pragma once

#include "Research/NewFeatureExtraction/Silhouette/ContourInput.h"
#include "SensorUtilities/Frames/TestShiftTables.h"

// For tests of the contours: a picture of 320x240 with a wall, on which flat shapes are drawn.
struct TestContourPicture {
  static constexpr int Width = 320, Height = 240;
  static constexpr int User = 1, Other = 2;

  // Sets all three pictures together, so that the shift agrees with the depth.
  void Set(int x, int y, int depthMm, int label) {
    depth(x, y) = static_cast<uint16_t>(depthMm);
    shift(x, y) = tables.DepthToShift(depthMm);
    labels(x, y) = static_cast<uint16_t>(label);
  }
  // Both edges are included: 100 to 179 is 80 pixels.
  void Draw(const Rect2D& rectangle, int depthMm, int label = User) {
    for (int y = rectangle.minY; y <= rectangle.maxY; ++y)
      for (int x = rectangle.minX; x <= rectangle.maxX; ++x)
        Set(x, y, depthMm, label);
  }
  ContourInput Input(int comDepth, const Rect2D& box = Rect2D::Whole(Width, Height)) const {
    return {depth, shift, labels, Rect2D::Whole(Width, Height), converter, tables, box, User, comDepth};
  }

  // Has to be declared before the converter and the shifts, whose initial values are computed from
  // it.
  ShiftTables tables = TestShiftTables();
  WorldPointConverter converter{Width, Height, tables.ZeroPlanePixelSize(), tables.ZeroPlaneDistance(),
                                tables.MaxDepth()};
  Array2D<uint16_t> depth{Height, Width, 5000};
  Array2D<uint16_t> shift{Height, Width, tables.DepthToShift(5000)};
  Array2D<uint16_t> labels{Height, Width, 0};
};
