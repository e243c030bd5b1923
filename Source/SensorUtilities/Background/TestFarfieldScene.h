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
      : m_width(ResolutionWidths[resolution]),
        m_height(ResolutionHeights[resolution]),
        m_converter(m_width, m_height, static_cast<float>(Simulation::Device::ZeroPlanePixelSize),
                    Simulation::Device::ZeroPlaneDistance, Simulation::Device::MaxDepth) {
    for (Maps& maps : m_maps)
      maps = {Array2D<uint16_t>(m_height, m_width), Array2D<uint16_t>(m_height, m_width)};
  }

  // Everything that is drawn stays until something else is drawn over it. 0 is no depth.
  void Draw(const Rect2D& box, int depth) { m_drawing.Fill(box, static_cast<uint16_t>(depth)); }
  void Fill(int depth) { Draw(Whole(), depth); }
  Rect2D Whole() const { return Rect2D::Whole(m_width, m_height); }
  Array2D<uint16_t>& Drawing() { return m_drawing; }

  // The next frame of the camera, a thirtieth of a second later.
  FarfieldFrame Next() {
    std::rotate(m_maps.begin(), m_maps.end() - 1, m_maps.end());
    Maps& now = m_maps[0];
    FarfieldFrame frame;
    for (int y = 0; y < m_height; ++y) {
      for (int x = 0; x < m_width; ++x) {
        const uint16_t depth = m_drawing(x, y);
        now.depth(x, y) = depth;
        now.shift(x, y) = ToShift(depth);
        if (depth != 0) frame.validRect.Add(x, y);
      }
    }
    m_timestamp += 33333;
    frame.timestamp = m_timestamp;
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
  struct Maps {
    Array2D<uint16_t> depth, shift;
  };

  int m_width;
  int m_height;
  WorldPointConverter m_converter;
  std::vector<uint16_t> m_shiftToDepth = Simulation::Device::ShiftToDepth();
  std::vector<uint16_t> m_depthToShift = Simulation::Device::DepthToShift();
  Array2D<uint16_t> m_drawing{m_height, m_width};
  std::array<Maps, 3> m_maps;
  XnUInt64 m_timestamp = 0;
};
