#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "SensorUtilities/Background/FarfieldFrame.h"
#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"
#include "Simulation/Scene/DeviceModel.h"

// For tests and benchmarks of the background model: depth maps drawn from boxes, in the form that the model takes.
class TestFarfieldScene {
public:
  explicit TestFarfieldScene(int resolution)
      : m_nWidth(ResolutionWidths[resolution]),
        m_nHeight(ResolutionHeights[resolution]),
        m_converter(m_nWidth, m_nHeight, static_cast<float>(Simulation::Device::ZeroPlanePixelSize),
                    Simulation::Device::ZeroPlaneDistance, Simulation::Device::MaxDepth) {
    for (Maps& maps : m_maps)
      maps = {Array2D<uint16_t>(m_nHeight, m_nWidth), Array2D<uint16_t>(m_nHeight, m_nWidth)};
  }

  // Everything that is drawn stays until something else is drawn over it. 0 is no depth.
  void Draw(const Rect2D& box, int depth) { m_drawing.Fill(box, static_cast<uint16_t>(depth)); }
  void Fill(int depth) { Draw(Whole(), depth); }
  Rect2D Whole() const { return Rect2D::Whole(m_nWidth, m_nHeight); }
  Array2D<uint16_t>& Drawing() { return m_drawing; }

  // The next frame of the camera, a thirtieth of a second later.
  FarfieldFrame Next() {
    std::rotate(m_maps.begin(), m_maps.end() - 1, m_maps.end());
    Maps& now = m_maps[0];
    FarfieldFrame frame;
    for (int y = 0; y < m_nHeight; ++y) {
      for (int x = 0; x < m_nWidth; ++x) {
        const uint16_t depth = m_drawing(x, y);
        now.depth(x, y) = depth;
        now.shift(x, y) = ToShift(depth);
        if (depth != 0) frame.validRect.Add(x, y);
      }
    }
    m_nTimestamp += 33333;
    frame.timestamp = m_nTimestamp;
    frame.depth = now.depth;
    frame.previousDepth = m_maps[1].depth;
    for (int back = 0; back < 3; ++back)
      frame.shift[back] = m_maps[back].shift;
    return frame;
  }

  uint16_t ToShift(int depth) const { return depth == 0 ? uint16_t{0} : m_depthToShift[depth]; }
  const WorldPointConverter& Converter() const { return m_converter; }
  const std::vector<uint16_t>& ShiftToDepth() const { return m_shiftToDepth; }

private:
  // What the camera sees of the room, in both units.
  struct Maps {
    Array2D<uint16_t> depth, shift;
  };

  int m_nWidth;
  int m_nHeight;
  WorldPointConverter m_converter;
  std::vector<uint16_t> m_shiftToDepth = Simulation::Device::ShiftToDepth();
  std::vector<uint16_t> m_depthToShift = Simulation::Device::DepthToShift();
  Array2D<uint16_t> m_drawing{m_nHeight, m_nWidth};
  std::array<Maps, 3> m_maps;
  XnUInt64 m_nTimestamp = 0;
};
