#pragma once

#include <cmath>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Maps/Rect2D.h"

// A place in the image, between the pixels too.
struct ImagePoint {
  float x = 0;  // column
  float y = 0;  // row
};

constexpr ImagePoint operator+(ImagePoint a, ImagePoint b) {
  return {a.x + b.x, a.y + b.y};
}
constexpr ImagePoint operator-(ImagePoint a, ImagePoint b) {
  return {a.x - b.x, a.y - b.y};
}
constexpr ImagePoint operator*(ImagePoint a, float k) {
  return {a.x * k, a.y * k};
}
constexpr float Dot(ImagePoint a, ImagePoint b) {
  return a.x * b.x + a.y * b.y;
}
inline float Length(ImagePoint a) {
  return std::sqrt(Dot(a, a));
}
// (1, 0) when there is no direction.
inline ImagePoint Normalized(ImagePoint a) {
  const float length = Length(a);
  return length <= 1e-8f ? ImagePoint{1, 0} : a * (1 / length);
}

// The pixels up to this distance to every side.
inline Rect2D SquareAround(ImagePoint center, float distance) {
  return {static_cast<int>(center.x - distance), static_cast<int>(center.y - distance),
          static_cast<int>(center.x + distance), static_cast<int>(center.y + distance)};
}

// 0 outside the map.
inline int DepthAt(const ZoDepthMapContainer& frame, ImagePoint p) {
  return frame.DepthAt(static_cast<int>(p.x), static_cast<int>(p.y));
}
inline ImagePoint ToImage(const ZoDepthMapContainer& frame, const XnPoint3D& position) {
  const XnPoint3D p = frame.converter->RealWorldToProjective(position);
  return {p.X, p.Y};
}
// What is seen at a place, when it has this depth.
inline XnPoint3D ToWorld(const ZoDepthMapContainer& frame, ImagePoint p, int depth) {
  return frame.converter->ProjectiveToRealWorld(p.x, p.y, static_cast<float>(depth));
}
inline XnPoint3D ToWorld(const ZoDepthMapContainer& frame, int x, int y, int depth) {
  return ToWorld(frame, {static_cast<float>(x), static_cast<float>(y)}, depth);
}
