#include "SceneAnalysis/Floor/FloorPlaneSearch.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <functional>

#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Maps/DownscaleKernels.h"
#include "SensorUtilities/Maps/WindowFilterKernels.h"

namespace {

constexpr int Columns = 80, Rows = 60;  // of the grid of patches
constexpr int FirstRow = 2 * Rows / 3;

// A patch
constexpr int PatchSize = 2;       // cells from corner to corner
constexpr int MaxPatchStep = 100;  // shifts between its corners
constexpr float LargestOffset = 32767;

// The histogram
constexpr int BinWidth = 15;  // units of an offset
constexpr int PeakReach = 4;  // bins on either side that belong to a peak

// The fit
constexpr int64_t MinFloorArea = int64_t{50000} << WorldPointConverter::AreaBits;  // 50000 mm2
constexpr int MinCandidates = 15;
constexpr int MaxResidual = 3;         // shifts that a patch may lie off the plane
constexpr float OutlierShare = 0.1f;   // of the patches that are left, taken out at a time
constexpr float LargestShift = 1100;   // that a patch can have
constexpr float Overflow = 1ll << 31;  // what no shift of the plane may reach with its fraction bits
constexpr int Removed = -1;            // in place of a candidate's offset

// How many fraction bits the plane's shifts get: the more the larger the picture is. None for a plane so steep that
// they would not fit into 32 bits.
std::optional<int> FractionBits(const ShiftPlane& plane, int width, int height) {
  const int precision = 10 * std::max(width, height);
  const float largestShift = std::abs(plane.a) * static_cast<float>(width) +
                             std::abs(plane.b) * static_cast<float>(height) + std::abs(plane.c);
  if (static_cast<float>(precision) > Overflow / std::max(LargestShift, largestShift)) return {};
  return static_cast<int>(std::bit_width(static_cast<unsigned>(precision))) - 1;
}

// Half a unit away from zero, and then down: a negative value comes out one below the nearest number.
int64_t RoundOutAndDown(float value) {
  return static_cast<int64_t>(std::floor(value > 0 ? value + 0.5f : value - 0.5f));
}

// How far from the camera the plane of a patch lies, seen as a plane over columns, rows and shifts. None for one above
// the camera. x and y count from the picture's middle.
std::optional<uint16_t> PlaneOffset(int64_t x, int64_t y, int64_t shift, int64_t stepLeft, int64_t stepUp,
                                    int64_t distance) {
  const int64_t product = RoundShift<int64_t>(shift * distance + x * stepLeft + y * stepUp, 2);
  if (product <= 0) return {};
  const int64_t squared = product * product / (stepLeft * stepLeft + distance * distance + stepUp * stepUp);
  return static_cast<uint16_t>(std::min(std::floor(std::sqrt(static_cast<float>(squared)) + 0.5f) * 4, LargestOffset));
}

}  // namespace

void FloorPlaneSearch::Init(const ShiftTables& tables, const WorldPointConverter& gridConverter, bool useSSE) {
  m_bUseSSE = useSSE;
  m_areaAtShift.resize(tables.ShiftCount());
  for (int shift = 0; shift < tables.ShiftCount(); ++shift)
    m_areaAtShift[shift] = gridConverter.PixelAreaQ7(tables.ShiftToDepth(shift));
  for (Array2D<uint16_t>* map : {&m_background, &m_offsets, &m_scratch})
    map->Assign(Rows, Columns, 0);
  m_candidates.reserve((Rows - FirstRow) * Columns);
  m_selection.candidates.reserve(m_candidates.capacity());
  m_outliers.reserve(m_candidates.capacity());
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
      const int stepLeft = left - shift, stepUp = above - shift;
      if (shift == 0 || left == 0 || above == 0) continue;
      if (std::abs(stepLeft) > MaxPatchStep || std::abs(stepUp) > MaxPatchStep) continue;
      const int x = m_nStep * column - geometry.Width() / 2, y = m_nStep * row - geometry.Height() / 2;
      const auto [nx, ny, nz] = geometry.SurfaceNormal(x, y, shift, left, above, distance);
      if (ny < 1 || ny * ny <= (nx * nx + ny * ny + nz * nz) / 2) continue;  // faces up, within 45 degrees

      const std::optional<uint16_t> offset = PlaneOffset(x, y, shift, stepLeft, stepUp, distance);
      if (!offset) continue;
      m_offsets(column, row) = *offset;
      for (uint16_t* corner : {&m_offsets(column - PatchSize, row), &m_offsets(column, row - PatchSize)})
        if (*corner == 0) *corner = *offset;
    }
}

