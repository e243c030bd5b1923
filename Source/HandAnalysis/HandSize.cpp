/*
 * Measures a hand by walking from its center pixel to the left, right, top and bottom until the
 * depth jumps or the bounds end. A position that is not in front of the camera gives a size of
 * zero.
 */
#include "HandAnalysis/HandSize.h"

#include "HandAnalysis/FrameLookup.h"

HandSize MeasureHandSize(const ZoDepthMapContainer& frame, const XnPoint3D& position, const Rect2D& bounds) {
  if (!(position.Z > 0)) return {};
  const WorldPointConverter& converter = *frame.converter;
  const XnPoint3D center = converter.RealWorldToProjective(position);
  const int x = static_cast<int>(center.X);
  const int y = static_cast<int>(center.Y);
  const int centerDepth = frame.DepthAt(x, y);

  // How many pixels the hand goes on in a direction, and the depth (mm) of the last.
  struct Extent {
    int pixels;
    int depth;
  };
  const auto walk = [&](int dx, int dy) {
    Extent extent{0, centerDepth};
    for (int i = 1; bounds.Contains(x + i * dx, y + i * dy); ++i) {
      const int depth = frame.DepthAt(x + i * dx, y + i * dy);
      // Each pixel is compared with the one before it, not with the center, so a slanting hand is
      // followed while a step to the background ends the walk.
      if (IsDepthJump(depth, extent.depth)) break;
      extent = {i, depth};
    }
    return extent;
  };
  const auto height = [&](int row, int depth) {
    return (converter.CenterY() - static_cast<float>(row)) * converter.PixelSize(depth);
  };
  // The 1 is the center column, which neither walk counts.
  const int columns = 1 + walk(-1, 0).pixels + walk(1, 0).pixels;
  const Extent up = walk(0, -1);
  const Extent down = walk(0, 1);
  // The width uses the depth of the position throughout, but each end of the height uses its own
  // depth, so a hand tilted towards the camera is measured by its true ends.
  return {static_cast<float>(columns) * converter.PixelSize(converter.ClampDepth(static_cast<int>(position.Z))),
          height(y - up.pixels, up.depth) - height(y + down.pixels, down.depth)};
}
