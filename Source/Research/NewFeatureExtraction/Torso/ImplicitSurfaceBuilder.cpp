/*
 * Turns the slices of a torso model into a grid of signed distances in millimetres, negative
 * inside. The cells are first marked as inside or outside, then two distance transforms, one for
 * each side, measure in squared cells how far the other side is, and the results are merged and
 * converted. Normals and closest points come last. The steps share the surface's distance array
 * and the two member arrays, so they must run in order and on an unchanged model.
 */
#include "Research/NewFeatureExtraction/Torso/ImplicitSurfaceBuilder.h"

#include <algorithm>
#include <cmath>

#include "Research/NewFeatureExtraction/Model/ClosestPoints.h"
#include "Research/NewFeatureExtraction/Settings/FeatureExtractorSettings.h"

namespace {

// What the grid holds until the distances are known.
constexpr int32_t Inside = -1, Outside = 1;

// Widens a range equally at both ends to a whole number of cells. Where these are too many, the cells grow.
int FitCells(float& minimum, float& maximum, float cellSize, int maxCount) {
  // An extent of 590 with cells of 30 needs 20 cells, so each end moves out by 5. If only 10 are
  // allowed, the widened range of 600 stays and the cells become 60 wide. An empty range still
  // gets one cell.
  const float extent = maximum - minimum;
  const float count = std::max(std::ceil(extent / cellSize), 1.0f);
  const float growth = (count * cellSize - extent) / 2;
  minimum -= growth;
  maximum += growth;
  return std::min(Truncate(count), maxCount);
}

// The cells along z whose centers lie between the front and the back of the slice.
void MarkInsideOfColumn(const TorsoSlice& slice, float backExponent, int x, int y, ImplicitSurface& surface) {
  const CellGrid& grid = surface.Grid();
  const XnPoint3D center = grid.CellCenter({x, y, 0});
  // Written as a negated comparison so that a half width of zero or NaN also returns here, before
  // the division below.
  if (slice.backRadius == 0 || !(std::abs(center.X) < slice.halfWidth)) return;

  const float across = std::abs(center.X / slice.halfWidth);
  // The outline is half an ellipse in front, at negative z, and behind it a curve whose exponent
  // sets how square the back is.
  const float back = slice.backRadius * std::pow(std::max(1 - std::pow(across, backExponent), 0.0f), 1 / backExponent);
  const float front = -slice.frontRadius * std::sqrt(std::max(1 - across * across, 0.0f));
  if (front > back) return;

  int first = grid.NearestCell({center.X, center.Y, front}).Z;
  int last = grid.NearestCell({center.X, center.Y, back}).Z;
  // The nearest cell's center may lie just beyond the outline. With a half width of 200 and a
  // front radius of 100, the front at x = 105 is at -85.1; a cell from -100 to -75 has its center
  // at -87.5 and is skipped. If no center fits, first exceeds last and nothing is marked.
  if (front > grid.CellCenter({x, y, first}).Z) ++first;
  if (grid.CellCenter({x, y, last}).Z > back) --last;
  for (int z = first; z <= last; ++z)
    surface.Distances()[grid.Index({x, y, z})] = Inside;
}

void MarkInside(TorsoModel& model) {
  const CellGrid& grid = model.surface.Grid();
  // Rows that the slices don't cover keep this mark, which closes the body at the top and the
  // bottom.
  std::ranges::fill(model.surface.Distances(), Outside);
  for (int y = 0; y < grid.Counts().Y; ++y) {
    const float height = grid.CellCenter({0, y, 0}).Y;
    if (!model.CoversHeight(height)) continue;
    const TorsoSlice slice = model.InterpolateSlice(height);
    for (int x = 0; x < grid.Counts().X; ++x)
      MarkInsideOfColumn(slice, model.backExponent, x, y, model.surface);
  }
}

}  // namespace

ImplicitSurfaceBuilder::ImplicitSurfaceBuilder(const FeatureExtractorSettings& settings, const XnVector3D& cellSizeMm)
    : m_cellSizeMm(cellSizeMm),
      m_fMarginMm(settings.torsoFitting.OutlierOutsideDistanceThreshold),
      m_maxCellCounts(settings.torsoModel.maxImplicitSurfaceGridCellCount),
      m_bAsync(settings.calibrationControl.AsyncCalibrationEnabled) {}

