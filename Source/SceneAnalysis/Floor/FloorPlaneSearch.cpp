#include "SceneAnalysis/Floor/FloorPlaneSearch.h"

#include <algorithm>
#include <cmath>

#include "SensorUtilities/Maps/DownscaleKernels.h"
#include "SensorUtilities/Maps/WindowFilterKernels.h"

namespace {

constexpr int Columns = 80, Rows = 60;  // of the grid of patches
constexpr int FirstRow = 2 * Rows / 3;
constexpr int PatchSize = 2;  // cells from corner to corner
constexpr int BinWidth = 15;
constexpr int PeakReach = 4;       // bins on either side that belong to a peak
constexpr int MaxPatchStep = 100;  // shifts between the corners of a patch
constexpr int64_t MinFloorArea = int64_t{50000} << WorldPointConverter::AreaBits;
constexpr int MinCandidates = 15;
constexpr int MaxResidual = 3;  // shifts
constexpr int Removed = -1;     // in place of a candidate's offset

}  // namespace

void FloorPlaneSearch::Init(const ShiftTables& tables, const WorldPointConverter& gridConverter, bool useSSE) {
  m_bUseSSE = useSSE;
  m_areaAtShift.resize(tables.ShiftCount());
  for (int shift = 0; shift < tables.ShiftCount(); ++shift)
    m_areaAtShift[shift] = gridConverter.PixelAreaQ7(tables.ShiftToDepth(shift));
  for (Array2D<uint16_t>* map : {&m_background, &m_offsets, &m_scratch})
    map->Assign(Rows, Columns, 0);
  m_candidates.reserve((Rows - FirstRow) * Columns);
  m_selected.reserve(m_candidates.capacity());
  m_outliers.reserve(m_candidates.capacity());
}

bool FloorPlaneSearch::FindPlane(const FloorGeometry& geometry, FloorPlane& floor) {
  while (const std::optional<Peak> peak = FindPeak()) {
    m_nEndBin = peak->bin;
    if (TrimmedFit(geometry, *peak, floor)) return true;
  }
  return false;
}

void FloorPlaneSearch::Start(ConstMap background, const FloorGeometry& geometry, const RegionMask& region) {
  m_nEndBin = Bins - 1;
  m_nStep = background.Width() / Columns;
  KERNEL_CALL(m_bUseSSE, DownscaleDepth(background.Data(), m_background.Data(), background.Width(), background.Height(),
                                        m_nStep, Rows));
  FindPatches(geometry);
  DropPatches(region);
  CollectCandidates();
}

// Fills in the offsets of the patches that face up, each at three of its corners.
void FloorPlaneSearch::FindPatches(const FloorGeometry& geometry) {
  std::fill(m_offsets.Row(FirstRow), m_offsets.end(), uint16_t{0});
  const int distance = PatchSize * m_nStep;  // pixels
  for (int row = FirstRow; row < Rows; ++row)
    for (int column = PatchSize; column < Columns; ++column) {
      const int shift = m_background(column, row);
      const int left = m_background(column - PatchSize, row);
      const int above = m_background(column, row - PatchSize);
      const int dl = left - shift, da = above - shift;
      if (shift == 0 || left == 0 || above == 0 || std::abs(dl) > MaxPatchStep || std::abs(da) > MaxPatchStep) continue;
      const int x = m_nStep * column - geometry.Width() / 2, y = m_nStep * row - geometry.Height() / 2;
      const auto [nx, ny, nz] = geometry.SurfaceNormal(x, y, shift, left, above, distance);
      if (ny < 1 || ny * ny <= (nx * nx + ny * ny + nz * nz) / 2) continue;  // faces up, within 45 degrees

      const int64_t p = (int64_t{shift} * distance + int64_t{x} * dl + int64_t{y} * da + 2) >> 2;
      if (p <= 0) continue;
      const int64_t squared = p * p / (int64_t{dl} * dl + int64_t{distance} * distance + int64_t{da} * da);
      const auto offset =
          static_cast<uint16_t>(std::min(std::floor(std::sqrt(static_cast<float>(squared)) + 0.5f) * 4, 32767.0f));
      m_offsets(column, row) = offset;
      for (uint16_t* corner : {&m_offsets(column - PatchSize, row), &m_offsets(column, row - PatchSize)})
        if (*corner == 0) *corner = offset;
    }
}

// Those outside of the region, and single ones.
void FloorPlaneSearch::DropPatches(const RegionMask& region) {
  for (int row = FirstRow; row < Rows; ++row)
    for (int column = 0; column < Columns; ++column)
      if (!region.Contains(m_nStep * column, m_nStep * row)) m_offsets(column, row) = 0;
  const Rect2D lowerThird = {0, FirstRow, Columns - 1, Rows - 1};
  KERNEL_CALL(m_bUseSSE, DepthRowKernelSSE(m_offsets.Data(), m_scratch.Data(), Columns, lowerThird, 3, 3));
  KERNEL_CALL(m_bUseSSE, DepthRowKernelSSEMax(m_scratch.Data(), m_offsets.Data(), Columns, lowerThird, 3, 3));
}

