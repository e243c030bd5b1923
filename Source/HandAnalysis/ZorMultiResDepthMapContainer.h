#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <vector>

#include "HandAnalysis/ZoDepthMapContainer.h"

// The current frame of a depth node at the resolution that suits the hands, and the frame before.
class ZorMultiResDepthMapContainer {
public:
  // Throws SensorError when the node lacks a conversion property or its maps have none of the hand resolutions.
  explicit ZorMultiResDepthMapContainer(const xn::DepthGenerator& depth);

  // The working resolution; the node's own at first.
  int Resolution() const { return m_nResolution; }
  void SetResolution(int resolution);

  // Takes in a frame, which must have the working resolution or a finer one. Only with shifts does Current() have a
  // shift map.
  void Update(const xn::DepthMetaData& frame, bool withShifts);

  const ZoDepthMapContainer& Current() const { return m_current; }

  // The current frame at a resolution up to the working one, depth only.
  ZoDepthMapContainer Level(int resolution);

  // Makes the current frame the previous one. There is no current frame until the next update.
  void KeepAsPrevious();
  void ForgetPrevious() { m_previous = ZoDepthMapContainer(); }
  const ZoDepthMapContainer& Previous() const { return m_previous; }  // with empty maps when there is none

private:
  // The memory behind the views of one frame.
  struct Maps {
    Array2D<uint16_t> depth;
    Array2D<uint16_t> shift;
  };

  XnNodeHandle m_hNode;
  ShiftTables m_tables;
  std::vector<WorldPointConverter> m_converters;  // by resolution, from the lowest one
  int m_nResolution;
  Maps m_currentMaps;
  Maps m_previousMaps;
  Array2D<uint16_t> m_levelMap;
  ZoDepthMapContainer m_current;
  ZoDepthMapContainer m_previous;
};
