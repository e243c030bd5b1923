/*
 * Draws balls and limbs into a depth map by intersecting each pixel's ray with them, and hands the
 * map out either as a finished frame or through a mock camera node. Drawing adds to what is there
 * until the scene is cleared. Frames point to the scene's tables and converter, so the scene must
 * outlive them.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "HandAnalysis/FrameLookup.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "Simulation/Scene/MockDepth.h"

// For unit tests: what a depth camera sees of balls and limbs in front of a wall.
//
//   TestDepthScene scene(160, 120);
//   scene.AddLimb({0, 0, 1500}, {0, -300, 1500}, 40);
//   const ZoDepthMapContainer frame = scene.Frame(1);
class TestDepthScene {
public:
  explicit TestDepthScene(int width = 160, int height = 120, int wallDepth = 2500)
      : m_camera(width, height),
        m_tables(m_camera.Node()),
        m_converter(width, height, m_camera.Node()),
        m_nWallDepth(static_cast<uint16_t>(wallDepth)),
        m_depth(height, width, m_nWallDepth) {}

  MockDepth& Camera() { return m_camera; }

  void Clear() { m_depth.Fill(m_nWallDepth); }

  void AddBall(const XnPoint3D& center, float radius) {
    const XnPoint3D middle = m_converter.RealWorldToProjective(center);
    // Twice the radius in pixels leaves room for the near side of the ball, which looks larger
    // than its middle; pixels that miss the ball are sorted out below.
    const Rect2D box = SquareAround({middle.X, middle.Y}, 2 * m_converter.LengthToPixels(center.Z, radius))
                           .ClippedTo(Rect2D::Whole(m_depth.Columns(), m_depth.Rows()));
    for (int y = box.minY; y <= box.maxY; ++y)
      for (int x = box.minX; x <= box.maxX; ++x) {
        // The nearer point of the ball on the pixel's ray.
        const XnVector3D ray = m_converter.ProjectiveToRealWorld(static_cast<float>(x), static_cast<float>(y), 1);
        // The ray has a depth of 1, so the smaller root of the quadratic is the depth itself. For
        // a ball of radius 60 at (0, 0, 1500) the middle ray gives a = 1, b = 1500 and a
        // discriminant of 3600, hence 1500 - 60 = 1440.
        const float a = SquaredLength(ray);
        const float b = Dot(ray, center);
        const float discriminant = b * b - a * (SquaredLength(center) - radius * radius);
        if (discriminant < 0) continue;
        const float depth = (b - std::sqrt(discriminant)) / a;
        // The nearest surface wins, so the order in which shapes are added doesn't matter.
        m_depth(x, y) = std::min(m_depth(x, y), static_cast<uint16_t>(depth));
      }
  }
  void AddLimb(const XnPoint3D& from, const XnPoint3D& to, float radius) {
    // Balls less than a quarter radius apart give a smooth limb: 300 mm at radius 40 makes 31
    // steps. The 1 avoids a division by zero when both ends coincide. The radius must be above
    // zero.
    const int steps = 1 + static_cast<int>(4 * Distance3(from, to) / radius);
    for (int i = 0; i <= steps; ++i)
      AddBall(from + (to - from) * (static_cast<float>(i) / static_cast<float>(steps)), radius);
  }

  Array2D<uint16_t>& Depth() { return m_depth; }

  // The frame at 30 frames a second, until the scene changes.
  ZoDepthMapContainer Frame(int frameId) {
    // The shifts are worked out anew at each call, so changes made through Depth() are included.
    m_shift.Resize(m_depth.Rows(), m_depth.Columns());
    for (int i = 0; i < m_depth.Count(); ++i)
      m_shift[i] = m_tables.DepthToShift(m_depth[i]);
    return {m_depth, m_shift, &m_tables, &m_converter, nullptr, static_cast<uint32_t>(frameId), frameId * 33333ll};
  }

  // The frame as the camera's node delivers it.
  const xn::DepthMetaData& MetaData(int frameId) {
    // The result refers to a member that the next call fills again.
    m_camera.Feed(frameId, std::vector<uint16_t>(m_depth.begin(), m_depth.end()));
    m_camera.Node().GetMetaData(m_metaData);
    return m_metaData;
  }

private:
  // Comes before the tables and the converter, as members are built in this order and both read
  // its node.
  MockDepth m_camera;
  ShiftTables m_tables;
  WorldPointConverter m_converter;
  uint16_t m_nWallDepth;
  Array2D<uint16_t> m_depth;
  Array2D<uint16_t> m_shift;
  xn::DepthMetaData m_metaData;
};
