/*
 * Renders a tilted plane into a depth map, spoils a few pixels and checks that samples on the
 * plane get its normal while those at borders, edges or another user get zero.
 */
#include "Research/NewFeatureExtraction/Torso/DepthNormals.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Geometry/Vector3.h"

namespace {

TEST(DepthNormalsTest, PointAtTheCameraExceptAtEdges) {
  const WorldPointConverter converter(160, 120, 0.1042f, 120, 10000);
  const XnVector3D normal = Normalize3({0.5f, -0.3f, -1});
  Array2D<uint16_t> depth(120, 160), labels(120, 160, 1);
  // Each pixel's ray is cut with the plane through (0, 0, 2000).
  for (int y = 0; y < 120; ++y)
    for (int x = 0; x < 160; ++x)
      depth(x, y) = ToFixedPoint(2000 * normal.Z / Dot(normal, converter.PixelToWorld(x, y, 1)), 0);
  depth(52, 50) = 0;
  // Two pixels below the sample at (60, 60), and 1 mm over the permitted step.
  depth(60, 62) = depth(60, 60) + 81;
  labels(70, 70) = 2;
  MultiResLevel level;
  level.depth = depth;
  level.labels = labels;
  level.converter = &converter;

  DepthSampleArray samples;
  // The first three must get the normal, (2, 2) being the outermost corner that can; the others
  // must not.
  for (const Pixel pixel : {Pixel{80, 60}, {2, 2}, {100, 20}, {1, 60}, {80, 118}, {50, 50}, {60, 60}, {70, 70}})
    samples.push_back({pixel, {}, 32, {1, 1, 1}});
  ComputeDepthMapNormals(level, 1, samples);
  for (size_t i = 0; i < samples.size(); ++i)
    EXPECT_LT(Distance3(ToFloat(samples[i].normalQ12, 12), i < 3 ? normal : XnVector3D{0, 0, 0}), i < 3 ? 0.04 : 1e-9)
        << i;
}

}  // namespace
