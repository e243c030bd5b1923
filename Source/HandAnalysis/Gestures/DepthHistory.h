#pragma once

#include <XnCppWrapper.h>

#include <array>
#include <cstdint>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Frames/ShiftTables.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"
#include "SensorUtilities/Maps/Array2D.h"

// The last frames of a depth node at one resolution. An application may have missed some between them.
class DepthHistory {
public:
  static constexpr uint32_t Length = 8;

  // At this resolution, or the node's own when that is lower. Throws SensorError when the node does not offer what is
  // needed.
  DepthHistory(const xn::DepthGenerator& depth, int resolution);
  DepthHistory(const DepthHistory&) = delete;
  DepthHistory& operator=(const DepthHistory&) = delete;

  void Take(const xn::DepthMetaData& frame);
  // Makes the newest frame's shift map. The older ones have none.
  void UpdateShiftMap();

  int Resolution() const { return m_nResolution; }
  const ShiftTables& Tables() const { return m_tables; }
  const WorldPointConverter& Converter() const { return m_converter; }

  const ZoDepthMapContainer& Current() const { return Before(0); }
  // The frame that was taken before the current one; that one itself when there is none.
  const ZoDepthMapContainer& Previous() const { return Before(1).depth.Empty() ? Current() : Before(1); }
  // Null when the frame is not there, or not any more.
  const ZoDepthMapContainer* Find(uint32_t frameId) const;

private:
  const ZoDepthMapContainer& Before(uint32_t frames) const { return m_frames[(m_nCurrent + Length - frames) % Length]; }

  int m_nResolution;
  ShiftTables m_tables;
  WorldPointConverter m_converter;
  std::array<Array2D<uint16_t>, Length> m_depthMaps;
  Array2D<uint16_t> m_shiftMap;
  std::array<ZoDepthMapContainer, Length> m_frames;  // a ring
  uint32_t m_nCurrent = 0;
};
