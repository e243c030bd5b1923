/*
 * Records frames through BodyLabelRecorder and reads them back with BSOutput, then checks that a
 * failure to open is reported a single time.
 */
#include "Research/NewFeatureExtraction/Records/BodyLabelRecorder.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Files/TestFolder.h"

namespace {

BodyLabelMap Labels(BodyLabel label, const Rect2D& box) {
  // The label fills the whole array and not just the box, so anything copied from outside the box
  // would show.
  return {QQQVGA, box, Array2D<BodyLabel>(60, 80, label)};
}

TEST(BodyLabelRecorderTest, RecordsBothMapsWithNothingButTheFramesBox) {
  const TestFolder folder;
  const Rect2D box{10, 20, 14, 21};
  {
    BodyLabelRecorder recorder(folder.Path("Algo"));
    // With an empty box the array may be empty too, as none of it is read.
    recorder.WriteRecordedFrame(7, {QQQVGA, {}, {}}, {QQQVGA, {}, {}});
    recorder.WriteRecordedFrame(8, Labels(BodyLabel::Unknown, box), Labels(BodyLabel::LLArm, box));
  }
  for (const auto& [name, label] : {std::pair{"AlgoInitial.ver1.bs", 10}, {"Algo.ver1.bs", 4}}) {
    SCOPED_TRACE(name);
    // 11 is what cells outside the box are recorded as.
    Array2D<uint16_t> expected(60, 80, 11);
    BSOutput recording;
    ASSERT_TRUE(recording.Play(name) && recording.ReadFrame());
    EXPECT_TRUE(std::ranges::equal(recording.Map(), expected));
    expected.Fill(box, label);
    ASSERT_TRUE(recording.ReadFrame());
    EXPECT_EQ(recording.FrameNumber(), 8u);
    EXPECT_TRUE(std::ranges::equal(recording.Map(), expected));
  }
}

TEST(BodyLabelRecorderTest, SaysOnceThatItCannotWrite) {
  // A name without a folder makes opening fail.
  BodyLabelRecorder recorder("Algo");
  const BodyLabelMap labels = Labels(BodyLabel::Head, {0, 0, 1, 1});
  // The second frame must pass without a message.
  for (const bool isFirst : {true, false}) {
    testing::internal::CaptureStderr();
    recorder.WriteRecordedFrame(1, labels, labels);
    EXPECT_EQ(testing::internal::GetCapturedStderr().find("Can't write Algo.ver1.bs") != std::string::npos, isFirst);
  }
}

}  // namespace
