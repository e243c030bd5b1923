/*
 * Keeps the movement, the recognizers' progress and the seen sizes of one followed hand. Points go
 * to the base class and, with robust recognizers, to the analysis as well. Sizes also go into a
 * ring of their own that a clear leaves alone, so the size estimate outlives a recognised gesture.
 */
#include "HandAnalysis/Gestures/ZorFocusGestureTrajectory.h"

#include <algorithm>

namespace {

uint32_t NextTrajectoryId = 0;

}  // namespace

ZorFocusGestureTrajectory::ZorFocusGestureTrajectory(bool useRobust)
    : m_bAnalysisEnabled(useRobust), m_nTrajectoryId(NextTrajectoryId++) {}

void ZorFocusGestureTrajectory::AddPoint(const XnPoint3D& position, uint32_t frameId, int64_t timestamp) {
  ZoTrajectory::AddPoint(position, frameId, timestamp);
  if (m_bAnalysisEnabled) m_analysis.AddPoint(timestamp, position);
}

void ZorFocusGestureTrajectory::AddHandExtents(uint32_t frameId, const HandSize& extents) {
  m_points[SlotOf(frameId)].size = extents;
  // Moved on before the write, so it stays on the latest value; a full ring overwrites its oldest.
  m_nNewestHandSize = After(m_nNewestHandSize);
  m_handSizes[m_nNewestHandSize] = std::max(extents.width, extents.height);
  m_nHandSizes = std::min(m_nHandSizes + 1, Length);
}

void ZorFocusGestureTrajectory::Clear() {
  ZoTrajectory::Clear();
  m_progress.fill({});
  m_analysis.Clear();
  m_bLost = false;
  m_nTrajectoryId = NextTrajectoryId++;
}

HandSize ZorFocusGestureTrajectory::GetHandSize() const {
  constexpr float Percentile = 0.7f;
  constexpr float WidthToHeight = 0.8f;
  if (m_nHandSizes == 0) return {};
  std::array<float, Length> sizes;
  for (int i = 0, slot = m_nNewestHandSize; i < m_nHandSizes; ++i, slot = Before(slot))
    sizes[i] = m_handSizes[slot];
  // With 90 sizes this is index 63 in ascending order, with one it is 0, so it stays inside the
  // filled part.
  const auto size = sizes.begin() + static_cast<int>(static_cast<float>(m_nHandSizes) * Percentile);
  std::nth_element(sizes.begin(), size, sizes.begin() + m_nHandSizes);
  return {WidthToHeight * *size, *size};
}