// With async set, each call runs one step. Otherwise the first call runs everything up to
// FirstNormals and stops with LastNormals as the next step, which the second call runs. The
// counter moves on before the check, so it equals StepCount right after the last step.
bool ImplicitSurfaceBuilder::BuildStep(TorsoModel& model) {
  do {
    RunStep(m_nNextStep++, model);
  } while (!m_bAsync && m_nNextStep < LastNormals);

  const bool complete = m_nNextStep == StepCount;
  if (complete) Restart();
  return complete;
}

void ImplicitSurfaceBuilder::BuildAll(TorsoModel& model) {
  for (int step = SetUp; step < StepCount; ++step)
    RunStep(step, model);
  // A build in steps can't go on after this, because its arrays have been overwritten.
  Restart();
}

void ImplicitSurfaceBuilder::RunStep(int step, TorsoModel& model) {
  ImplicitSurface& surface = model.surface;
  switch (step) {
    case SetUp:
      return surface.ResizeGrid(GridAround(model.boundingBox));
    case Rasterise:
      return MarkInside(model);
    case Seed:
      return SeedDistances(surface);
    case InsidePasses:
    case InsidePasses + 1:
    case InsidePasses + 2:
      return m_transform.RunPass(step - InsidePasses, surface.Grid().Counts(), m_insideDistances);
    case OutsidePasses:
    case OutsidePasses + 1:
    case OutsidePasses + 2:
      return m_transform.RunPass(step - OutsidePasses, surface.Grid().Counts(), m_outsideDistances);
    case Convert:
      return ConvertToMillimetres(surface);
    case Rest:  // no work, but applications see in which frame a calibration ends
      return;
    case FirstNormals:
      return surface.ComputeNormals(0, 2);
    case LastNormals:
      surface.ComputeNormals(1, 2);
      // Needs the normals of both calls, so it can't move to an earlier step.
      return RefineClosestPoints(model);
  }
}

CellGrid ImplicitSurfaceBuilder::GridAround(const Box3D<float>& boundingBox) const {
  Box3D<float> box = boundingBox.WidenedBy(m_fMarginMm);
  const Vector3DFP counts{FitCells(box.minX, box.maxX, m_cellSizeMm.X, m_maxCellCounts[0]),
                          FitCells(box.minY, box.maxY, m_cellSizeMm.Y, m_maxCellCounts[1]),
                          FitCells(box.minZ, box.maxZ, m_cellSizeMm.Z, m_maxCellCounts[2])};
  return {box, counts};
}

void ImplicitSurfaceBuilder::SeedDistances(const ImplicitSurface& surface) {
  const std::span<const int32_t> sides = surface.Distances();
  m_insideDistances.resize(sides.size());
  m_outsideDistances.resize(sides.size());
  for (size_t cell = 0; cell < sides.size(); ++cell) {
    // Zeros are the cells to measure to. Here these are the outside cells, so each inside cell
    // ends up with its distance to the nearest of them; the other array is the reverse.
    m_insideDistances[cell] = sides[cell] == Inside ? DistanceTransform3D::Infinity : 0;
    m_outsideDistances[cell] = sides[cell] == Inside ? 0 : DistanceTransform3D::Infinity;
  }
}

// The surface runs half a cell before the nearest cell of the other side. A cell counts with its width on all axes.
void ImplicitSurfaceBuilder::ConvertToMillimetres(ImplicitSurface& surface) const {
  const float cellMm = surface.Grid().CellSize().X;
  const auto toSurfaceMm = [&](int32_t squaredCells) {
    // Two cells of 30 mm are stored as 4 and give 2 * 30 - 15 = 45. Direct neighbours across the
    // surface get -15 and 15.
    return std::sqrt(static_cast<float>(squaredCells)) * cellMm - 0.5f * cellMm;
  };
  const std::span<int32_t> distances = surface.Distances();
  for (size_t cell = 0; cell < distances.size(); ++cell) {
    // The mark must be read before the distance replaces it in the same array.
    const bool inside = distances[cell] == Inside;
    distances[cell] =
        ToFixedPoint(inside ? -toSurfaceMm(m_insideDistances[cell]) : toSurfaceMm(m_outsideDistances[cell]), 0);
  }
}
