#include "Research/NewFeatureExtraction/Torso/TorsoSlices.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Geometry/Angles.h"

namespace {

// Points between two angles of an ellipse of 160 x 90 mm that is turned in the plane of x and z. The front is at 270.
SlicePoints Arc(const XnPoint3D& center, float turnDegrees, int fromDegrees = 190, int toDegrees = 350) {
  const float turn = ToRadians(turnDegrees);
  const XnVector3D major{std::cos(turn), 0, std::sin(turn)}, minor{-major.Z, 0, major.X};
  SlicePoints slice;
  for (int degrees = fromDegrees; degrees <= toDegrees; degrees += 2) {
    const float angle = ToRadians(static_cast<float>(degrees));
    slice.Add(center + 160 * std::cos(angle) * major + 90 * std::sin(angle) * minor);
  }
  return slice;
}

TEST(TorsoSlicesTest, AParabolaGivesItsApex) {
  SlicePoints slice;
  for (const float x : {-120.0f, -40.0f, 30.0f, 70.0f, 160.0f})
    slice.Add({x, 0, 0.003f * x * x - 85});
  const TorsoSlice fitted = FitFrontParabola(slice);
  EXPECT_NEAR(fitted.frontRadius, 85, 0.01);
  EXPECT_EQ(fitted.halfWidth, 140);
  EXPECT_EQ(fitted.backRadius, 100);
  EXPECT_EQ(FitFrontParabola(Arc({0, 0, 200}, 0)).frontRadius, 0) << "behind the axis";
}

TEST(TorsoSlicesTest, AnEllipseGivesWhereItCrossesTheAxis) {
  for (const auto& [center, turn] :
       {std::pair{XnPoint3D{0, 0, 0}, 0.0f}, {{40, 0, -10}, 20.0f}, {{40, 0, 15}, -20.0f}}) {
    const SlicePoints slice = Arc(center, turn);
    const XnPoint3D onAxis = std::ranges::min(slice.points, {}, [](const XnPoint3D& p) { return std::abs(p.X); });
    const TorsoSlice fitted = FitSliceEllipse(slice, 1, 0);
    EXPECT_NEAR(fitted.frontRadius, -onAxis.Z, 2) << turn;
    EXPECT_EQ(fitted.halfWidth, slice.HalfWidth());
    EXPECT_NEAR(FitSliceEllipse(slice, 0.5f, 0).frontRadius, fitted.frontRadius / 2, 1e-3);
  }
}

TEST(TorsoSlicesTest, PointsThatDoNotTellTheFrontGiveAnEmptySlice) {
  SlicePoints slice;
  for (const float x : {33.3f, -33.3f}) {
    EXPECT_EQ(FitFrontParabola(slice).halfWidth, 0);
    EXPECT_EQ(FitSliceEllipse(slice, 1, 0).halfWidth, 0);
    slice.Add({x, 0, -50});
  }
  EXPECT_EQ(FitFrontParabola(slice).halfWidth, 0);
  EXPECT_EQ(FitSliceEllipse(Arc({200, 0, 0}, 0), 1, 0).halfWidth, 0) << "beside the axis";
  EXPECT_EQ(FitSliceEllipse(Arc({0, 0, 0}, 0, 90, 200), 1, 0).halfWidth, 0) << "far before the points";
}

TEST(TorsoSlicesTest, OnlySingleGapsAreFilled) {
  std::vector<TorsoSlice> slices = {{}, {100, 50, 100}, {}, {120, 70, 100}, {}, {}, {90, 40, 100}};
  FillInRadii(slices);
  EXPECT_EQ(slices[2].halfWidth, 110);
  EXPECT_EQ(slices[2].frontRadius, 60);
  EXPECT_EQ(slices[2].backRadius, 100);
  for (const int empty : {0, 4, 5})
    EXPECT_EQ(slices[empty].halfWidth, 0);
}

}  // namespace
