/*
 * Finds the pixels of a user's box that lie on his silhouette or on the near side of a step inside
 * him. The box is copied into maps without gaps, the strength of the steps is measured along rows
 * and along columns, and a quick pass marks candidates. These are then tested one by one and
 * listed in reading order. The list belongs to the object and is overwritten by the next Find.
 */
#include "Research/NewFeatureExtraction/Silhouette/EdgeMaps.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "Research/NewFeatureExtraction/Silhouette/EdgeKernels.h"

namespace {

constexpr int MarksPerWord = 64;

// Bytes that are 0 or 1 as the bits of a word, the first one lowest.
uint64_t PackMarks(const uint8_t* marks) {
  static_assert(std::endian::native == std::endian::little);
  // Moves the lowest bit of byte k to bit 56 + k. Mark 3, at bit 24, is multiplied by 2 to the
  // 35th and lands at bit 59. As the bytes are 0 or 1, no two products meet in one bit and nothing
  // carries.
  constexpr uint64_t GatherInTopByte = 0x0102040810204080;
  uint64_t bits = 0;
  for (int first = 0; first < MarksPerWord; first += 8) {
    uint64_t eight;
    std::memcpy(&eight, marks + first, sizeof eight);
    bits |= (eight * GatherInTopByte >> 56) << first;
  }
  return bits;
}

// Whether the strengths rose to this one, perhaps some equal ones ago, and fall behind it.
bool IsPeakAlong(const uint16_t* strength, int step, int pixelsBefore) {
  if (strength[step] >= strength[0]) return false;
  // Goes back over equal strengths to the first different one, and not beyond the start of the row
  // or column. In 20 40 40 30 the second 40 is a peak; in 50 40 40 30 it is not.
  for (int back = 1; back <= pixelsBefore; ++back)
    if (strength[-back * step] != strength[0]) return strength[-back * step] < strength[0];
  return false;
}

}  // namespace

std::span<const EdgePixel> EdgeMaps::Find(const ContourInput& input, const ContourParameters& parameters) {
  m_box = input.box;
  m_nUserId = static_cast<uint16_t>(input.userId);
  m_thresholds = parameters.Thresholds(input.comDepth);

  CopyBox(parameters.UsesShift(input.comDepth) ? input.shift : input.depth, input.labels);
  // Both axes use m_stepsOfPrevious, so one must be finished before the other begins.
  ComputeHorizontalStrength(input.validBox);
  ComputeVerticalStrength(input.validBox);
  MarkCandidates();
  CollectEdgePixels(parameters.maxPoints);
  return m_pixels;
}

void EdgeMaps::CopyBox(ConstMap values, ConstMap labels) {
  for (Array2D<uint16_t>* map : {&m_values, &m_labels, &m_horizontalEdges, &m_verticalEdges, &m_stepsOfPrevious}) {
    map->Resize(labels.Height(), labels.Width());  // a box that grows then needs no new memory
    map->Resize(m_box.Height(), m_box.Width());
  }
  // PackMarks reads whole words, and the last one may reach beyond the last pixel.
  m_candidates.resize(labels.Count() + MarksPerWord);
  for (int y = 0; y < m_box.Height(); ++y) {
    std::copy_n(&values(m_box.minX, m_box.minY + y), m_box.Width(), m_values.Row(y));
    std::copy_n(&labels(m_box.minX, m_box.minY + y), m_box.Width(), m_labels.Row(y));
  }
}

void EdgeMaps::ComputeHorizontalStrength(const Rect2D& validBox) {
  const int width = m_box.Width(), count = m_values.Count();
  MeasureInnerSteps(1, m_horizontalEdges);
  // The kernel took the map as one long row and compared the end of each row with the start of the
  // next. The borders must be set before RaiseTo, or such a false step would be passed on.
  for (int rowStart = 0; rowStart < count; rowStart += width) {
    // A border of the box counts as the user's silhouette, except where it is the border of the
    // valid picture, which merely cuts him off.
    SetBorder(rowStart, m_box.minX != validBox.minX, m_horizontalEdges);
    SetBorder(rowStart + width - 1, m_box.maxX != validBox.maxX, m_horizontalEdges);
  }
  KERNEL_CALL(m_bUseSSE, RaiseTo(m_horizontalEdges.Data(), &m_stepsOfPrevious[1], count - 1));
}

void EdgeMaps::ComputeVerticalStrength(const Rect2D& validBox) {
  const int width = m_box.Width(), lastRowStart = m_values.Count() - width;
  MeasureInnerSteps(width, m_verticalEdges);
  for (int x = 0; x < width; ++x) {
    SetBorder(x, m_box.minY != validBox.minY, m_verticalEdges);
    SetBorder(lastRowStart + x, m_box.maxY != validBox.maxY, m_verticalEdges);
  }
  KERNEL_CALL(m_bUseSSE, RaiseTo(m_verticalEdges.Data(), &m_stepsOfPrevious[width], lastRowStart));
}

