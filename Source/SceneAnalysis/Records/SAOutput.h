#pragma once

#include <array>

#include "SceneAnalysis/Floor/FloorPlane.h"
#include "SceneAnalysis/Records/AlgoOutput.h"
#include "SensorUtilities/Geometry/Box3D.h"

// The scene analysis of a recording: for each frame the floor, the user ids and a box around all users.
class SAOutput : public AlgoOutput {
public:
  SAOutput() : AlgoOutput("120611", "sa") {}

  // The floor as a plane of shifts over the pixels; all 0 for none.
  void WriteFrame(uint32_t number, ConstMap labels, const ShiftPlane& floor, const Box3D<int>& usersBox);

  // The frame that was read last. Recordings of the first version have only labels.
  const std::array<double, 3>& Floor() const { return m_floor; }
  const Array2D<uint16_t>& Labels() const { return m_labels; }
  const Box3D<int>& UsersBox() const { return m_usersBox; }

private:
  bool IsKnown(const std::string& name) const override;
  bool GetFrame() override;
  void Clear() override;

  std::array<double, 3> m_floor{};
  Array2D<uint16_t> m_labels;
  Box3D<int> m_usersBox;
};
