/*
 * Feeds made-up joints to the tracks and checks the verdict: first the geometry, steadiness and
 * confidence over four frames, then the number and age of the points at the edges of the time
 * window.
 */
#include "UlvBody/UlvCrossHandsTracks.h"

#include <gtest/gtest.h>

namespace {

using Tracks = UlvCrossHandsTracks;
using enum Tracks::Verdict;

constexpr XnUInt64 FrameTime = 100'000;

// Position and confidence in the order of JointIndex: left hand, right hand, left elbow, right
// elbow. The cases change one joint of this pose, several of them just as far as a limit.
constexpr Tracks::Joints CrossedArms = {
    {{{100, 300, 2000}, 1}, {{-100, 300, 2000}, 1}, {{-200, 100, 2100}, 1}, {{200, 100, 2100}, 1}}};

TEST(UlvCrossHandsTracksTest, FourSteadyJointsMustLieCrosswise) {
  const struct {
    const char* name;
    void (*change)(Tracks::Joints&, int frame);
    Tracks::Verdict verdict;
  } cases[] = {
      {"crossed", [](auto&, int) {}, Crossed},
      {"hands side by side", [](auto& j, int) { j[Tracks::LeftHand].position.X = -100; }, NotCrossed},
      {"elbows exchanged", [](auto& j, int) { j[Tracks::LeftElbow].position.X = 250; }, NotCrossed},
      {"left hand low", [](auto& j, int) { j[Tracks::LeftHand].position.Y = 100; }, NotCrossed},
      {"left elbow high", [](auto& j, int) { j[Tracks::LeftElbow].position.Y = 300; }, NotCrossed},
      {"trembling", [](auto& j, int frame) { j[Tracks::RightElbow].position.Z += frame % 2 * 100; }, Crossed},
      {"moving", [](auto& j, int frame) { j[Tracks::RightElbow].position.Z += frame % 2 * 101; }, NotCrossed},
      {"doubtful", [](auto& j, int) { j[Tracks::RightHand].fConfidence = 0.5f; }, NotCrossed},
  };
  for (const auto& [name, change, expected] : cases) {
    Tracks tracks;
    Tracks::Verdict verdict = Unsure;
    // The Z offsets run 0, 100, 0, 100, which gives a deviation of exactly 50 mm and passes; with
    // 101 it is 50.5 and fails.
    for (int frame = 0; frame < 4; ++frame) {
      Tracks::Joints joints = CrossedArms;
      change(joints, frame);
      verdict = tracks.Update(joints, frame * FrameTime);
    }
    EXPECT_EQ(verdict, expected) << name;
  }
}

TEST(UlvCrossHandsTracksTest, NeedsThreePointsOfTheLastHalfSecond) {
  Tracks tracks;
  EXPECT_EQ(tracks.Update(CrossedArms, 0), NotCrossed);
  EXPECT_EQ(tracks.Update(CrossedArms, FrameTime), NotCrossed);
  EXPECT_EQ(tracks.Update(CrossedArms, 2 * FrameTime), Crossed);
  // Empty joints have confidence 0. The point of time 0 is now exactly as old as the window and
  // still counts; one microsecond later two points are left.
  EXPECT_EQ(tracks.Update({}, 500'000), Unsure);
  EXPECT_EQ(tracks.Update({}, 500'001), NotCrossed);
}

}  // namespace