// What this gives at the two borders of the axis is of no use.
void EdgeMaps::MeasureInnerSteps(int step, Array2D<uint16_t>& strength) {
  const EdgeTest test{m_nUserId, static_cast<uint16_t>(m_thresholds.edge), static_cast<uint16_t>(m_thresholds.jump)};
  // Starts one step in and ends one step early, because the kernel reads that far to both sides.
  // With a single row the count would be negative; ContourTracer::Run returns before that.
  KERNEL_CALL(m_bUseSSE, MeasureSteps(&m_values[step], &m_labels[step], step, m_values.Count() - 2 * step, test,
                                      &strength[step], &m_stepsOfPrevious[step]));
}

void EdgeMaps::SetBorder(int place, bool isSilhouette, Array2D<uint16_t>& strength) {
  strength[place] = isSilhouette && m_labels[place] == m_nUserId ? SilhouetteStrength : 0;
  m_stepsOfPrevious[place] = 0;
}

// On the border of the box every step across that border is an edge.
void EdgeMaps::MarkCandidates() {
  const int width = m_box.Width(), count = m_values.Count(), lastRowStart = count - width;
  uint8_t* marks = m_candidates.data();
  KERNEL_CALL(m_bUseSSE, MarkPossiblePeaks(&m_horizontalEdges[width], &m_verticalEdges[width], width,
                                           lastRowStart - width, marks + width));
  // The kernel compared these places with pixels of another row, so their marks are replaced.
  for (int rowStart = width; rowStart < lastRowStart; rowStart += width)
    for (const int place : {rowStart, rowStart + width - 1})
      marks[place] = m_horizontalEdges[place] != 0;
  for (const int rowStart : {0, lastRowStart})
    for (int place = rowStart; place < rowStart + width; ++place)
      marks[place] = m_verticalEdges[place] != 0;
  std::fill_n(marks + count, MarksPerWord, 0);
}

void EdgeMaps::CollectEdgePixels(std::size_t maxCount) {
  m_pixels.clear();
  m_pixels.reserve(maxCount);
  const int width = m_box.Width(), count = m_values.Count();
  int y = 0;
  for (int start = 0; start < count; start += MarksPerWord) {
    for (uint64_t marks = PackMarks(&m_candidates[start]); marks != 0; marks &= marks - 1) {
      // When the list is full, the edges farther down are dropped.
      if (m_pixels.size() == maxCount) return;
      const int place = start + std::countr_zero(marks);
      // The places rise, so the row is found by counting on instead of dividing: with a width of
      // 80, place 165 is row 2, column 5.
      while (place >= (y + 1) * width)
        ++y;
      AddWhenEdge(place - y * width, y);
    }
  }
}

void EdgeMaps::AddWhenEdge(int x, int y) {
  const int width = m_box.Width(), place = y * width + x;
  const int8_t sideBorder = x == 0 ? -1 : x == width - 1 ? 1 : 0;
  const int8_t rowBorder = y == 0 ? -1 : y == m_box.Height() - 1 ? 1 : 0;
  const bool isOnBorder = sideBorder != 0 || rowBorder != 0;
  // Must come after the border test, since IsPeak looks at neighbours on both sides.
  if (!isOnBorder && !IsPeak(x, y)) return;
  m_pixels.push_back({
      .column = static_cast<int16_t>(m_box.minX + x),
      .row = static_cast<int16_t>(m_box.minY + y),
      .value = m_values[place],
      .horizontalSide = sideBorder != 0 ? sideBorder : FarSide(place, 1),
      .verticalSide = rowBorder != 0 ? rowBorder : FarSide(place, width),
      .strong = isOnBorder || std::max(m_horizontalEdges[place], m_verticalEdges[place]) >= m_thresholds.edge,
  });
}

bool EdgeMaps::IsPeak(int x, int y) const {
  // References, as IsPeakAlong walks through the map from the address of this strength.
  const uint16_t& horizontal = m_horizontalEdges(x, y);
  const uint16_t& vertical = m_verticalEdges(x, y);
  return (horizontal >= vertical && IsPeakAlong(&horizontal, 1, x)) ||
         (vertical >= horizontal && IsPeakAlong(&vertical, m_box.Width(), y));
}

int8_t EdgeMaps::FarSide(int place, int step) const {
  // What is not the user is farther than all of him.
  constexpr int Beyond = 1 << 17;
  // Beyond is 131072, more than any 16-bit value, so a neighbour that is not the user is farther
  // even with depth 0. The factor 2 lets the one after win when neither is the user.
  const int before = m_values[place - step] + (m_labels[place - step] != m_nUserId) * Beyond;
  const int after = m_values[place + step] + (m_labels[place + step] != m_nUserId) * 2 * Beyond;
  const bool isStep = std::max(before, after) >= m_values[place] + m_thresholds.jump;
  // Gives -1 when the far side is before the pixel, 1 when it is after and 0 without a step. With
  // 1530 before, 1500 here and after, and a jump of 20, it is -1.
  return static_cast<int8_t>(isStep * (1 - 2 * (before > after)));
}
