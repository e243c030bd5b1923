#pragma once

#include "SceneAnalysis/Records/AlgoOutput.h"

// A map for each frame, such as the parts of one user's body.
class BSOutput : public AlgoOutput {
public:
  BSOutput() : AlgoOutput("020511", "bs") {}

  void WriteFrame(uint32_t number, ConstMap map) {
    BeginFrame();
    PutMap(map);
    EndFrame(number);
  }

  const Array2D<uint16_t>& Map() const { return m_map; }  // of the frame that was read last

private:
  bool GetFrame() override { return GetMap(m_map); }
  void Clear() override { m_map.Fill(0); }

  Array2D<uint16_t> m_map;
};
