/*
 * Splits the foreground into connected regions and counts, for each, what tells whether it belongs
 * to the room. Find leaves the labels and the region, PerformDerivative marks the pixels inside
 * that region, and AccumulateComponentStats joins labels and marks into one record a component, so
 * the steps depend on each other in this order. MeasureDepth needs the finished box and is left to
 * the caller.
 */
#include "SensorUtilities/Background/FarfieldComponents.h"

#include <algorithm>
#include <limits>

#include "SensorUtilities/Background/ZoFarfieldKernels.h"

namespace {

constexpr int MaxDepthStep = 60;  // mm between neighbours of one component

// Do all neighbours that are not foreground continue the pixel's depth, and is there one?
bool IsContinuousEdge(int x, int y, ConstMap shift, const Array2D<uint16_t>& foreground,
                      const DepthContinuity& continuity) {
  // The neighbours are read without a range check: edges are marked only in columns 1 to width - 2
  // and in rows that have one above and below.
  const int pixel = y * shift.Width() + x;
  bool hasOpenSide = false;
  for (const int neighbour : {pixel - 1, pixel + 1, pixel - shift.Width(), pixel + shift.Width()}) {
    if (foreground[neighbour] != 0) continue;
    if (!continuity.Continues(shift[pixel], shift[neighbour])) return false;
    hasOpenSide = true;
  }
  // False for a pixel enclosed by foreground, such as one between its own and another component.
  return hasOpenSide;
}

}  // namespace

void FarfieldComponents::UseSSE(bool use) {
  m_bUseSSE = use;
  m_ccDetector.UseSSE(use);
}

void FarfieldComponents::Find(const Array2D<uint16_t>& foreground, const Rect2D& foregroundBox) {
  m_nCount = 0;
  m_region = foregroundBox;
  if (foregroundBox.IsEmpty()) return;
  // Labels are valid only inside the region; the extra pixel all round gives the outermost
  // foreground pixels neighbours with valid labels.
  m_region = foregroundBox.WidenedBy(1).ClippedTo(Rect2D::Whole(foreground.Columns(), foreground.Rows()));
  m_ccDetector.Run(foreground.Data(), foreground.Columns(), foreground.Rows(), m_region, m_labels, MaxDepthStep);
  // Label 0 is no component and takes the first record, so 2500 labels leave 1999 components;
  // higher labels stay in the map without a record.
  m_nCount = std::min(m_ccDetector.LabelCount(), Capacity) - 1;
}

void FarfieldComponents::PerformDerivative(const FarfieldFrame& frame, const Array2D<uint16_t>& background) {
  const ConstMap labels = m_labels;
  const int width = background.Columns();
  m_pixels.Resize(background.Rows(), width);
  // Nothing is an edge along the border of the picture or of the part that has depth.
  const int first = std::max({m_region.minX, frame.validRect.minX + 1, 1});
  const int last = std::min({m_region.maxX, frame.validRect.maxX - 1, width - 2});
  for (int y = m_region.minY; y <= m_region.maxY; ++y) {
    const int x = m_region.minX;
    KERNEL_CALL(m_bUseSSE,
                MarkStablePixels(frame.Row(y, x), background.Row(y) + x, m_pixels.Row(y) + x, m_region.Width()));
    if (0 < y && y < background.Rows() - 1 && first <= last)
      KERNEL_CALL(m_bUseSSE, MarkEdgePixels(labels.Row(y) + first, width, m_pixels.Row(y) + first, last - first + 1));
  }
}

void FarfieldComponents::AccumulateComponentStats(const FarfieldFrame& frame, const Array2D<uint16_t>& foreground,
                                                  const DepthContinuity& continuity) {
  std::fill_n(m_components.begin(), m_nCount + 1, FarfieldComponent());
  const ConstMap labels = m_labels;
  for (int y = m_region.minY; y <= m_region.maxY; ++y) {
    const uint16_t* row = labels.Row(y);
    for (int x = m_region.minX; x <= m_region.maxX;) {
      const int start = x;
      const int label = row[x];
      do
        ++x;
      while (x <= m_region.maxX && row[x] == label);
      if (0 < label && label <= m_nCount)
        AddRun(m_components[label], start, x, y, frame.shift[0], foreground, continuity);
    }
  }
}

void FarfieldComponents::AddRun(FarfieldComponent& component, int start, int end, int y, ConstMap shift,
                                const Array2D<uint16_t>& foreground, const DepthContinuity& continuity) const {
  // A run lies in one row, so its two ends are enough for the box; end is one past the last pixel.
  component.box.Add(start, y);
  component.box.Add(end - 1, y);
  component.pixels += end - start;
  const uint8_t* pixels = m_pixels.Row(y);
  for (int x = start; x < end; ++x) {
    const bool isOnBackground = pixels[x] & OnBackground;
    // Adds the flag's own value, so StablePixel has to be 1 for this to be a count.
    component.stable += pixels[x] & StablePixel;
    if (pixels[x] & EdgePixel) {
      ++component.edges;
      component.edgeOnBackground |= isOnBackground;
      component.continuousEdges += IsContinuousEdge(x, y, shift, foreground, continuity);
    } else {
      ++component.interior;
      component.interiorOnBackground += isOnBackground;
    }
  }
}

void FarfieldComponents::MeasureDepth(int label, ConstMap depth) {
  const ConstMap labels = m_labels;
  FarfieldComponent& component = m_components[label];
  // Lowered by the first pixel below; maxDepth can start from the 0 that a new record holds.
  component.minDepth = std::numeric_limits<int>::max();
  for (int y = component.box.minY; y <= component.box.maxY; ++y) {
    for (int x = component.box.minX; x <= component.box.maxX; ++x) {
      // Boxes of components can overlap, so the label decides.
      if (labels(x, y) != label) continue;
      component.minDepth = std::min<int>(component.minDepth, depth(x, y));
      component.maxDepth = std::max<int>(component.maxDepth, depth(x, y));
    }
  }
}
