/*
 * Narrows the detector's rough torso to the pixels worth measuring, and finds the box around them.
 * Find makes two masks, the torso's and the user's, drops lone pixels and whatever lies behind a
 * gap in the user's depths, and then derives the box from pixel counts in rows and columns.
 * CollectOutlinePoints and IncludeHead work on these masks and this box, so they need a successful
 * Find first. All of it happens at one resolution, and a further Find replaces the earlier result.
 */
#include "Research/NewFeatureExtraction/Torso/TorsoRegion.h"

#include <algorithm>
#include <numeric>

#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"

namespace {

constexpr int NearestDepthMm = 1, FarthestDepthMm = 10000;
constexpr int GapShifts = 3;         // so many shift values in a row are a gap
constexpr int MinPixelsInNoGap = 3;  // unless they hold this many pixels
constexpr int OutlineMarginPixels = 4;

// A row or column belongs to the torso with more of its pixels than this.
constexpr int CountThreshold(int resolution) {
  // At 160x120 a row of 10 pixels is left out and one of 11 counts; at QQQVGA it takes 5.
  return resolution == QQQVGA ? 4 : 10;
}

}  // namespace

bool TorsoRegion::Find(const TrackerFrame& frame, const TorsoDetection& detection) {
  const MultiResLevel& level = frame.levels[m_nResolution];
  if (detection.mask.Empty())
    m_torsoMask.Assign(level.depth.Height(), level.depth.Width(), 0);
  else
    m_torsoMask = detection.mask;
  // Stray pixels and the background have to go before the box is found, since both would add to
  // its row and column counts.
  RemoveIsolatedPixels(detection);
  KeepUserUpTo(FindFarthestDepth(frame), frame);

  const Pixel center = level.converter->ProjectTruncated(frame.user.com);
  // The bounds are checked first because the center may project outside the picture, where the
  // mask must not be read.
  if (!level.depth.Bounds().Contains(center.x, center.y) || !m_userMask(center.x, center.y)) return false;
  FindBox(center, detection.box);
  return true;
}

void TorsoRegion::RemoveIsolatedPixels(const TorsoDetection& detection) {
  const Rect2D& box = detection.box;
  for (int y = box.minY; y <= box.maxY; ++y) {
    const uint8_t* row = detection.mask.Row(y);
    for (int x = box.minX; x <= box.maxX; ++x) {
      // Neighbours are looked up in the detector's mask while the copy is changed, so a removed
      // pixel still counts as a neighbour for the next. Only the row matters: a vertical line one
      // pixel wide disappears entirely.
      const bool hasNeighbour = (x > box.minX && row[x - 1]) || (x < box.maxX && row[x + 1]);
      if (!hasNeighbour) m_torsoMask(x, y) = 0;
    }
  }
}

// The first gap in the user's depths behind his center of mass.
int TorsoRegion::FindFarthestDepth(const TrackerFrame& frame) {
  if (!m_bFixIDSharing) return FarthestDepthMm;
  const ShiftTables& tables = frame.store.Tables();
  const Array2D<uint16_t>& shifts = frame.store.GetShiftLevel(m_nResolution);
  const ConstMap& labels = frame.levels[m_nResolution].labels;
  const Rect2D& box = frame.user.boundsPix[m_nResolution];

  // A histogram of the user's pixels over the sensor's shift values. Values beyond the tables are
  // skipped, as they would fall outside it.
  m_shiftCounts.assign(tables.ShiftCount(), 0);
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      if (labels(x, y) == frame.user.id && shifts(x, y) < tables.ShiftCount()) ++m_shiftCounts[shifts(x, y)];

  const int centerShift = std::max<int>(tables.DepthToShift(Truncate(frame.user.com.Z)), 1);
  // Starting at the center of mass ignores gaps in front of it, such as one between a stretched
  // arm and the trunk. The upper limit keeps the three values of the window inside the histogram.
  for (int shift = centerShift; shift < tables.ShiftCount() - GapShifts; ++shift) {
    const auto first = m_shiftCounts.begin() + shift;
    // With counts 5, 0, 0, 0 the first window holds 5 pixels and passes. The next holds none, so
    // its first value becomes the farthest depth. Two stray pixels in a window don't close a gap.
    if (std::accumulate(first, first + GapShifts, 0) >= MinPixelsInNoGap) continue;
    TrackerDebugLog::Line("TorsoModelCreator:: Fixed depth bounds = ", NearestDepthMm, ' ', tables.ShiftToDepth(shift));
    return tables.ShiftToDepth(shift);
  }
  return FarthestDepthMm;
}

