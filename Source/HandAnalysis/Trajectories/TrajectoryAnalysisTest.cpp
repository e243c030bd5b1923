/*
 * Feeds made-up hand movements frame by frame into a TrajectoryAnalysis and checks when it fits,
 * how it orders and fills in points, which turning points it finds and how much it keeps. Swing
 * supplies a cosine along x and z that turns at known frames, so the extrema can be counted
 * beforehand.
 */
#include "HandAnalysis/Trajectories/TrajectoryAnalysis.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>

#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr int64_t FrameTime = 33333;

int64_t TimeOf(int frame) {
  return 1000000 + frame * FrameTime;
}

// Swings along x and z, each turning every half second.
XnPoint3D Swing(int frame, float width, float depth) {
  // With a width of 300, x runs from 150 at frame 0 to -150 at frame 15 and is back at frame 30; z
  // turns at the same frames.
  const float phase = std::numbers::pi_v<float> * static_cast<float>(frame) / 15;
  return {width / 2 * std::cos(phase), 0, 1500 + depth / 2 * std::cos(phase)};
}

TEST(TrajectoryAnalysisTest, FitsTheFourthPointAndThenEveryThird) {
  TrajectoryAnalysis analysis;
  std::vector<int> fitted;
  for (int frame = 1; frame <= 13; ++frame) {
    const int before = analysis.Motion().Count();
    analysis.AddPoint(TimeOf(frame), {static_cast<float>(frame), 0, 1500});
    if (analysis.Motion().Count() > before) fitted.push_back(frame);
  }
  EXPECT_EQ(fitted, (std::vector{4, 7, 10, 13}));
}

TEST(TrajectoryAnalysisTest, OlderPointsComeFirstAndWaitForANewerOne) {
  TrajectoryAnalysis analysis;
  // Each of these becomes the front of the window, where no fit is tried. Frame 11 is the first to
  // come behind others, and the fit then takes frames 4 to 9.
  for (int frame = 10; frame > 3; --frame)
    analysis.AddPoint(TimeOf(frame), Swing(frame, 100, 0));
  EXPECT_EQ(analysis.Motion().Count(), 0);
  EXPECT_EQ(analysis.LastTimestamp(), TimeOf(10));
  EXPECT_TRUE(std::ranges::is_sorted(analysis.Window(), {}, &TimedPoint::timestamp));
  analysis.AddPoint(TimeOf(11), Swing(11, 100, 0));
  EXPECT_EQ(analysis.Motion().Count(), 1);
}

TEST(TrajectoryAnalysisTest, FillsGapsOfUpToFourFrames) {
  // Five frames on, four points are put between the two given, which makes six; six frames on,
  // none are. The same time replaces the point, and an earlier one goes in front.
  for (const auto& [next, points] : {std::pair{1, 2u}, {2, 3u}, {5, 6u}, {6, 2u}, {0, 1u}, {-3, 2u}}) {
    TrajectoryAnalysis analysis;
    analysis.AddPoint(TimeOf(0), {0, 0, 1500});
    analysis.AddPoint(TimeOf(next), {10.0f * static_cast<float>(next), 0, 1500});
    EXPECT_EQ(analysis.Window().size(), points) << next;
    for (const TimedPoint& point : analysis.Window())
      EXPECT_NEAR(point.position.X, ElapsedSeconds(TimeOf(0), point.timestamp) * 300, 0.1f) << next;
  }
}

TEST(TrajectoryAnalysisTest, FindsTurningPoints) {
  TrajectoryAnalysis analysis;
  for (int frame = 0; frame < 100; ++frame)
    analysis.AddPoint(TimeOf(frame), Swing(frame, 300, 200));
  for (const auto& [extrema, coordinate, center, size] :
       {std::tuple{analysis.XExtrema(), &XnPoint3D::X, 0, 150}, {analysis.ZExtrema(), &XnPoint3D::Z, 1500, 100}}) {
    // The turns at frames 15, 30 and so on to 90 make six, and the two ends of the movement make
    // eight.
    ASSERT_EQ(extrema.size(), 8u);
    for (int i = 1; i < 7; ++i) {  // without the two ends
      const bool isPeak = i % 2 == 0;
      EXPECT_EQ(extrema[i].kind, isPeak ? TrajectoryExtremum::Peak : TrajectoryExtremum::Valley) << i;
      EXPECT_NEAR(extrema[i].position.*coordinate, center + (isPeak ? size : -size), 10) << i;
      EXPECT_NEAR(ElapsedSeconds(TimeOf(15 * i), extrema[i].Middle()), 0, 0.05) << i;
    }
  }
}

TEST(TrajectoryAnalysisTest, SmallSwingsAreNone) {
  TrajectoryAnalysis analysis;
  // Both swings stay below the 25 and 20 mm that a turn needs, so each list keeps a single entry.
  for (int frame = 0; frame < 100; ++frame)
    analysis.AddPoint(TimeOf(frame), Swing(frame, 20, 15));
  EXPECT_EQ(analysis.XExtrema().size(), 1u);
  EXPECT_EQ(analysis.ZExtrema().size(), 1u);
}

TEST(TrajectoryAnalysisTest, FollowsAMovementThroughOutliers) {
  TrajectoryAnalysis analysis;
  for (int frame = 0; frame < 100; ++frame) {
    XnPoint3D position = Swing(frame, 300, 200);
    // Outliers are seven frames apart, so six points in a row hold one at most.
    if (frame % 7 == 5) position.Z += 400;
    analysis.AddPoint(TimeOf(frame), position);
  }
  EXPECT_EQ(analysis.ZExtrema().size(), 8u);
  for (int frame = 10; frame < 90; ++frame) {
    const std::optional<XnPoint3D> fitted = analysis.Motion().PositionAt(TimeOf(frame));
    ASSERT_TRUE(fitted) << frame;
    EXPECT_LT(Distance3(*fitted, Swing(frame, 300, 200)), 25) << frame;
  }
}

TEST(TrajectoryAnalysisTest, ForgetsWhatIsLongPast) {
  TrajectoryAnalysis analysis;
  for (int frame = 0; frame < 20000; ++frame)
    analysis.AddPoint(TimeOf(frame), Swing(frame, 300, 200));
  // The 3601st point completes a fit and stays; the 3602nd cuts the window to 1802. With a turn
  // every 15 frames a full window has 240 of them, plus two ends.
  EXPECT_LE(analysis.Window().size(), 3601u);
  EXPECT_LE(analysis.Motion().Count(), 1201);
  EXPECT_LE(analysis.XExtrema().size(), 242u);
  EXPECT_GE(analysis.XExtrema().size(), 119u);
}

}  // namespace
