#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <vector>

#include "Frames/Resolution.h"
#include "Frames/ShiftTables.h"
#include "Frames/WorldPointConverter.h"
#include "Maps/Array2D.h"
#include "Maps/MapView.h"
#include "Maps/Rect2D.h"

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

// The resolution of a depth node's maps. Throws SensorError when it is none of the hand resolutions.
int HandResolutionOf(const xn::DepthGenerator& depth);

// Fills a map of this resolution from a frame of the same or a finer one. A frame without data has no depth anywhere.
// Throws SensorError for any other frame.
void FillDepthMap(const xn::DepthMetaData& frame, int resolution, int maxDepth, Array2D<uint16_t>& depth);

// The current frame of a depth node at the resolution that suits the hands, and the frame before.
class ZorMultiResDepthMapContainer {
public:
  // Throws SensorError when the node lacks a conversion property or its maps have none of the hand resolutions.
  explicit ZorMultiResDepthMapContainer(const xn::DepthGenerator& depth);

  // The working resolution; the node's own at first.
  int Resolution() const { return m_nResolution; }
  void SetResolution(int resolution);

  // Takes in a frame, which must have the working resolution or a finer one. Only with shifts does Current() have a
  // shift map.
  void Update(const xn::DepthMetaData& frame, bool withShifts);

  const ZoDepthMapContainer& Current() const { return m_current; }

  // The current frame at a resolution up to the working one, depth only.
  ZoDepthMapContainer Level(int resolution);

  // Makes the current frame the previous one. There is no current frame until the next update.
  void KeepAsPrevious();
  void ForgetPrevious() { m_previous = ZoDepthMapContainer(); }
  const ZoDepthMapContainer& Previous() const { return m_previous; }  // with empty maps when there is none

private:
  struct Maps {
    Array2D<uint16_t> depth;
    Array2D<uint16_t> shift;
  };

  XnNodeHandle m_hNode;
  ShiftTables m_tables;
  std::vector<WorldPointConverter> m_converters;  // by resolution, from the lowest one
  int m_nResolution;
  Maps m_currentMaps;
  Maps m_previousMaps;
  Array2D<uint16_t> m_levelMap;
  ZoDepthMapContainer m_current;
  ZoDepthMapContainer m_previous;
};
