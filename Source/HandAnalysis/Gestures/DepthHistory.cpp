/*
 * Copies incoming depth frames into a ring of maps and hands them out as containers that share one
 * set of tables and one converter. Take has to come before UpdateShiftMap, which converts just the
 * current frame into the single shift map. A container that Find returned holds another frame once
 * Take has gone round the ring.
 */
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
  const uint32_t next = (m_nCurrent + 1) % Length;
  FillDepthMap(frame, m_nResolution, m_tables.MaxDepth(), m_depthMaps[next]);

  // The only shift map will be overwritten for the new frame, so the old frame must stop referring
  // to it.
  m_frames[m_nCurrent].shift = ConstMap();
  m_nCurrent = next;
  ZoDepthMapContainer& current = m_frames[next];
  current.depth = m_depthMaps[next];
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
  // The newest first: ids come again when a recording starts over.
  for (uint32_t i = 0; i < Length; ++i)
    if (Before(i).frameId == frameId && !Before(i).depth.Empty()) return &Before(i);
  return nullptr;
}
