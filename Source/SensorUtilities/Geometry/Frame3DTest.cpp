#include "SensorUtilities/Geometry/Frame3D.h"

#include <gtest/gtest.h>

namespace {

TEST(Frame3DTest, FixedPointRoundsHalvesUp) {
  const Frame3DFP frame = FrameToFixedPoint({{-1.5f, 1.5f, 2000.4f}, {{0.5f, -0.00006f, 0, 0, 1, 0, 0, 0, -1}}});
  EXPECT_EQ(frame.origin, (Vector3DFP{-1, 2, 2000}));
  EXPECT_EQ(frame.orientation, (std::array<int32_t, 9>{2048, 0, 0, 0, 4096, 0, 0, 0, -4096}));
  EXPECT_EQ(FrameToFixedPoint(Frame3D()).orientation, Frame3DFP().orientation);
}

}  // namespace
