#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"
#include "SensorUtilities/Maps/Rect2D.h"

// What the labelling kernels read: maps of one size, "width" pixels a row.
struct LabellingInputs {
  int width = 0;
  int height = 0;
  const uint16_t* depth = nullptr;
  const uint16_t* previousDepth = nullptr;
  const uint16_t* shift = nullptr;
  const uint16_t* foreground = nullptr;      // not 0 in front of the background
  const uint16_t* previousLabels = nullptr;  // user ids
  const uint16_t* floor = nullptr;           // not 0 on the floor; null while the floor is not known
};

// What the pixels that are neither foreground nor were a user's get on top of their depth: it keeps them apart from the
// others. Pixels without depth have twice as much.
inline constexpr int BackgroundLayer = 5000;  // mm

// The depths and shifts by which pixels are joined to components: 0 where there can be nobody, which is outside the
// region, on the floor and too far away.
DECLARE_KERNEL(void DepthForCC(const LabellingInputs& in, const Rect2D& region, uint16_t* depth, uint16_t* shift))

// 1 where a labelled pixel borders another label, 0 elsewhere and along the edges of the picture.
DECLARE_KERNEL(void DerivateLabels(const uint16_t* labels, int width, int height, uint8_t* edges))

// Which pixels kept their depth since the frame before: StaticPixel in place, TrackedPixel in place or next to it.
enum PixelChange : uint8_t { StaticPixel = 1, TrackedPixel = 2 };
DECLARE_KERNEL(void ComputeImageDiff(const LabellingInputs& in, uint8_t* change))
