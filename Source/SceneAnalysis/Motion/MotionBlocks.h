#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "SceneAnalysis/RoomProjection.h"
#include "SensorUtilities/Maps/MapView.h"

// A run of pixels of one row, with a depth edge on either side.
struct MotionSegment {
  int row, xStart, xEnd;
  int depthStart, depthEnd;  // mm
};

// An upright bar: segments in consecutive rows at about the same place. Percentiles and medians are of the ends of its
// segments; x and depth in mm.
struct MotionBlock {
  std::vector<MotionSegment> segments;  // from the top
  int x10, x90;
  int medianDepthStart, medianDepthEnd;
  int minColumn, maxColumn;
  int depth10, depth90;
  int area;           // mm2
  int64_t footprint;  // mm2, seen from above
  int medianDepth, medianX;
};

// Finds the upright bars of a frame.
class MotionBlocks {
public:
  void Find(MapView<const int16_t> edges, ConstMap depth, const RoomProjection& room);

  std::span<const MotionBlock* const> Kept() const { return m_kept; }

private:
  // How wide a segment is, in columns times millimetres of depth.
  struct SegmentWidths {
    int min, max;
  };
  void FindSegments(int y, MapView<const int16_t> edges, ConstMap depth, const SegmentWidths& widths);
  void AddSegment(const MotionSegment& segment);
  void CloseBlocks(int row);
  void Measure(MotionBlock& block, const RoomProjection& room);

  static constexpr std::size_t MaxBlocks = 2000;

  std::vector<MotionBlock> m_pool;  // its blocks keep their storage
  std::size_t m_nUsed = 0;
  std::vector<MotionBlock*> m_open, m_closed;                                 // may go on in the next row; complete
  std::vector<const MotionBlock*> m_kept;                                     // with enough segments
  std::vector<int> m_depthStarts, m_depthEnds, m_xStarts, m_xEnds, m_merged;  // of the block that is being measured
};
