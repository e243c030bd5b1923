/*
 * Gives every connected area of a map region its own label. Each row is cut into runs of linked
 * pixels, the runs get provisional labels, runs that touch across rows are united, and the final
 * labels are written over the region. The single pass unites a row as soon as it is numbered, the
 * two-pass way numbers all rows first. The work maps are members that FindRuns sizes and fills, so
 * it must come before the other steps.
 */
#include "ConnectedComponentDetector.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "SensorError.h"

namespace {

// Rows are padded so that the marks can be read this many at a time.
constexpr int RowPadding = 64;
// The largest label that the 16-bit output can hold.
constexpr int MaxLabel = 65535;

// The marks of eight pixels that carry this flag, as 0 or 1 in a byte each, the leftmost pixel in the lowest byte.
uint64_t LoadEight(const uint8_t* marks, PixelMark flag) {
  static_assert(std::endian::native == std::endian::little);
  uint64_t eight;
  std::memcpy(&eight, marks, sizeof eight);
  // The shift brings the flag to the lowest bit of its byte. The constant then drops the other
  // flags and whatever moved in from the next byte.
  return eight >> std::countr_zero<uint8_t>(flag) & 0x0101010101010101;
}

std::ptrdiff_t FirstPixel(const LinkedMap& map, const Rect2D& region) {
  return static_cast<std::ptrdiff_t>(region.minY) * map.stride + region.minX;
}

// The stride stays that of the whole map, so a step down still lands in the same column. The
// region must lie inside the map.
LinkedMap PartOf(const LinkedMap& map, const Rect2D& region) {
  LinkedMap part = map;
  part.values += FirstPixel(map, region);
  if (part.second) part.second += FirstPixel(map, region);
  part.columns = region.Width();
  part.rows = region.Height();
  return part;
}

uint16_t* AllocateOutput(xn::SceneMetaData& labels, int width, int height) {
  const XnStatus status = labels.ReAdjust(width, height);
  if (status != XN_STATUS_OK) throw SensorError(xnGetStatusString(status));
  return labels.WritableData();
}

}  // namespace

bool ConnectedComponentDetector::Run(const uint16_t* values, int width, int height, const Rect2D& region,
                                     xn::SceneMetaData& labels, int threshold) {
  const Rect2D inside = region.ClippedTo(Rect2D::Whole(width, height));
  m_nLabelCount = 0;
  // An empty region leaves the output as it was, without allocating it.
  if (inside.IsEmpty()) return false;
  Label({values, nullptr, width, width, height, threshold, 0}, inside, AllocateOutput(labels, width, height));
  return true;
}

void ConnectedComponentDetector::RunDepthShift(const uint16_t* depth, const uint16_t* shift, uint16_t* labels,
                                               int width, int height, int depthThreshold, int shiftThreshold) {
  Label({depth, shift, width, width, height, depthThreshold, shiftThreshold}, Rect2D::Whole(width, height), labels);
}

int ConnectedComponentDetector::RunTwoPass(const uint16_t* values, const uint16_t* second, uint16_t* labels, int width,
                                           int height, int threshold, int secondThreshold, const Rect2D& region) {
  return RunTwoPass({values, second, width, width, height, threshold, secondThreshold},
                    region.ClippedTo(Rect2D::Whole(width, height)), labels);
}

void ConnectedComponentDetector::Label(const LinkedMap& map, const Rect2D& region, uint16_t* labels) {
  // A negative result means that the two-pass way refused the number of rows before it wrote any
  // label, so the single pass can still do the work.
  if (!m_bUseTwoPass || RunTwoPass(map, region, labels) < 0) RunSinglePass(map, region, labels);
}

// Joins every row to the one above as soon as its runs have labels.
void ConnectedComponentDetector::RunSinglePass(const LinkedMap& map, const Rect2D& region, uint16_t* labels) {
  const LinkedMap part = PartOf(map, region);
  FindRuns(part);
  for (int y = 0; y < part.rows; ++y) {
    NumberRuns(y);
    MergeRuns(y);
  }
  Relabel(part, labels + FirstPixel(map, region));
}

