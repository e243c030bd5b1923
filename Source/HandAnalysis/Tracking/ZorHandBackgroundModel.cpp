/*
 * Learns the usual shift of each pixel and rates by it what stands in front. SetResolution has to
 * come first, since it gives the maps their size; Prime then fills them from one frame and Update
 * refines them. ComputeForegroundProbabilityMap picks the stable background, spreads its nearest
 * parts, rates the frame against it and removes specks. Frames must have the model's resolution,
 * as their pixels are matched by index.
 */
#include "HandAnalysis/Tracking/ZorHandBackgroundModel.h"

#include <iostream>
#include <utility>

#include "HandAnalysis/Tracking/BackgroundKernels.h"
#include "SensorUtilities/Maps/WindowFilterKernels.h"

namespace {

// Pixels to every side that a filter looks at.
struct FilterRadii {
  int background;   // the nearest background around a pixel counts
  int probability;  // smaller specks of foreground than this vanish
};

FilterRadii RadiiOf(int resolution) {
  return resolution <= QQVGA ? FilterRadii{1, 0} : resolution == QVGA ? FilterRadii{2, 1} : FilterRadii{2, 2};
}

// Nearest neighbour, by a whole factor.
void Resample(Array2D<uint16_t>& map, int rows, int columns, Array2D<uint16_t>& scratch) {
  // The old content becomes the source without a copy, and the scratch map's memory serves as the
  // target.
  std::swap(map, scratch);
  map.Resize(rows, columns);
  // From 640 to 320 columns, shrink is 2 and grow 0; the other way round, shrink is 0 and grow 2.
  // The tests for shrink > 0 below thus also keep a grow of 0 from being a divisor.
  const int shrink = scratch.Columns() / columns;
  const int grow = columns / scratch.Columns();
  for (int y = 0; y < rows; ++y) {
    const uint16_t* source = scratch.Row(shrink > 0 ? y * shrink : y / grow);
    uint16_t* target = map.Row(y);
    for (int x = 0; x < columns; ++x)
      target[x] = source[shrink > 0 ? x * shrink : x / grow];
  }
}

// Erosion or dilation by a square window, in place.
template <class Filter>
void FilterInPlace(Filter filter, Array2D<uint16_t>& map, const Rect2D& region, int radius,
                   Array2D<uint16_t>& scratch) {
  if (radius == 0) return;
  std::swap(map, scratch);
  map.Resize(scratch.Rows(), scratch.Columns());
  filter(scratch.Data(), map.Data(), scratch.Columns(), region, 2 * radius + 1, 2 * radius + 1);
}

}  // namespace

void ZorHandBackgroundModel::SetResolution(int resolution) {
  if (resolution == m_nResolution) return;
  const int rows = ResolutionHeights[resolution];
  const int columns = ResolutionWidths[resolution];
  if (m_nResolution == NoResolution) {
    m_background.Assign(rows, columns, NoBackgroundShift);
    m_stability.Assign(rows, columns, 0);
    m_missing.Assign(rows, columns, 0);
  } else {
    for (Array2D<uint16_t>* map : {&m_background, &m_stability, &m_missing})
      Resample(*map, rows, columns, m_scratch);
  }
  m_nResolution = resolution;
}

void ZorHandBackgroundModel::Prime(const ZoDepthMapContainer& frame) {
  for (int i = 0; i < m_background.Count(); ++i) {
    const uint16_t shift = frame.shift[i];
    m_background[i] = shift > 0 ? shift : NoBackgroundShift;
    // A pixel with depth counts as stable at once, one without starts from nothing.
    m_stability[i] = shift > 0 ? MinStability : uint16_t{0};
    m_missing[i] = shift > 0 ? uint16_t{0} : uint16_t{1};
  }
}

void ZorHandBackgroundModel::Update(const ZoDepthMapContainer& frame, const Array2D<uint16_t>& handMask,
                                    uint16_t label) {
  VectorPath::LearnBackground(frame.shift.Data(), handMask.Data(), label, m_background.Data(), m_stability.Data(),
                              m_missing.Data(), m_background.Count());
}

void ZorHandBackgroundModel::Forget(int x, int y) {
  m_background(x, y) = NoBackgroundShift;
  m_stability(x, y) = 0;
  // The rating reads this count too, so it is reset with the rest.
  m_missing(x, y) = 0;
}

void ZorHandBackgroundModel::ComputeForegroundProbabilityMap(const ZoDepthMapContainer& frame, const Rect2D& region,
                                                             Array2D<uint16_t>& probability) {
  const int rows = m_background.Rows();
  const int columns = m_background.Columns();
  m_usable.Resize(rows, columns);
  m_scratch.Resize(rows, columns);
  probability.Resize(rows, columns);
  const Rect2D r = region.ClippedTo(Rect2D::Whole(columns, rows));
  if (r != region)
    std::cout << "ComputeForegroundProbabilityMap: called with larger bounds than background model computed"
              << std::endl;
  if (r.IsEmpty()) return;

  const FilterRadii radii = RadiiOf(m_nResolution);
  for (int y = r.minY; y <= r.maxY; ++y)
    VectorPath::SelectStableBackground(&m_background(r.minX, y), &m_stability(r.minX, y), MinStability,
                                       &m_usable(r.minX, y), r.Width());
  // Nearer means a smaller shift, so the minimum over the window finds the nearest background.
  FilterInPlace(VectorPath::DepthRowKernelSSE, m_usable, r, radii.background, m_scratch);

  for (int y = r.minY; y <= r.maxY; ++y)
    VectorPath::RateForeground(&frame.shift(r.minX, y), &m_usable(r.minX, y), &m_missing(r.minX, y),
                               &probability(r.minX, y), r.Width());
  // The minimum wipes out what is narrower than the window and the maximum grows the rest back:
  // with radius 1, a block of 2 x 2 vanishes and one of 3 x 3 returns whole. Each pass swaps the
  // map with the scratch map, so only after both does the target have its own memory back, with
  // the results of other regions still in it.
  FilterInPlace(VectorPath::DepthRowKernelSSE, probability, r, radii.probability, m_scratch);
  FilterInPlace(VectorPath::DepthRowKernelSSEMax, probability, r, radii.probability, m_scratch);
}
