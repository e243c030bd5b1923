/*
 * Prepares one depth frame and its user labels as a stack of maps at several resolutions. Init
 * allocates the masks and coarse label maps up to the work level; Update then points the depth
 * views at the store, marks tracked users at the work level and halves labels and mask step by
 * step down to the lowest level. The dilated and distance maps are built by separate calls after
 * Update, from the masks it made. Their views refer to buffers of the container, so they keep
 * showing the previous result until built again.
 */
#include "SensorUtilities/Frames/MultiResContainer.h"

#include <algorithm>
#include <cstring>

#include "SensorUtilities/Maps/BoxMinFilter.h"
#include "SensorUtilities/Maps/DownscaleKernels.h"
#include "SensorUtilities/Maps/LabelledColumns.h"
#include "SensorUtilities/Maps/WindowFilterKernels.h"
#include "SensorUtilities/Reports/SensorError.h"

namespace {

constexpr int LowestLevel = QQQVGA;
constexpr uint16_t NoUser = 32767;  // farther than any depth
constexpr uint8_t Masked = 255;
constexpr int DilationRadius = 2;  // pixels around each pixel whose smallest depth it gets
constexpr int DilationSize = 2 * DilationRadius + 1;

}  // namespace

void MultiResContainer::Init(SensorDataStore& store, int workLevel, int finestLevel) {
  m_nFinestLevel = finestLevel;
  m_nWorkLevel = workLevel;
  for (int l = 0; l < ResolutionCount; ++l) {
    MultiResLevel& level = m_levels[l];
    level = {};
    if (l < LowestLevel || l > m_nWorkLevel) continue;
    level.mask.Assign(ResolutionHeights[l], ResolutionWidths[l], 0);
    if (l == m_nWorkLevel) continue;
    m_coarseLabels[l].Assign(ResolutionHeights[l], ResolutionWidths[l], 0);
    level.labels = m_coarseLabels[l];
  }
  Update(store, {}, {});
}

void MultiResContainer::Update(SensorDataStore& store, const ConstMap& labels, std::span<const uint8_t> userFlags) {
  m_nFullLevel = std::min(store.DeviceResolution(), m_nFinestLevel);
  for (int l = ResolutionCount - 1; l >= LowestLevel; --l) {
    const bool isThere = l <= m_nFullLevel;
    m_levels[l].depth = isThere ? ConstMap(store.GetDepthLevel(l)) : ConstMap();
    m_levels[l].converter = isThere ? &store.Converter(l) : nullptr;
  }
  // The mask must be current at the work level before BuildLevelEntry can sample it for the
  // coarser ones.
  MaskUsers(labels, userFlags);
  BuildLevelEntry(store);
}

void MultiResContainer::MaskUsers(const ConstMap& labels, std::span<const uint8_t> userFlags) {
  MultiResLevel& level = m_levels[m_nWorkLevel];
  level.mask.Fill(0);
  if (labels.Empty()) {
    level.labels = {};
    return;
  }
  if (labels.Width() != level.mask.Columns() || labels.Height() != level.mask.Rows())
    throw SensorError("Unsupported resolution requested");
  level.labels = labels;
  // A label beyond the flags counts as untracked, so the span may be shorter than the range of
  // ids.
  const auto isTracked = [&](uint16_t label) { return label < userFlags.size() && userFlags[label] != 0; };
  for (int y = 0; y < labels.Height(); ++y) {
    const uint16_t* row = &labels(0, y);
    uint8_t* mask = level.mask.Row(y);
    // Columns outside this range keep the 0 from Fill.
    const LabelledColumns columns(row, labels.Width());
    for (int x = columns.begin; x < columns.end; ++x)
      mask[x] = isTracked(row[x]) ? Masked : 0;
  }
}

