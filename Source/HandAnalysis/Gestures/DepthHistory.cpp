#include "HandAnalysis/Gestures/DepthHistory.h"

#include <algorithm>

#include "SensorUtilities/Frames/FrameKernels.h"

DepthHistory::DepthHistory(const xn::DepthGenerator& depth, int resolution)
    : m_nResolution(std::min(resolution, HandResolutionOf(depth))),
      m_tables(depth),
      m_converter(ResolutionWidths[m_nResolution], ResolutionHeights[m_nResolution], depth) {
  for (ZoDepthMapContainer& frame : m_frames) {
    frame.tables = &m_tables;
    frame.converter = &m_converter;
    frame.node = depth.GetHandle();
  }
}

void DepthHistory::Take(const xn::DepthMetaData& frame) {
  const uint32_t place = frame.FrameID() % Length;
  FillDepthMap(frame, m_nResolution, m_tables.MaxDepth(), m_depthMaps[place]);

  ZoDepthMapContainer& previous = m_frames[m_nCurrent];
  m_nPrevious = previous.depth.Empty() ? place : m_nCurrent;
  previous.shift = ConstMap();
  m_nCurrent = place;
  ZoDepthMapContainer& current = m_frames[place];
  current.depth = m_depthMaps[place];
  current.frameId = frame.FrameID();
  current.timestamp = static_cast<int64_t>(frame.Timestamp());
}

void DepthHistory::UpdateShiftMap() {
  ZoDepthMapContainer& current = m_frames[m_nCurrent];
  m_shiftMap.Resize(current.Height(), current.Width());
  VectorPath::ConvertToShift(current.depth.Data(), m_shiftMap.Data(), m_shiftMap.Count(), m_tables.DepthToShiftTable());
  current.shift = m_shiftMap;
}

const ZoDepthMapContainer* DepthHistory::Find(uint32_t frameId) const {
  const ZoDepthMapContainer& frame = m_frames[frameId % Length];
  return frame.frameId == frameId && !frame.depth.Empty() ? &frame : nullptr;
}
