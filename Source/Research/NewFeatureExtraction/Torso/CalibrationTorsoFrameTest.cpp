/*
 * Builds a flat outline of four corners with a known heading and puts a head above it with a known
 * lean. The frame computed from them must show the same axes.
 */
#include "Research/NewFeatureExtraction/Torso/CalibrationTorsoFrame.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Geometry/Angles.h"

namespace {

TEST(CalibrationTorsoFrameTest, TheOutlineGivesTheHeadingAndTheHeadTheLean) {
  constexpr XnPoint3D Center{300, 100, 2500};
  constexpr XnVector3D Upright{0, 1, 0};
  for (const auto& [headingDegrees, leanDegrees] : {std::pair{0.0f, 0.0f}, {30, 0}, {0, 15}, {-20, -10}}) {
    SCOPED_TRACE(testing::Message() << headingDegrees << ' ' << leanDegrees);
    const float heading = ToRadians(headingDegrees), lean = ToRadians(leanDegrees);
    const XnVector3D across{std::cos(heading), 0, std::sin(heading)};
    // At heading 0 the cross product is +Z, so a positive lean moves the head away from the
    // camera.
    const XnVector3D up = std::cos(lean) * Upright + std::sin(lean) * Cross(across, Upright);
    LineFitAccumulator outline;
    // The corners stay upright whatever the lean, so only the head can reveal it.
    for (const float x : {-150.0f, 150.0f})
      for (const float y : {-250.0f, 250.0f})
        outline.AddPoint(Center + x * across + y * Upright);

    const XnPoint3D head = Center + 500 * up;
    const Frame3D frame = ComputeCalibrationTorsoFrame(outline, head, {}, 0);
    EXPECT_LT(Distance3(frame.Axis(0), across), 1e-3);
    EXPECT_LT(Distance3(frame.Axis(1), up), 1e-3);
    // The default body puts the torso's center 475 mm below the head, not at the outline's mean,
    // which is 500 mm below.
    EXPECT_LT(Distance3(frame.ToLocal(head), {0, 475, 0}), 0.1);
  }
}

}  // namespace