void FloorPlaneSearch::CollectCandidates() {
  m_candidates.clear();
  m_histogram.fill(0);
  for (int row = FirstRow; row < Rows; ++row)
    for (int column = PatchSize; column < Columns; ++column) {
      const int offset = m_offsets(column, row);
      if (offset == 0) continue;
      m_candidates.push_back({offset, m_nStep * column, m_nStep * row, m_background(column, row)});
      m_histogram[std::min(offset / BinWidth, Bins - 1)] += AreaOf(m_candidates.back());
    }
}

int64_t FloorPlaneSearch::AreaOf(const Candidate& candidate) const {
  return m_areaAtShift[std::min<std::size_t>(candidate.shift, m_areaAtShift.size() - 1)];
}

// The lowest plane that has enough area; of peaks that are close together, the one with more.
std::optional<FloorPlaneSearch::Peak> FloorPlaneSearch::FindPeak() const {
  std::optional<Peak> best;
  int64_t bestSum = 0;
  for (int bin = 1; bin < m_nEndBin; ++bin) {
    if (m_histogram[bin] <= m_histogram[bin - 1] || m_histogram[bin] <= m_histogram[bin + 1]) continue;
    int first = bin, last = bin;
    int64_t sum = m_histogram[bin];
    while (last < std::min(bin + PeakReach, Bins - 1) && m_histogram[last + 1] != 0)
      sum += m_histogram[++last];
    while (first > std::max(bin - PeakReach, 0) && m_histogram[first - 1] != 0)
      sum += m_histogram[--first];
    if (sum < MinFloorArea || (best && sum <= bestSum && bin <= best->bin + PeakReach)) continue;
    best = Peak{bin, first * BinWidth, last * BinWidth + BinWidth};
    bestSum = sum;
  }
  return best;
}

bool FloorPlaneSearch::TrimmedFit(const FloorGeometry& geometry, const Peak& peak, FloorPlane& floor) {
  m_selected.clear();
  PlaneFit fit;
  int64_t area = 0;
  for (const Candidate& c : m_candidates) {
    if (c.offset < peak.low || c.offset >= peak.high) continue;
    m_selected.push_back(c);
    fit.Add(c.x, c.y, c.shift);
    area += AreaOf(c);
  }
  std::optional<ShiftPlane> plane = fit.Solve();
  if (!plane) return false;
  const int size = std::max(geometry.Width(), geometry.Height());
  const float largestShift = std::abs(plane->a) * static_cast<float>(geometry.Width()) +
                             std::abs(plane->b) * static_cast<float>(geometry.Height()) + std::abs(plane->c);
  if (static_cast<float>(10 * size) > 2147483648.0f / std::max(1100.0f, largestShift)) return false;
  int bits = 0;
  while (2 << bits <= 10 * size)
    ++bits;

  // Takes the worst out, a tenth at a time, until every patch lies on the plane.
  for (bool isFirst = true;; isFirst = false) {
    if (area < MinFloorArea || fit.Count() < MinCandidates) return false;
    if (!isFirst && m_outliers.empty()) {
      floor.plane = *plane;
      geometry.CalcFloor(floor);
      return floor.IsLevel();
    }
    const auto toFixed = [&](float value) {
      const float scaled = value * static_cast<float>(1 << bits);
      return static_cast<int64_t>(std::floor(scaled > 0 ? scaled + 0.5f : scaled - 0.5f));
    };
    const int64_t a = toFixed(plane->a), b = toFixed(plane->b), c = toFixed(plane->c);
    m_outliers.clear();
    for (int i = 0; i < static_cast<int>(m_selected.size()); ++i) {
      const Candidate& candidate = m_selected[i];
      const int64_t difference = (a * candidate.x + b * candidate.y + c - (int64_t{candidate.shift} << bits)) >> bits;
      if (std::abs(difference) > MaxResidual) m_outliers.emplace_back(static_cast<int>(std::abs(difference)), i);
    }
    if (m_outliers.empty()) continue;

    std::sort(m_outliers.begin(), m_outliers.end(), std::greater<>());
    const std::size_t tenth =
        std::max<std::size_t>(1, static_cast<std::size_t>(0.1f * static_cast<float>(fit.Count())));
    for (std::size_t i = 0; i < std::min(m_outliers.size(), tenth); ++i) {
      Candidate& outlier = m_selected[m_outliers[i].second];
      fit.Remove(outlier.x, outlier.y, outlier.shift);
      area -= AreaOf(outlier);
      outlier.offset = Removed;
    }
    std::erase_if(m_selected, [](const Candidate& candidate) { return candidate.offset == Removed; });
    plane = fit.Solve();
    if (!plane) return false;
  }
}
