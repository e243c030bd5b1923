#pragma once

#include <cmath>

#include "SensorUtilities/Geometry/FixedPoint.h"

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
constexpr ImagePoint operator-(ImagePoint a) {
  return {-a.x, -a.y};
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
// The unit vector of the same direction; (1, 0) when there is no direction.
inline ImagePoint Normalized(ImagePoint a) {
  const float length = Length(a);
  return length <= 1e-8f ? ImagePoint{1, 0} : a * (1 / length);
}

// A segment in the image.
struct Segment2D {
  ImagePoint start;
  ImagePoint end;

  // A unit vector; (0, 0) when the segment has no length.
  ImagePoint GetDirection() const {
    const float length = Length(end - start);
    return (end - start) * (length > 0 ? 1 / length : 0);
  }
};

// A pixel, which need not lie in the image; or a place or step in the image in a fixed-point format.
struct Pixel {
  int x = 0;
  int y = 0;
  constexpr bool operator==(const Pixel&) const = default;
};

constexpr Pixel operator+(Pixel a, Pixel b) {
  return {a.x + b.x, a.y + b.y};
}
constexpr Pixel operator-(Pixel a, Pixel b) {
  return {a.x - b.x, a.y - b.y};
}

constexpr Pixel Truncate(ImagePoint p) {
  return {Truncate(p.x), Truncate(p.y)};
}
inline Pixel ToFixedPoint(ImagePoint p, int fractionBits) {
  return {ToFixedPoint(p.x, fractionBits), ToFixedPoint(p.y, fractionBits)};
}
constexpr ImagePoint ToImagePoint(Pixel p) {
  return {static_cast<float>(p.x), static_cast<float>(p.y)};
}
