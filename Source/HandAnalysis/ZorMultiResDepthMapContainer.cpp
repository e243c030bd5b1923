/*
 * Brings the frames of a depth node to a working resolution and keeps the current and the previous
 * one as views into two sets of maps. Update fills the current set, Level derives a coarser map
 * from it, and KeepAsPrevious swaps the sets before the next update.
 */
#include "HandAnalysis/ZorMultiResDepthMapContainer.h"

#include <iostream>
#include <utility>

#include "SensorUtilities/Frames/FrameKernels.h"
#include "SensorUtilities/Maps/DownscaleKernels.h"

namespace {

void ReportResolution(int resolution) {
  std::cout << "Setting resolution to " << ResolutionNames[resolution] << std::endl;
}

}  // namespace

ZorMultiResDepthMapContainer::ZorMultiResDepthMapContainer(const xn::DepthGenerator& depth)
    : m_hNode(depth.GetHandle()), m_tables(depth), m_nResolution(HandResolutionOf(depth)) {
  // Index 0 belongs to LowestHandResolution, hence the subtraction at each lookup.
  for (int i = LowestHandResolution; i <= HighestHandResolution; ++i)
    m_converters.emplace_back(ResolutionWidths[i], ResolutionHeights[i], depth);
  ReportResolution(m_nResolution);
}

// Takes effect on the maps with the next Update; until then Current() keeps its old size.
void ZorMultiResDepthMapContainer::SetResolution(int resolution) {
  ReportResolution(resolution);
  m_nResolution = resolution;
}

void ZorMultiResDepthMapContainer::Update(const xn::DepthMetaData& frame, bool withShifts) {
  Array2D<uint16_t>& depth = m_currentMaps.depth;
  FillDepthMap(frame, m_nResolution, m_tables.MaxDepth(), depth);
  Array2D<uint16_t>& shift = m_currentMaps.shift;
  if (withShifts) {
    shift.Resize(depth.Rows(), depth.Columns());
    // Converts the map filled above, not the raw frame, so depths dropped there have no shift
    // either.
    VectorPath::ConvertToShift(depth.Data(), shift.Data(), shift.Count(), m_tables.DepthToShiftTable());
  }
  m_current = {depth,
               withShifts ? ConstMap(shift) : ConstMap(),
               &m_tables,
               &m_converters[m_nResolution - LowestHandResolution],
               m_hNode,
               frame.FrameID(),
               static_cast<int64_t>(frame.Timestamp())};
}

ZoDepthMapContainer ZorMultiResDepthMapContainer::Level(int resolution) {
  ZoDepthMapContainer level = m_current;
  level.shift = ConstMap();
  if (resolution >= m_nResolution) return level;

  // The top-left samples of blocks of top-left samples are those of the frame itself.
  const int width = ResolutionWidths[resolution];
  const int height = ResolutionHeights[resolution];
  // All coarser levels share this one map, so a further call overwrites the depths of a level
  // handed out before.
  m_levelMap.Resize(height, width);
  VectorPath::DownscaleDepth(m_current.depth.Data(), m_levelMap.Data(), m_current.Width(), m_current.Height(),
                             m_current.Width() / width, height);
  level.depth = m_levelMap;
  level.converter = &m_converters[resolution - LowestHandResolution];
  return level;
}

void ZorMultiResDepthMapContainer::KeepAsPrevious() {
  // The views of the frame point into these buffers, so the memory has to change sides together
  // with them.
  std::swap(m_currentMaps, m_previousMaps);
  m_previous = std::exchange(m_current, ZoDepthMapContainer());
}
