#pragma once

#include <cstdint>

#include "SceneAnalysis/PersonSize.h"
#include "SceneAnalysis/RoomProjection.h"

// The area (mm2) of a body of this height. What has less is as thin as a pole.
inline float MinBodyArea(int height) {
  return static_cast<float>(height * height) * 0.0667f;
}

// A user of whom less than this shows (mm2) is wholly hidden.
inline constexpr int64_t HiddenArea = 1500;

// What shows of a user of this height (mm2) when he is more than a remnant.
constexpr int64_t MinVisibleArea(int height) {
  return int64_t{height} * height / 15;
}

// The area of a leg (mm2) of somebody this tall. Somebody of whom less shows is not there.
constexpr int64_t LegArea(int height) {
  return int64_t{height} * height / 30;
}

// May what lies this far behind a body (mm) be a part of it, by both areas (mm2)? What is near may have a third of the
// body's area. From 200 to 800 mm the limit goes evenly over to that of a hand; farther away nothing is a part.
inline bool IsSmallEnoughBehind(int64_t area, int64_t distance, int64_t bodyArea) {
  constexpr int64_t NearEnd = 200, FarEnd = 800;  // mm
  constexpr int64_t FarthestArea = 5000;          // mm2, at the far end
  const int64_t third = bodyArea / 3;
  if (distance > FarEnd || (distance < NearEnd && area > third)) return false;
  return area <= (distance - NearEnd) * (FarthestArea - third) / (FarEnd - NearEnd) + third;
}

// The height of so many rows at a depth, cut to whole millimetres.
inline int RowsToMm(const RoomProjection& room, int rows, int depth) {
  const WorldPointConverter& converter = room.Converter();
  return static_cast<int>(static_cast<float>(rows) * converter.PixelSize(converter.ClampDepth(depth)));
}
