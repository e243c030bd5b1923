#pragma once

#include "Research/NewFeatureExtraction/Model/CalibrationData.h"
#include "SensorUtilities/Maps/Rect2D.h"

// Whether a user reaches out of the picture. "region" is a level's, where the frame has depth, and the user's box is of
// the same level. The bottom edge does not count.

constexpr bool IsUserCutAtTop(const Rect2D& region, const Rect2D& userBox) {
  return userBox.minY <= region.minY;
}

constexpr bool IsUserCutAtSide(const Rect2D& region, const Rect2D& userBox) {
  return userBox.minX <= region.minX || userBox.maxX > region.maxX - 2;
}

constexpr bool IsUserCutByFrame(const Rect2D& region, const Rect2D& userBox) {
  return IsUserCutAtTop(region, userBox) || IsUserCutAtSide(region, userBox);
}

// The edges that cut the user, as bits of CalibrationFailure.
constexpr uint32_t FrameCutFailureBits(const Rect2D& region, const Rect2D& userBox) {
  uint32_t bits = 0;
  if (IsUserCutAtTop(region, userBox)) bits |= CalibrationFailure::TopFOV;
  if (IsUserCutAtSide(region, userBox)) bits |= CalibrationFailure::SideFOV;
  return bits;
}
