#pragma once

#include <cstdint>

#include "SceneAnalysis/RoomProjection.h"

// What size a person has, in millimetres.
inline constexpr int MinPersonHeight = 800;
inline constexpr int MaxPersonHeight = 2500;
inline constexpr int MaxBodyWidth = 800;
inline constexpr int MaxBodyDepth = 800;

// The area (mm2) of a body of this height. What has less is as thin as a pole.
inline float MinBodyArea(int height) {
  return static_cast<float>(height * height) * 0.0667f;
}

// The height of so many rows at a depth, cut to whole millimetres.
inline int RowsToMm(const RoomProjection& room, int rows, int depth) {
  const WorldPointConverter& converter = room.Converter();
  return static_cast<int>(static_cast<float>(rows) * converter.PixelSize(converter.ClampDepth(depth)));
}
