#pragma once

#include <cstdint>
#include <vector>

#include "Simulation/Scene/Body.h"
#include "Simulation/Scene/SyntheticScene.h"

namespace Simulation {

// Draws surfaces into a picture, in any order: the nearest one is seen. It holds 1 / depth: for a plane that is linear
// in row and column.
class RayCaster {
public:
  // Makes both pictures as large as the camera's and empty.
  RayCaster(const Camera& camera, std::vector<float>& nearness, std::vector<uint16_t>& labels);

  void DrawWall(XnPoint3D normal, XnPoint3D point);  // of a room around the camera; the normal points away from it
  void DrawBox(const Box& box);
  void DrawCapsule(const Capsule& capsule, uint16_t label);

  XnPoint3D ToCamera(XnPoint3D room) const;  // a point
  XnPoint3D Rotated(XnPoint3D room) const;   // a direction

  int width;
  int height;
  float pixelSize;               // at a distance of 1
  std::vector<float>& nearness;  // 1 / mm, 0 where there is nothing
  std::vector<uint16_t>& labels;

private:
  // A part of the picture; right and bottom are outside.
  struct Area {
    void Add(const Area& other);
    int left = INT_MAX;
    int right = 0;
    int top = INT_MAX;
    int bottom = 0;
  };
  Area AreaOf(XnPoint3D center, float radius) const;
  void DrawSphere(XnPoint3D center, float radius, uint16_t label);
  void DrawTube(XnPoint3D from, XnPoint3D to, float radius, uint16_t label);
  void Draw(int x, int y, float near, uint16_t label);
  float Column(int x) const { return static_cast<float>(x - width / 2) * pixelSize; }
  float Row(int y) const { return static_cast<float>(height / 2 - y) * pixelSize; }

  XnPoint3D m_position;
  // The camera's axes in the room.
  XnPoint3D m_right;
  XnPoint3D m_up;
  XnPoint3D m_ahead;
};

}  // namespace Simulation
