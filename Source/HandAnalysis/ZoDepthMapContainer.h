#pragma once

#include <XnCppWrapper.h>

#include <cstdint>

#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Frames/ShiftTables.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/MapView.h"
#include "SensorUtilities/Maps/Rect2D.h"

// Hands are analysed at these resolutions and those between.
inline constexpr int LowestHandResolution = QQQVGA;
inline constexpr int HighestHandResolution = VGA;

// One depth frame at one resolution, with its conversions. A view for the length of a call: the maps belong to
// whoever filled them. No depth is above the device's maximum, so that every one may index the device's tables.
struct ZoDepthMapContainer {
  ConstMap depth;  // millimetres, 0 where there is none
  ConstMap shift;  // the device's shift of every depth; empty where nobody needs it
  const ShiftTables* tables = nullptr;
  const WorldPointConverter* converter = nullptr;
  XnNodeHandle node = nullptr;  // the depth node whose frame this is
  uint32_t frameId = 0;
  int64_t timestamp = 0;  // microseconds

  int Width() const { return depth.Width(); }
  int Height() const { return depth.Height(); }
  Rect2D Bounds() const { return depth.Bounds(); }
  int MaxDepth() const { return tables->MaxDepth(); }
  int Resolution() const { return ResolutionOfSize(Width(), Height()); }

  // 0 outside the map.
  int DepthAt(int x, int y) const { return Bounds().Contains(x, y) ? depth(x, y) : 0; }
};

// New hands are searched for in every fifth frame or, when the application has missed that one, in the next it gets.
// The previous frame is the one that was taken in before; it may be the current one or none.
bool IsSearchFrame(const ZoDepthMapContainer& current, const ZoDepthMapContainer& previous);

// The resolution of a depth node's maps. Throws SensorError when it is none of the hand resolutions.
int HandResolutionOf(const xn::DepthGenerator& depth);

// Fills a map of this resolution from a frame of the same or a finer one. A frame without data has no depth anywhere.
// Throws SensorError for any other frame.
void FillDepthMap(const xn::DepthMetaData& frame, int resolution, int maxDepth, Array2D<uint16_t>& depth);
