#pragma once

#include <vector>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

// For unit tests: a flat shape that faces the camera. It is all within a radius of a line, in mm.
struct CutOut {
  ImagePoint from, to;  // x to the right, y up
  float radius;
  float depth = 3000;
  bool isUser = true;
};

// The frame that shows these shapes before a wall, each painted over the ones before it.
inline TrackerFrame ShowCutOuts(TestTrackerScene& test, const std::vector<CutOut>& shapes) {
  constexpr uint16_t WallMm = 4400;
  const WorldPointConverter& converter = *test.levels[QVGA].converter;
  const int width = converter.Width(), count = width * converter.Height();
  std::vector<uint16_t> depth(count, WallMm), labels(count, 0);
  for (const CutOut& shape : shapes) {
    const ImagePoint line = shape.to - shape.from;
    for (int i = 0; i < count; ++i) {
      const XnPoint3D point = converter.PixelToWorld(i % width, i / width, static_cast<int>(shape.depth));
      const ImagePoint offset = ImagePoint{point.X, point.Y} - shape.from;
      const float share = std::clamp(Dot(offset, line) / std::max(Dot(line, line), 1.0f), 0.0f, 1.0f);
      if (Length(offset - line * share) > shape.radius) continue;
      depth[i] = static_cast<uint16_t>(shape.depth);
      labels[i] = shape.isUser ? TestTrackerScene::UserId : 0;
    }
  }
  return test.Show(depth, labels);
}

inline int CountNear(const std::vector<XnPoint3D>& points, const XnPoint3D& place, float distanceMm) {
  return static_cast<int>(
      std::ranges::count_if(points, [&](const XnPoint3D& point) { return Distance3(point, place) < distanceMm; }));
}
