/*
 * Checks that copied maps keep their own memory over a change of size and that clearing leaves
 * lent pixels untouched.
 */
#include "SensorUtilities/Frames/MapMetaData.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

TEST(MapMetaDataTest, ACopyHasAMapOfItsOwn) {
  std::vector<XnDepthPixel> pixels(640 * 480, 7);
  xn::DepthMetaData source;
  ASSERT_EQ(XN_STATUS_OK, source.ReAdjust(640, 480, pixels.data()));
  source.FrameID() = 1;
  source.ZRes() = 10001;

  xn::DepthMetaData target;
  CopyDepthMetaData(target, source, 640, 480);
  EXPECT_NE(pixels.data(), target.Data());
  const XnDepthPixel* buffer = target.Data();

  // The size differs, so the whole metadata is copied again; 320x240 fits in the memory allocated
  // for 640x480.
  CopyDepthMetaData(target, source, 320, 240);
  EXPECT_EQ(buffer, target.Data()) << "a smaller map stays in the same memory";
  EXPECT_EQ(320u, target.XRes());
  EXPECT_EQ(240u, target.FullYRes());
  EXPECT_EQ(10001, target.ZRes());

  source.FrameID() = 2;
  source.Timestamp() = 33;
  // With the size unchanged this value must not reach the target, unlike the two above.
  source.ZRes() = 5;
  CopyDepthMetaData(target, source, 320, 240);
  EXPECT_EQ(2u, target.FrameID());
  EXPECT_EQ(33u, target.Timestamp());
  EXPECT_EQ(10001, target.ZRes()) << "only what changes with each frame";
}

TEST(MapMetaDataTest, ClearingLeavesBorrowedLabelsAlone) {
  xn::SceneMetaData labels;
  EXPECT_EQ(XN_STATUS_NULL_INPUT_PTR, ClearLabelMap(labels));

  // The const vector is lent to the map without a copy, so a write through the map would show in
  // its last element.
  const std::vector<XnLabel> borrowed(80 * 60, 3);
  ASSERT_EQ(XN_STATUS_OK, labels.ReAdjust(80, 60, borrowed.data()));
  EXPECT_EQ(XN_STATUS_OK, ClearLabelMap(labels));
  EXPECT_EQ(3, borrowed.back());
  EXPECT_EQ(std::vector<XnLabel>(80 * 60), std::vector<XnLabel>(labels.Data(), labels.Data() + 80 * 60));
}

}  // namespace
