/*
 * Joins runs of pixels between depth edges, row by row, into upright bars and measures them. Find
 * goes down the rows: FindSegments picks the runs, AddSegment hangs a run on an open block or
 * starts a new one, and CloseBlocks takes out the blocks that did not go on. Blocks with enough
 * rows are then measured. The lists point into m_pool, so the pool must not grow while they are in
 * use, and what Kept returns is overwritten by the next Find.
 */
#include "SceneAnalysis/Motion/MotionBlocks.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "SceneAnalysis/Motion/EdgeKernels.h"

namespace {

constexpr float MinWidth = 30, MaxWidth = 700;  // mm
constexpr int MaxDepthAcross = 700;             // mm between a segment's ends
constexpr int MaxDepthStep = 200;               // mm between one row and the next
constexpr int MinSegments = 5;                  // of a block, in a picture 320 wide

// The next edge of a row from column x on, or the end. Most of a row has none: it goes four pixels at a time.
int NextEdge(const int16_t* row, int x, int end) {
  // Testing four 16-bit pixels as one number relies on NoEdge being 0. The loop below finds the
  // exact column and covers the last few that make no group of four.
  for (uint64_t four; x + 4 <= end; x += 4) {
    std::memcpy(&four, row + x, sizeof four);
    if (four != 0) break;
  }
  while (x < end && row[x] == NoEdge)
    ++x;
  return x;
}

bool Continues(const MotionSegment& last, const MotionSegment& next) {
  // Runs that lie apart give a negative overlap and fail. Columns 20 to 49 followed by 22 to 51
  // share 27 of 29, and 135 >= 116 passes; a shift of 6 leaves 23, and 115 fails.
  const int common = std::min(last.xEnd, next.xEnd) - std::max(last.xStart, next.xStart);
  const int wider = std::max(last.xEnd - last.xStart, next.xEnd - next.xStart);
  return last.row != next.row && 5 * common >= 4 * wider && std::abs(next.depthEnd - last.depthEnd) <= MaxDepthStep &&
         std::abs(next.depthStart - last.depthStart) <= MaxDepthStep;
}

}  // namespace

void MotionBlocks::Find(MapView<const int16_t> edges, ConstMap depth, const RoomProjection& room) {
  if (m_pool.empty()) m_pool.resize(MaxBlocks);
  m_nUsed = 0;
  m_open.clear();
  m_closed.clear();
  m_kept.clear();

  const float factor = room.Converter().PixelSizeFactor();
  // Dividing the limits once lets segments be compared without converting them. With a factor of
  // 0.007, 30 mm become 4285: at a depth of 2000 mm two columns (4000) are too narrow, three
  // (6000) are not.
  const SegmentWidths widths = {static_cast<int>(MinWidth / factor), static_cast<int>(MaxWidth / factor)};
  for (int y = 0; y < edges.Height(); ++y) {
    FindSegments(y, edges, depth, widths);
    CloseBlocks(y);
  }
  const std::size_t minSegments = MinSegments * edges.Width() / 320;
  // Blocks that reach the last row are still open here and count as well.
  for (const std::vector<MotionBlock*>* list : {&m_open, &m_closed})
    for (MotionBlock* block : *list) {
      if (block->segments.size() < minSegments) continue;
      Measure(*block, room);
      m_kept.push_back(block);
    }
}

void MotionBlocks::FindSegments(int y, MapView<const int16_t> edges, ConstMap depth, const SegmentWidths& widths) {
  constexpr int None = -1;
  int start = None;
  // The last column is not searched, so x + 1 stays inside the row.
  const int end = edges.Width() - 1;
  for (int x = NextEdge(edges.Row(y), 0, end); x < end; x = NextEdge(edges.Row(y), x + 1, end)) {
    if (edges(x, y) == RisingEdge) {
      start = x + 1;
      continue;
    }
    if (start == None) continue;
    // What is no bar may still end at a later edge.
    const MotionSegment segment = {y, start, x, depth(start, y), depth(x, y)};
    if (std::abs(segment.depthEnd - segment.depthStart) > MaxDepthAcross) continue;
    const int width = (segment.depthEnd + segment.depthStart) * (x - start) / 2;
    if (width < widths.min || width > widths.max) continue;
    AddSegment(segment);
    start = None;
  }
}