void MultiResContainer::BuildLevelEntry(const SensorDataStore& store) {
  for (int l = LowestLevel; l <= m_nFullLevel; ++l) {
    Rect2D& region = m_levels[l].region;
    // At the camera's own resolution the region is the whole map, not just the part with depth.
    region = l == store.DeviceResolution() ? m_levels[l].depth.Bounds() : store.GetResolutionEntry(l);
    region.minY = std::max(region.minY, 1);
  }

  // Runs from fine to coarse because each level samples the one above it; mask pixel (5, 5) comes
  // from (10, 10).
  for (int l = m_nWorkLevel - 1; l >= LowestLevel; --l) {
    const MultiResLevel& finer = m_levels[l + 1];
    Array2D<uint8_t>& mask = m_levels[l].mask;
    if (!finer.labels.Empty())
      VectorPath::DownscaleDepth(finer.labels.Data(), m_coarseLabels[l].Data(), finer.labels.Width(),
                                 finer.labels.Height(), 2, mask.Rows());
    for (int y = 0; y < mask.Rows(); ++y)
      for (int x = 0; x < mask.Columns(); ++x)
        mask(x, y) = finer.mask(2 * x, 2 * y);
  }
}

void MultiResContainer::BuildDilatedMap(bool useSSE) {
  if (dilatedRes == NoResolution) return;
  MultiResLevel& level = m_levels[dilatedRes];
  const int width = level.depth.Width();
  const int height = level.depth.Height();
  // Levels finer than the label map have no mask, so their depth cannot be matched with users.
  if (level.mask.Count() != level.depth.Count()) throw SensorError("Unsupported resolution requested");

  m_maskedDepth.Resize(height, width);
  m_dilatedMap.Resize(height, width);
  // Other pixels get the largest value so that they never win the minimum; where it survives, the
  // window had no user and becomes 0 below.
  for (int i = 0; i < m_maskedDepth.Count(); ++i)
    m_maskedDepth[i] = level.mask[i] != 0 ? level.depth[i] : NoUser;
  if (useSSE)
    VectorPath::DepthRowKernelSSE(m_maskedDepth.Data(), m_dilatedMap.Data(), width, level.depth.Bounds(), DilationSize,
                                  DilationSize);
  else
    BoxMinFilter({-DilationRadius, -DilationRadius, DilationRadius, DilationRadius}, m_maskedDepth,
                 level.depth.Bounds(), m_dilatedMap.Data());
  for (uint16_t& depth : m_dilatedMap)
    depth = depth == NoUser ? 0 : depth;
  level.dilated = m_dilatedMap;
}

void MultiResContainer::BuildDistanceTransform() {
  if (distanceTransformRes == NoResolution) return;
  MultiResLevel& level = m_levels[distanceTransformRes];
  const Array2D<uint8_t>& mask = level.mask;
  const int width = mask.Columns();
  const int height = mask.Rows();
  m_distanceMap.Assign(height, width, NoDistance);

  // Walks through the map in one direction. Before the first user pixel a count is larger than NoDistance.
  const auto count = [&](int32_t& steps, int x, int y) {
    // With a user at x = 10 the walk to the right gives 3 at x = 13, and the walk back gives 3 at
    // x = 7.
    steps = mask(x, y) != 0 ? 0 : steps + 1;
    m_distanceMap(x, y) = std::min(m_distanceMap(x, y), steps);
  };
  for (int y = 0; y < height; ++y) {
    // A row without users would give only counts above NoDistance, which the minimum discards.
    if (!std::memchr(mask.Row(y), Masked, width)) continue;
    int32_t steps = NoDistance;
    for (int x = 0; x < width; ++x)
      count(steps, x, y);
    steps = NoDistance;
    for (int x = width - 1; x >= 0; --x)
      count(steps, x, y);
  }
  // One counter per column lets the vertical walks go row by row through memory.
  m_stepsInColumn.Assign(1, width, NoDistance);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      count(m_stepsInColumn[x], x, y);
  m_stepsInColumn.Fill(NoDistance);
  for (int y = height - 1; y >= 0; --y)
    for (int x = 0; x < width; ++x)
      count(m_stepsInColumn[x], x, y);
  level.distance = m_distanceMap;
}