// Gives the runs of all rows their labels first.
int ConnectedComponentDetector::RunTwoPass(const LinkedMap& map, const Rect2D& region, uint16_t* labels) {
  m_nLabelCount = 0;
  if (map.rows < 1 || map.rows > MaxTwoPassRows) return -1;
  // Relabel visits only the region, so the pixels around it get their 0 here.
  if (region != Rect2D::Whole(map.columns, map.rows)) std::fill_n(labels, map.columns * map.rows, uint16_t{0});
  if (region.IsEmpty()) return 0;
  const LinkedMap part = PartOf(map, region);
  FindRuns(part);
  for (int y = 0; y < part.rows; ++y)
    NumberRuns(y);
  // The first row has nothing above it to be joined to.
  for (int y = 1; y < part.rows; ++y)
    MergeRuns(y);
  Relabel(part, labels + FirstPixel(map, region));
  return m_nLabelCount - 1;
}

void ConnectedComponentDetector::FindRuns(const LinkedMap& map) {
  // Rounds up to whole blocks of 64: 160 columns take 192.
  const int stride = (map.columns + RowPadding - 1) / RowPadding * RowPadding;
  // The extra row lies above the first one. Map row y is row y + 1 here and in the provisional
  // labels, so the row above can be addressed even for y = 0.
  m_links.Resize(map.rows + 1, stride);
  m_marks.Resize(map.rows, stride);
  m_provisional.Resize(map.rows + 1, stride);
  // No more runs can start than there are pixels.
  m_equivalences.Reset(map.columns * map.rows);
  VectorPath::LinkPixels(map, m_links.Row(1), stride);
  VectorPath::MarkRuns(m_links.Row(1), m_marks.Data(), stride, map.rows);
}

// Continues from the last label of the row before, so rows must be numbered from the top down.
// Pixels between two runs get the label of the run to their left, which Relabel later wipes out.
void ConnectedComponentDetector::NumberRuns(int y) {
  const uint8_t* marks = m_marks.Row(y);
  int32_t* row = m_provisional.Row(y + 1);
  int label = m_equivalences.LastLabel();
  for (int x = 0; x < m_marks.Columns(); x += 8) {
    // The multiplication puts into each byte the sum of it and the lower ones: the runs started up to that pixel.
    const uint64_t started = LoadEight(marks + x, StartsRun) * 0x0101010101010101;
    // Runs that start at pixels 0 and 3 give 1, 1, 1, 2, 2, 2, 2, 2. The last byte is the number
    // of runs in the eight, at most 8, so no byte overflows into the next.
    uint8_t startedUpTo[8];
    std::memcpy(startedUpTo, &started, sizeof started);
    for (int i = 0; i < 8; ++i)
      row[x + i] = label + startedUpTo[i];
    label += startedUpTo[7];
  }
  m_equivalences.AddLabelsUpTo(label);
}

// Both this row and the one above must be numbered already.
void ConnectedComponentDetector::MergeRuns(int y) {
  const uint8_t* marks = m_marks.Row(y);
  const int32_t* above = m_provisional.Row(y);
  const int32_t* row = m_provisional.Row(y + 1);
  for (int x = 0; x < m_marks.Columns(); x += 64) {
    uint64_t touching = 0;  // pixel 8 * b + i of the 64 is bit 8 * i + b
    for (int b = 0; b < 8; ++b)
      touching |= LoadEight(marks + x + 8 * b, TouchesAbove) << b;
    // Each turn clears the lowest set bit, so the cost depends on the touching pixels and not on
    // the width.
    for (; touching != 0; touching &= touching - 1) {
      const int bit = std::countr_zero(touching);
      // Bit 19 gives b = 3 and i = 2, which is pixel 3 * 8 + 2 = 26 of the block.
      const int touch = x + bit % 8 * 8 + bit / 8;
      m_equivalences.Unite(row[touch], above[touch]);
    }
  }
}

// Needs all unions done, since Resolve turns them into the final labels. Multiplying by the mark
// keeps the label inside a run and gives 0 elsewhere, which relies on InRun being the lowest bit.
void ConnectedComponentDetector::Relabel(const LinkedMap& map, uint16_t* labels) {
  m_nLabelCount = m_equivalences.Resolve(MaxLabel);
  for (int y = 0; y < map.rows; ++y, labels += map.stride) {
    const uint8_t* marks = m_marks.Row(y);
    const int32_t* row = m_provisional.Row(y + 1);
    for (int x = 0; x < map.columns; ++x)
      labels[x] = static_cast<uint16_t>(m_equivalences[row[x]] * (marks[x] & InRun));
  }
}