void TorsoRegion::KeepUserUpTo(int farthestDepthMm, const TrackerFrame& frame) {
  const MultiResLevel& level = frame.levels[m_nResolution];
  const Rect2D& box = frame.user.boundsPix[m_nResolution];
  m_userMask.Assign(level.depth.Height(), level.depth.Width(), 0);
  for (int y = box.minY; y <= box.maxY; ++y) {
    for (int x = box.minX; x <= box.maxX; ++x) {
      if (level.labels(x, y) != frame.user.id) continue;
      if (NearestDepthMm <= level.depth(x, y) && level.depth(x, y) <= farthestDepthMm)
        m_userMask(x, y) = 1;
      else
        m_torsoMask(x, y) = 0;
    }
  }
}

void TorsoRegion::CountTorsoPixels(const Rect2D& detectorBox) {
  m_columnCounts.assign(m_torsoMask.Columns(), 0);
  m_rowCounts.assign(m_torsoMask.Rows(), 0);
  for (int y = detectorBox.minY; y <= detectorBox.maxY; ++y) {
    for (int x = detectorBox.minX; x <= detectorBox.maxX; ++x) {
      if (m_torsoMask(x, y)) {
        ++m_columnCounts[x];
        ++m_rowCounts[y];
      }
    }
  }
}

// Across: the user's run through the center, and the full columns next to it. Up and down: from the first to the last
// full row.
void TorsoRegion::FindBox(Pixel center, const Rect2D& detectorBox) {
  CountTorsoPixels(detectorBox);
  const int width = m_torsoMask.Columns();
  const int threshold = CountThreshold(m_nResolution);
  // Walks outwards from the center, first along the user's pixels in that row and then over full
  // columns. A trunk at columns 70 to 90 with 11 pixels in each of columns 91 to 93 ends at 93;
  // with 10 pixels in each it ends at 90.
  const auto lastColumn = [&](int step) {
    const auto inPicture = [&](int x) { return 0 <= x && x < width; };
    int x = center.x;
    while (inPicture(x + step) && m_userMask(x + step, center.y))
      x += step;
    while (inPicture(x + step) && m_columnCounts[x + step] > threshold)
      x += step;
    return x;
  };
  const int left = lastColumn(-1), right = lastColumn(1);

  // Rows are joined into one box, so thin rows between two full ones are inside it. Without a full
  // row the box stays empty, and Find still returns true.
  m_box = {};
  for (int y = detectorBox.minY; y <= detectorBox.maxY; ++y)
    if (m_rowCounts[y] > threshold) m_box.Add({left, y, right, y});
}

LineFitAccumulator TorsoRegion::CollectOutlinePoints(const MultiResLevel& level) const {
  const Rect2D picture = level.depth.Bounds();
  LineFitAccumulator outline;
  // A walk that starts on the user finds no outline; one that misses him ends at the picture's edge.
  const auto walk = [&](Pixel pixel, Pixel step) {
    if (m_userMask(pixel.x, pixel.y)) return;
    while (!m_userMask(pixel.x, pixel.y) && picture.Contains(pixel.x + step.x, pixel.y + step.y))
      pixel = pixel + step;
    outline.AddPoint(level.converter->PixelToWorld(pixel.x, pixel.y, level.depth(pixel.x, pixel.y)));
  };

  // The walks start four pixels outside the box. Where an arm or the head crosses that margin they
  // start on the user and add nothing, which keeps limbs out of the outline.
  const Rect2D start = m_box.WidenedBy(OutlineMarginPixels).ClippedTo(picture);
  for (int y = m_box.minY; y <= m_box.maxY; ++y) {
    walk({start.minX, y}, {1, 0});
    walk({start.maxX, y}, {-1, 0});
  }
  // The columns are walked from above alone; below the box the body goes on into the legs.
  for (int x = m_box.minX; x <= m_box.maxX; ++x)
    walk({x, start.minY}, {0, 1});
  return outline;
}

void TorsoRegion::IncludeHead(const MultiResLevel& level, Pixel head) {
  int top = head.y;
  while (top > 0 && level.depth(head.x, top - 1) != 0)
    --top;
  // Runs down to the old top row, so the box may be moved only after this loop. The added pixels
  // stay within the box's columns, however wide the head is.
  for (int y = top; y <= m_box.minY; ++y)
    for (int x = m_box.minX; x <= m_box.maxX; ++x)
      m_torsoMask(x, y) |= m_userMask(x, y);
  m_box.minY = top;
}
