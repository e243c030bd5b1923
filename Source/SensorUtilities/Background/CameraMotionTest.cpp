/*
 * Feeds CameraMotion made-up areas and times and checks which findings and states follow. The
 * constructor supplies a first frame without a test, so that Frame has an earlier time to measure
 * from; Frame then moves the clock on and makes the two calls of a frame in their order.
 */
#include "SensorUtilities/Background/CameraMotion.h"

#include <gtest/gtest.h>

namespace {

using Finding = CameraMotion::Finding;

constexpr int SquareMetre = 1'000'000;

class CameraMotionTest : public testing::Test {
protected:
  CameraMotionTest() {
    m_motion.AddBackground(0, 0);
    m_motion.UpdateWithoutTest(0);
  }

  Finding Frame(int foregroundGrowth, int receded = 0, int learned = 0) {
    m_nTime += m_nFrameTime;
    m_motion.AddBackground(receded, learned);
    return m_motion.Update(foregroundGrowth, m_nTime, m_bForegroundRaisesAlarm);
  }

  CameraMotion m_motion;
  XnUInt64 m_nTime = 0;
  XnUInt64 m_nFrameTime = 33333;
  bool m_bForegroundRaisesAlarm = true;
};

// What people do is slow: at 30 frames a second, 0.1 m2 and 0.067 m2 more for every frame it takes.
TEST_F(CameraMotionTest, PersonWhoWalksInIsNoCameraMotion) {
  // Fifteen frames fill the growth history. Their sum of 1.05 m2 stays just under the 1.1 m2
  // allowed for that long.
  for (int frame = 0; frame < 15; ++frame) {
    EXPECT_EQ(Frame(70'000), Finding::Nothing);
    EXPECT_FALSE(m_motion.IsSuspected()) << "frame " << frame;
  }
}

TEST_F(CameraMotionTest, MotionIsOverWithTheFirstQuietFrameAfterTwoAlarms) {
  EXPECT_EQ(Frame(SquareMetre), Finding::Nothing);
  EXPECT_TRUE(m_motion.IsSuspected());
  EXPECT_EQ(Frame(SquareMetre), Finding::Nothing);
  EXPECT_TRUE(m_motion.IsDetected());
  EXPECT_FALSE(m_motion.IsSuspected());
  EXPECT_EQ(m_motion.FramesBack(), 1);
  EXPECT_EQ(Frame(SquareMetre), Finding::Nothing);
  EXPECT_TRUE(m_motion.IsDetected());
  // The sums back from here are -3, -2, -1 and 0 m2, so no span of the history grows too fast.
  EXPECT_EQ(Frame(-3 * SquareMetre), Finding::Ended);
  EXPECT_FALSE(m_motion.IsDetected());
}

TEST_F(CameraMotionTest, SingleJumpThatGoesBackIsAFalseAlarm) {
  Frame(SquareMetre);
  EXPECT_EQ(Frame(-SquareMetre), Finding::FalseAlarm);
  EXPECT_FALSE(m_motion.IsSuspected());
  EXPECT_FALSE(m_motion.IsDetected());
}

TEST_F(CameraMotionTest, RecedingBackgroundIsAnAlarmUnlessItWasJustLearnt) {
  // The 1000 mm2 are a baseline, since an entry of 0 would stop the comparison. In the next frame
  // the learnt square metre cancels the receded one.
  Frame(0, 1000);
  Frame(0, SquareMetre, SquareMetre);
  EXPECT_FALSE(m_motion.IsSuspected());
  m_motion.ForgetAreas();
  m_motion.AddBackground(1000, 0);
  m_motion.UpdateWithoutTest(m_nTime += m_nFrameTime);
  Frame(0, SquareMetre);
  EXPECT_TRUE(m_motion.IsSuspected());
}

TEST_F(CameraMotionTest, ForegroundRaisesNoAlarmWhileLearningSettles) {
  m_bForegroundRaisesAlarm = false;
  Frame(SquareMetre);
  EXPECT_FALSE(m_motion.IsSuspected());
}

TEST_F(CameraMotionTest, ClockThatStandsStillOrGoesBackRaisesNoAlarm) {
  // Added to the unsigned time, 0 - 1000 wraps and sets the clock back by 1000 us.
  for (const XnUInt64 frameTime : {XnUInt64{0}, XnUInt64{0} - 1000}) {
    m_nFrameTime = frameTime;
    m_nTime = 1'000'000;
    m_motion.ForgetAreas();
    m_motion.UpdateWithoutTest(m_nTime);
    Frame(SquareMetre);
    EXPECT_FALSE(m_motion.IsSuspected());
  }
}

}  // namespace
