/*
 * Labels connected regions in two passes over runs, the horizontal stretches of linked pixels. The
 * kernels first mark where runs start and where they touch the row above; then each row's runs get
 * provisional labels, and touching runs are united in the equivalence table. Once all rows are
 * merged, the table is resolved to consecutive numbers, which are written to the output. The marks
 * and provisional labels live in padded buffers with their own stride, while input and output keep
 * the caller's.
 */
#include "SensorUtilities/Maps/ConnectedComponentDetector.h"

#include <bit>
#include <cstring>

#include "SensorUtilities/Reports/SensorError.h"

namespace {

// Rows are padded so that the marks can be read this many at a time.
constexpr int RowPadding = 64;
constexpr int MaxLabel = 65535;
constexpr uint64_t OneInEachByte = 0x0101010101010101;

// The marks of eight pixels that carry this flag, as 0 or 1 in a byte each, the leftmost pixel in the lowest byte.
uint64_t LoadEight(const uint8_t* marks, PixelMark flag) {
  // The leftmost pixel lands in the lowest byte only on a little-endian machine.
  static_assert(std::endian::native == std::endian::little);
  uint64_t eight;
  std::memcpy(&eight, marks, sizeof eight);
  return eight >> std::countr_zero<uint8_t>(flag) & OneInEachByte;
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
  // Reset before the early return, so that a run without any pixels reports a count of 0.
  m_nLabelCount = 0;
  if (inside.IsEmpty()) return false;
  // Input and output start at the same offset and keep the full width as stride: in a map 640
  // wide, a region from (10, 2) starts at 1290.
  const int first = inside.minY * width + inside.minX;
  Label({values + first, nullptr, width, inside.Width(), inside.Height(), threshold, 0},
        AllocateOutput(labels, width, height) + first);
  return true;
}

void ConnectedComponentDetector::RunDepthShift(const uint16_t* depth, const uint16_t* shift, uint16_t* labels,
                                               int width, int height, int depthThreshold, int shiftThreshold) {
  Label({depth, shift, width, width, height, depthThreshold, shiftThreshold}, labels);
}

// A row must be numbered before it is merged, because uniting needs the entries of both labels in
// the table.
void ConnectedComponentDetector::Label(const LinkedMap& map, uint16_t* labels) {
  FindRuns(map);
  for (int y = 0; y < map.rows; ++y) {
    NumberRuns(y);
    MergeRuns(y);
  }
  Relabel(map, labels);
}

void ConnectedComponentDetector::FindRuns(const LinkedMap& map) {
  // Rounds up to whole blocks of 64: 150 columns take 192 bytes.
  const int stride = (map.columns + RowPadding - 1) / RowPadding * RowPadding;
  m_links.Resize(map.rows + 1, stride);
  m_marks.Resize(map.rows, stride);
  m_provisional.Resize(map.rows + 1, stride);
  m_equivalences.Reset(map.columns * map.rows);
  KERNEL_CALL(m_bUseSSE, LinkPixels(map, m_links.Row(1), stride));
  KERNEL_CALL(m_bUseSSE, MarkRuns(m_links.Row(1), m_marks.Data(), stride, map.rows));
}

void ConnectedComponentDetector::NumberRuns(int y) {
  const uint8_t* marks = m_marks.Row(y);
  int32_t* row = m_provisional.Row(y + 1);
  int label = m_equivalences.LastLabel();
  for (int x = 0; x < m_marks.Columns(); x += 8) {
    // The multiplication puts into each byte the sum of it and the lower ones: the runs started up to that pixel.
    const uint64_t started = LoadEight(marks + x, StartsRun) * OneInEachByte;
    // Starts at pixels 0 and 3 give 1 1 1 2 2 2 2 2; after label 5 the row reads 6 6 6 7 7 7 7 7.
    // No sum exceeds 8, so no byte carries into the next.
    uint8_t startedUpTo[8];
    std::memcpy(startedUpTo, &started, sizeof started);
    for (int i = 0; i < 8; ++i)
      row[x + i] = label + startedUpTo[i];
    label += startedUpTo[7];
  }
  m_equivalences.AddLabelsUpTo(label);
}

void ConnectedComponentDetector::MergeRuns(int y) {
  const uint8_t* marks = m_marks.Row(y);
  const int32_t* above = m_provisional.Row(y);
  const int32_t* row = m_provisional.Row(y + 1);
  for (int x = 0; x < m_marks.Columns(); x += RowPadding) {
    uint64_t touching = 0;  // pixel 8 * b + i of the 64 is bit 8 * i + b
    for (int b = 0; b < 8; ++b)
      touching |= LoadEight(marks + x + 8 * b, TouchesAbove) << b;
    // Each round clears the lowest set bit. Bit 19, for example, is pixel 19 % 8 * 8 + 19 / 8 =
    // 26.
    for (; touching != 0; touching &= touching - 1) {
      const int bit = std::countr_zero(touching);
      const int touch = x + bit % 8 * 8 + bit / 8;
      // Row 0 of the provisional labels is not filled by NumberRuns, so the region's first row
      // must carry no TouchesAbove marks.
      m_equivalences.Unite(row[touch], above[touch]);
    }
  }
}

void ConnectedComponentDetector::Relabel(const LinkedMap& map, uint16_t* labels) {
  m_nLabelCount = m_equivalences.Resolve(MaxLabel);
  for (int y = 0; y < map.rows; ++y, labels += map.stride) {
    const uint8_t* marks = m_marks.Row(y);
    const int32_t* row = m_provisional.Row(y + 1);
    // Pixels between runs hold a leftover label, which the factor 0 removes; InRun must be the
    // lowest bit for the others to keep theirs.
    for (int x = 0; x < map.columns; ++x)
      labels[x] = static_cast<uint16_t>(m_equivalences[row[x]] * (marks[x] & InRun));
  }
}
