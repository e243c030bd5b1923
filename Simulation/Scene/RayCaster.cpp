/*
 * Finds for the pixels of a tilted camera which surface lies nearest, by sending a ray through
 * each pixel that a shape may cover. Rays go 1 forwards along the camera's axis, so the factor
 * that takes a ray to a surface is the depth itself. The constructor empties the pictures and
 * works out the camera's axes. Boxes, spheres and tubes get their range of pixels from AreaOf and
 * pass what they hit to Draw, which keeps the nearer surface and its label. Walls go over the
 * whole picture and compare for themselves.
 */
#include "Simulation/Scene/RayCaster.h"

#include <algorithm>
#include <cmath>

#include "Simulation/Scene/DeviceModel.h"
#include "Simulation/Scene/Vector.h"

namespace Simulation {
namespace {

constexpr float NearPlane = 1;  // mm: what reaches closer to the camera may cover the whole picture

// The depth at which a ray from the origin enters a box, infinity when it misses the box.
float DepthOfBox(XnPoint3D low, XnPoint3D high, XnPoint3D ray) {
  // The ray is inside the box while it is between all three pairs of faces, from the last entry to
  // the first exit. Starting at NearPlane, a box around the camera is met at 1 mm.
  float enter = NearPlane;
  float leave = INFINITY;
  const auto cut = [&](float from, float to, float direction) {
    const float first = from / direction;
    const float second = to / direction;
    enter = std::max(enter, std::min(first, second));
    leave = std::min(leave, std::max(first, second));
  };
  cut(low.X, high.X, ray.X);
  cut(low.Y, high.Y, ray.Y);
  cut(low.Z, high.Z, ray.Z);
  return enter < leave ? enter : INFINITY;
}

}  // namespace

RayCaster::RayCaster(const Camera& camera, std::vector<float>& nearnessPicture, std::vector<uint16_t>& labelPicture)
    : width(camera.columns),
      height(camera.rows),
      pixelSize(static_cast<float>(2 * std::tan(Device::HorizontalView / 2) / camera.columns)),
      nearness(nearnessPicture),
      labels(labelPicture),
      m_position{0, camera.height, 0} {
  // A nearness of 0 is infinitely far, so whatever is in front of the camera beats it.
  nearness.assign(static_cast<size_t>(width) * height, 0.0f);
  labels.assign(nearness.size(), 0);
  const float sinePan = std::sin(camera.pan * Degrees);
  const float cosinePan = std::cos(camera.pan * Degrees);
  const float sinePitch = std::sin(camera.pitch * Degrees);
  const float cosinePitch = std::cos(camera.pitch * Degrees);
  // Three unit vectors at right angles, so products with them turn a direction into the camera's
  // view. Without pan and pitch they are the room's own axes; a positive pitch lowers m_ahead.
  m_right = {cosinePan, 0, -sinePan};
  m_up = {sinePan * sinePitch, cosinePitch, cosinePan * sinePitch};
  m_ahead = {sinePan * cosinePitch, -sinePitch, cosinePan * cosinePitch};
}

XnPoint3D RayCaster::ToCamera(XnPoint3D room) const {
  return Rotated(room - m_position);
}

XnPoint3D RayCaster::Rotated(XnPoint3D direction) const {
  return {Dot(direction, m_right), Dot(direction, m_up), Dot(direction, m_ahead)};
}

void RayCaster::DrawWall(XnPoint3D normal, XnPoint3D point) {
  const float distance = Dot(normal, point - m_position);
  // The camera stands on the wall or beyond it.
  if (distance <= 0) return;
  // A point at depth d on a ray lies on the wall when d times normal * ray is the distance, so 1 /
  // d is slope * ray. The back wall at 4400 gives 1 / 4400 for the whole picture of a level
  // camera. Rays that lead away from a wall get a negative value, which the maximum drops.
  const XnPoint3D slope = Rotated(normal) * (1 / distance);
  for (int y = 0; y < height; ++y) {
    float* row = &nearness[static_cast<size_t>(y) * width];
    const float start = slope.Z + slope.Y * Row(y);
    for (int x = 0; x < width; ++x)
      row[x] = std::max(row[x], start + slope.X * Column(x));
  }
}

void RayCaster::DrawBox(const Box& box) {
  // Relative to the camera but still along the room's axes, where the faces are level with the
  // axes and DepthOfBox can cut them one by one.
  const XnPoint3D low = XnPoint3D{box.x - box.width / 2, box.bottom, box.z - box.depth / 2} - m_position;
  const XnPoint3D high = low + XnPoint3D{box.width, box.height, box.depth};
  Area area;
  // The bits of i choose the corner. One corner behind NearPlane is enough to make the area the
  // whole picture.
  for (int i = 0; i < 8; ++i) {
    const XnPoint3D corner = {i & 1 ? low.X : high.X, i & 2 ? low.Y : high.Y, i & 4 ? low.Z : high.Z};
    area.Add(AreaOf(Rotated(corner), 0));
  }
  for (int y = area.top; y < area.bottom; ++y) {
    const XnPoint3D start = m_ahead + m_up * Row(y);
    // A miss gives 1 / INFINITY, which is 0 and never passes Draw.
    for (int x = area.left; x < area.right; ++x)
      Draw(x, y, 1 / DepthOfBox(low, high, start + m_right * Column(x)), 0);
  }
}

void RayCaster::DrawCapsule(const Capsule& capsule, uint16_t label) {
  const XnPoint3D from = ToCamera(capsule.from);
  const XnPoint3D to = ToCamera(capsule.to);
  DrawSphere(from, capsule.radius, label);
  DrawSphere(to, capsule.radius, label);
  DrawTube(from, to, capsule.radius, label);
}

// Spheres and tubes take the ray's distance from their middle from a cross product, which stays exact far away.
void RayCaster::DrawSphere(XnPoint3D center, float radius, uint16_t label) {
  const Area area = AreaOf(center, radius);
  for (int y = area.top; y < area.bottom; ++y) {
    const float slope = Row(y);
    for (int x = area.left; x < area.right; ++x) {
      const XnPoint3D ray = {Column(x), slope, 1};
      const XnPoint3D miss = Cross(ray, center);
      const float square = Dot(ray, ray);
      // The cross product is as long as the ray times the distance of the center from it, so both
      // sides are scaled by square. For a center 2000 ahead and a radius of 100, the middle ray
      // has inside = 10000 and a nearness of 1 / (2000 - 100).
      const float inside = radius * radius * square - Dot(miss, miss);
      if (inside > 0) Draw(x, y, square / (Dot(ray, center) - std::sqrt(inside)), label);
    }
  }
}

void RayCaster::DrawTube(XnPoint3D from, XnPoint3D to, float radius, uint16_t label) {
  Area area = AreaOf(from, radius);
  area.Add(AreaOf(to, radius));
  const float length = Length(to - from);
  // When both ends are the same this becomes NaN, the comparisons below fail and only the spheres
  // are seen.
  const XnPoint3D axis = (to - from) * (1 / length);
  const XnPoint3D side = Cross(axis, from);
  const float start = Dot(axis, from);
  for (int y = area.top; y < area.bottom; ++y) {
    const float slope = Row(y);
    for (int x = area.left; x < area.right; ++x) {
      const XnPoint3D ray = {Column(x), slope, 1};
      const float along = Dot(axis, ray);
      // The squared part of the ray across the axis. It is 0 for a ray along the axis, but then
      // inside isn't positive and the division is never reached.
      const float square = Dot(ray, ray) - along * along;
      const float miss = Dot(side, ray);
      const float inside = radius * radius * square - miss * miss;
      if (inside <= 0) continue;
      const float depth = (Dot(ray, from) - along * start - std::sqrt(inside)) / square;
      // How far along the axis the hit lies. Beyond the ends the spheres take over.
      const float place = depth * along - start;
      if (place > 0 && place < length) Draw(x, y, 1 / depth, label);
    }
  }
}

void RayCaster::Draw(int x, int y, float near, uint16_t label) {
  const size_t i = static_cast<size_t>(y) * width + x;
  // Of equally near surfaces the first one stays. A nearer box brings label 0 and so hides the
  // person behind it.
  if (near <= nearness[i]) return;
  nearness[i] = near;
  labels[i] = label;
}

void RayCaster::Area::Add(const Area& other) {
  // A new Area, with INT_MAX and 0, takes on the other's bounds here.
  left = std::min(left, other.left);
  right = std::max(right, other.right);
  top = std::min(top, other.top);
  bottom = std::max(bottom, other.bottom);
}

// The pixels that can show a ball; all of them when it reaches behind the camera.
RayCaster::Area RayCaster::AreaOf(XnPoint3D center, float radius) const {
  const float front = center.Z - radius;
  const float back = center.Z + radius;
  if (front < NearPlane) return {0, width, 0, height};
  // Of the cube around the ball, the front is seen farther from the middle of the picture than the back.
  const auto low = [&](float offset) { return offset / (offset < 0 ? front : back) / pixelSize; };
  // A ball at X = -300, Z = 2000 with radius 100 starts at -400 / 1900, which is 121.2 pixels left
  // of the middle, so at column 198 of 640.
  const auto high = [&](float offset) { return offset / (offset > 0 ? front : back) / pixelSize; };
  const auto pixel = [](int middle, float offset, int limit) {
    return std::clamp(middle + static_cast<int>(std::floor(offset)), 0, limit);
  };
  // Rows count downwards while Y points up, so the top comes from the highest Y. The added 1 is
  // there because right and bottom are outside.
  return {pixel(width / 2, low(center.X - radius), width), pixel(width / 2, high(center.X + radius) + 1, width),
          pixel(height / 2, -high(center.Y + radius), height), pixel(height / 2, 1 - low(center.Y - radius), height)};
}

}  // namespace Simulation
