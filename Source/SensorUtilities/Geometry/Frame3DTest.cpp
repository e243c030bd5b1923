/*
 * Checks the rounding of FrameToFixedPoint, then follows one point of a moving body through
 * Frame3D and Frame3DFP, which must agree.
 */
#include "SensorUtilities/Geometry/Frame3D.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

TEST(Frame3DTest, FixedPointRoundsHalvesUp) {
  // -1.5 becomes -1 and 1.5 becomes 2; -0.00006 * 4096 is about -0.25, which becomes 0.
  const Frame3DFP frame = FrameToFixedPoint({{-1.5f, 1.5f, 2000.4f}, {{0.5f, -0.00006f, 0, 0, 1, 0, 0, 0, -1}}});
  EXPECT_EQ(frame.origin, (Vector3DFP{-1, 2, 2000}));
  EXPECT_EQ(frame.orientation, (std::array<int32_t, 9>{2048, 0, 0, 0, 4096, 0, 0, 0, -4096}));
  EXPECT_EQ(FrameToFixedPoint(Frame3D()).orientation, Frame3DFP().orientation);
}

TEST(Frame3DTest, APointOfABodyMovesWithIt) {
  // A quarter turn about Z: the local point turns to (-200, 10, -30), and the origin takes it to
  // (-100, 210, 1970).
  const Frame3D before{{100, 200, 2000}, FromColumns({0, 1, 0}, {-1, 0, 0}, {0, 0, 1})};
  const Frame3D now{{-300, 0, 2500}, RotationAboutAxis({0.6f, 0, 0.8f}, 0.7f)};
  const XnPoint3D local{10, 200, -30}, world{-100, 210, 1970};
  EXPECT_EQ(before.ToWorld(local), world);
  EXPECT_EQ(before.ToLocal(world), local);
  EXPECT_LT(Distance3(TransformFrameToLocal(now, before).ToWorld(world), now.ToWorld(local)), 0.01);

  const Frame3DFP beforeFP = FrameToFixedPoint(before);
  EXPECT_EQ(beforeFP.ToWorld(Truncate(local)), Truncate(world));
  EXPECT_EQ(beforeFP.ToLocal(Truncate(world)), Truncate(local));
  const Vector3DFP moved = ComposeFramesFixedPoint(FrameToFixedPoint(now), beforeFP).ToWorld(Truncate(world));
  // One Q12 step is 1/4096, about half a millimetre at a distance of 2000, so the match cannot be
  // exact.
  EXPECT_LT(Distance3(ToFloat(moved), now.ToWorld(local)), 2);
}

}  // namespace