// Leaves out patches outside of the region, and single ones.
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

bool FloorPlaneSearch::FindPlane(const FloorGeometry& geometry, FloorPlane& floor) {
  while (const std::optional<Peak> peak = FindPeak()) {
    m_nEndBin = peak->bin;
    if (TrimmedFit(geometry, *peak, floor)) return true;
  }
  return false;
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

// Fits a plane to the peak's patches and takes the worst of them out until all that are left lie on it.
bool FloorPlaneSearch::TrimmedFit(const FloorGeometry& geometry, const Peak& peak, FloorPlane& floor) {
  Select(peak);
  std::optional<ShiftPlane> plane = m_selection.fit.Solve();
  if (!plane) return false;
  const std::optional<int> fractionBits = FractionBits(*plane, geometry.Width(), geometry.Height());
  if (!fractionBits) return false;

  while (m_selection.area >= MinFloorArea && m_selection.fit.Count() >= MinCandidates) {
    FindOutliers(*plane, *fractionBits);
    if (m_outliers.empty()) {
      floor.plane = *plane;
      geometry.CalcFloor(floor);
      return floor.IsLevel();
    }
    DropWorstOutliers();
    plane = m_selection.fit.Solve();
    if (!plane) return false;
  }
  return false;
}

void FloorPlaneSearch::Select(const Peak& peak) {
  m_selection.candidates.clear();
  m_selection.fit = {};
  m_selection.area = 0;
  for (const Candidate& candidate : m_candidates) {
    if (candidate.offset < peak.low || candidate.offset >= peak.high) continue;
    m_selection.candidates.push_back(candidate);
    m_selection.fit.Add(candidate.x, candidate.y, candidate.shift);
    m_selection.area += AreaOf(candidate);
  }
}

void FloorPlaneSearch::FindOutliers(const ShiftPlane& plane, int fractionBits) {
  const auto toFixed = [&](float value) { return RoundOutAndDown(value * static_cast<float>(1 << fractionBits)); };
  const int64_t a = toFixed(plane.a), b = toFixed(plane.b), c = toFixed(plane.c);
  m_outliers.clear();
  for (int i = 0; i < static_cast<int>(m_selection.candidates.size()); ++i) {
    const Candidate& candidate = m_selection.candidates[i];
    const int64_t shift = int64_t{candidate.shift} << fractionBits;
    const auto residual = static_cast<int>(std::abs((a * candidate.x + b * candidate.y + c - shift) >> fractionBits));
    if (residual > MaxResidual) m_outliers.emplace_back(residual, i);
  }
}

void FloorPlaneSearch::DropWorstOutliers() {
  std::sort(m_outliers.begin(), m_outliers.end(), std::greater<>());
  const auto share = static_cast<std::size_t>(OutlierShare * static_cast<float>(m_selection.fit.Count()));
  const std::size_t count = std::min(m_outliers.size(), std::max<std::size_t>(1, share));
  for (std::size_t i = 0; i < count; ++i) {
    Candidate& outlier = m_selection.candidates[m_outliers[i].second];
    m_selection.fit.Remove(outlier.x, outlier.y, outlier.shift);
    m_selection.area -= AreaOf(outlier);
    outlier.offset = Removed;
  }
  std::erase_if(m_selection.candidates, [](const Candidate& candidate) { return candidate.offset == Removed; });
}

int64_t FloorPlaneSearch::AreaOf(const Candidate& candidate) const {
  return m_areaAtShift[std::min<std::size_t>(candidate.shift, m_areaAtShift.size() - 1)];
}