void MotionBlocks::AddSegment(const MotionSegment& segment) {
  // The first match wins. CloseBlocks has left only blocks that reach the row before; one that was
  // already extended in this row is refused by Continues.
  const auto found = std::find_if(m_open.begin(), m_open.end(),
                                  [&](const MotionBlock* block) { return Continues(block->segments.back(), segment); });
  if (found != m_open.end()) {
    (*found)->segments.push_back(segment);
  } else if (m_nUsed < m_pool.size()) {
    // Once the pool is used up, a segment that continues no block is dropped.
    MotionBlock& block = m_pool[m_nUsed++];
    block.segments.assign(1, segment);
    m_open.push_back(&block);
  }
}

// A block that has no segment in the row is complete.
void MotionBlocks::CloseBlocks(int row) {
  for (std::size_t i = 0; i < m_open.size();) {
    if (m_open[i]->segments.back().row == row) {
      ++i;
      continue;
    }
    m_closed.push_back(m_open[i]);
    // The last block fills the gap and has to be looked at next, so i stays.
    m_open[i] = m_open.back();
    m_open.pop_back();
  }
}

void MotionBlocks::Measure(MotionBlock& block, const RoomProjection& room) {
  for (std::vector<int>* ends : {&m_depthStarts, &m_depthEnds, &m_xStarts, &m_xEnds})
    ends->clear();
  int64_t doubleArea = 0;  // in millimetres times depth
  block.minColumn = block.segments.front().xStart;
  block.maxColumn = block.segments.front().xEnd;
  for (const MotionSegment& segment : block.segments) {
    block.minColumn = std::min(block.minColumn, segment.xStart);
    block.maxColumn = std::max(block.maxColumn, segment.xEnd);
    m_depthStarts.push_back(segment.depthStart);
    m_depthEnds.push_back(segment.depthEnd);
    m_xStarts.push_back(room.WorldX(segment.xStart, segment.depthStart));
    m_xEnds.push_back(room.WorldX(segment.xEnd, segment.depthEnd));
    // Twice the mean depth times the width in mm; the factor later turns depth into the height of
    // a row. A width of 400 mm at 2000 mm adds 1600000, which with a factor of 0.007 comes to 5600
    // mm2, or 400 x 14.
    doubleArea += int64_t{segment.depthStart + segment.depthEnd} * (m_xEnds.back() - m_xStarts.back());
  }
  block.area = static_cast<int>(static_cast<float>(doubleArea / 2) * room.Converter().PixelSizeFactor());

  const int count = static_cast<int>(block.segments.size());
  const auto median = [&](std::vector<int>& values) {  // and sorts them
    std::sort(values.begin(), values.end());
    // For an even count this is the lower of the two middle values: index 1 of 4, but index 2 of
    // 5.
    return values[(count + 1) / 2 - 1];
  };
  block.medianDepthStart = median(m_depthStarts);
  block.medianDepthEnd = median(m_depthEnds);
  block.medianDepth = (block.medianDepthStart + block.medianDepthEnd) / 2;
  block.medianX = (median(m_xStarts) + median(m_xEnds)) / 2;

  // The tenth and the ninetieth percentile of starts and ends together.
  const auto percentiles = [&](const std::vector<int>& a, const std::vector<int>& b, int& p10, int& p90) {
    m_merged.resize(a.size() + b.size());
    std::merge(a.begin(), a.end(), b.begin(), b.end(), m_merged.begin());
    // Rounded ranks among 2 * count values: 10 segments give the 2nd and the 18th of 20. With one
    // or two segments the lower rank would be 0, hence the max.
    p10 = m_merged[std::max(1, (2 * count + 5) / 10) - 1];
    p90 = m_merged[(18 * count + 5) / 10 - 1];
  };
  // std::merge needs sorted input, so the medians of all four lists must be taken before this.
  percentiles(m_depthStarts, m_depthEnds, block.depth10, block.depth90);
  percentiles(m_xStarts, m_xEnds, block.x10, block.x90);
  block.footprint = int64_t{block.depth90 - block.depth10} * (block.x90 - block.x10);
}
