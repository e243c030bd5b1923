#pragma once

#include <XnCppWrapper.h>

#include <array>
#include <cstdint>
#include <memory>

#include "Array2D.h"
#include "Rect2D.h"
#include "Resolution.h"
#include "ShiftTables.h"
#include "WorldPointConverter.h"

// Hands are analysed at 80x60 to 640x480: these are the resolution indices.
inline constexpr int LowestHandResolution = 1;
inline constexpr int HighestHandResolution = 4;

// One depth frame at one resolution, with its conversions. A view for the length of a call: the maps belong to
// whoever filled them. All depths are below or at the device's maximum, so that they may index its tables.
struct ZoDepthMapContainer {
  const Array2D<uint16_t>* depth = nullptr;  // millimetres, 0 where there is none
  const Array2D<uint16_t>* shift = nullptr;  // the device's shift of every depth; absent where nobody needs it
  const ShiftTables* tables = nullptr;
  const WorldPointConverter* converter = nullptr;
  XnNodeHandle node = nullptr;  // the depth node whose frame this is
  uint32_t frameId = 0;
  uint64_t timestamp = 0;  // microseconds

  int Width() const { return depth->Columns(); }
  int Height() const { return depth->Rows(); }
  int MaxDepth() const { return tables->MaxDepth(); }
  int Resolution() const { return ResolutionOfSize(Width(), Height()); }
  Rect2D Bounds() const { return Rect2D::Whole(Width(), Height()); }

  // 0 outside the map.
  uint16_t DepthAt(int x, int y) const { return Bounds().Contains(x, y) ? (*depth)(x, y) : uint16_t{0}; }
};

// The current frame of a depth node at every hand resolution up to the node's own. One resolution is the working one.
class ZorMultiResDepthMapContainer {
public:
  // Throws SensorError for a node that lacks a conversion property or delivers none of the hand resolutions.
  explicit ZorMultiResDepthMapContainer(const xn::DepthGenerator& depth);

  int NativeResolution() const { return m_nNative; }
  int WorkingResolution() const { return m_nWorking; }
  void SetResolution(int resolution);

  // Takes in the node's frame and makes the working resolution's maps. Without shifts, Current() has no shift map.
  void Update(const xn::DepthMetaData& frame, uint32_t frameId, uint64_t timestamp, bool withShifts = true);

  const ZoDepthMapContainer& Current() const { return m_current; }

  // The frame at any other resolution up to the native one, depth only, made on the first request.
  ZoDepthMapContainer Level(int resolution);

private:
  struct DepthLevel {
    Array2D<uint16_t> depth;
    std::unique_ptr<WorldPointConverter> converter;
    bool isCurrent = false;
  };
  void FillLevel(int resolution);

  XnNodeHandle m_hNode;
  ShiftTables m_tables;
  int m_nNative;
  int m_nWorking;
  std::array<DepthLevel, HighestHandResolution + 1> m_levels;
  Array2D<uint16_t> m_shift;
  xn::DepthMetaData m_frame;  // shares the node's pixels until the next update
  ZoDepthMapContainer m_current;
};
