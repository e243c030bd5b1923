#pragma once

#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "SensorUtilities/Maps/LabelLookup.h"
#include "SensorUtilities/Reports/SensorError.h"

// A frame at the resolution of the body part detector. Any pixel may be asked for; outside there is no depth.
struct DetectorView {
  // Throws SensorError when the frame has no such resolution.
  static DetectorView Of(const TrackerFrame& frame, int resolution) {
    const MultiResLevel& level = frame.levels[resolution];
    const ConstMap labels = frame.levels[std::min(resolution, frame.workLevel)].labels;
    if (level.depth.Empty() || labels.Empty()) throw SensorError("Unsupported resolution requested");
    return {level.depth, *level.converter, {labels, level.depth, frame.user.id}, level.region.minY};
  }

  int DepthAt(Pixel pixel) const { return depth.ValueOrZero(pixel.x, pixel.y); }
  XnPoint3D WorldAt(Pixel pixel) const { return converter.PixelToWorld(pixel.x, pixel.y, DepthAt(pixel)); }

  // How many pixels a length covers at a depth; none without depth.
  float ToPixels(float lengthMm, float depthMm) const {
    return depthMm > 0 ? converter.LengthToPixels(depthMm, lengthMm) : 0;
  }

  ConstMap depth;
  const WorldPointConverter& converter;
  UserPixelTest user;
  int topRow;  // the first with depth, at least 1
};
