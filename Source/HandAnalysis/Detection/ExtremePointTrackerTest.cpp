/*
 * Checks the tracker on drawn depth scenes: a moving person, single balls of several sizes and an
 * emptied picture. Start gets a point towards the front of the object, not its middle, because the
 * rays begin at what the camera sees.
 */
#include "HandAnalysis/Detection/ExtremePointTracker.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestPerson.h"
#include "SensorUtilities/Files/TestFile.h"

namespace {

TEST(ExtremePointTrackerTest, FollowsAHead) {
  TestPerson person;
  TestDepthScene scene;
  ExtremePointTracker tracker;
  person.AddTo(scene);
  tracker.Start(scene.Frame(1), person.head - XnVector3D{0, 0, 90}, 150);
  for (int i = 1; i <= 20; ++i) {
    scene.Clear();
    person.head.X += 25;
    person.AddTo(scene);
    if (i > 10) AddArm(scene, {person.head.X + 60, 300, 1400}, {person.head.X + 60, 0, 1400});  // in front of it
    tracker.Update(scene.Frame(i));
    ASSERT_TRUE(tracker.IsActive()) << i;
    // The tracker holds a point on the visible surface; the head's middle lies behind it.
    EXPECT_LT(Distance3(tracker.Position(), person.head), 130) << i << ": " << tracker.Position();
    EXPECT_TRUE(tracker.Bounds().Contains(tracker.Position()));
  }
  EXPECT_NEAR(tracker.SearchDistance(), 110, 30);
  // The last two updates lie 25 mm apart, so one frame later means 25 mm more.
  EXPECT_NEAR(tracker.Motion().Predict(scene.Frame(21).timestamp).position.X, tracker.Position().X + 25, 10);

  scene.Clear();
  tracker.Update(scene.Frame(21));
  EXPECT_FALSE(tracker.IsActive());
}

TEST(ExtremePointTrackerTest, EndsAtObjectsOfAnotherSize) {
  struct Case {
    float radius;  // mm
    bool isFollowed;
  };
  // Step accepts radii from 35 to 200 mm, so the first and the last ball fall outside.
  for (const Case& c : {Case{20, false}, {60, true}, {150, true}, {260, false}}) {
    TestDepthScene scene(320, 240);
    const XnPoint3D position = {0, 0, 1500};
    scene.AddBall(position, c.radius);
    ExtremePointTracker tracker;
    tracker.Start(scene.Frame(1), position - XnVector3D{0, 0, c.radius}, 300);
    tracker.Update(scene.Frame(1));
    EXPECT_EQ(tracker.IsActive(), c.isFollowed) << c.radius;
    if (!c.isFollowed) continue;
    EXPECT_NEAR(tracker.SearchDistance(), c.radius, 20);
  }
}

TEST(ExtremePointTrackerTest, ReachesFartherWhenAsked) {
  TestDepthScene scene;
  scene.AddBall({0, 0, 1500}, 150);
  ExtremePointTracker tracker;
  // A search distance of 70 mm reaches at most 70 * 1.8 = 126 mm, short of the edge at 150. The
  // last run shows that Start clears the extra length.
  for (const float extraPixels : {0.0f, 10.0f, 0.0f}) {
    tracker.Start(scene.Frame(1), {0, 0, 1350}, 70);
    if (extraPixels > 0) tracker.SetExtraRayLength(extraPixels);
    tracker.Update(scene.Frame(1));
    EXPECT_EQ(tracker.IsActive(), extraPixels > 0);
  }
}

TEST(ExtremePointTrackerTest, ComesToAnEndWhateverTheSettingsAskFor) {
  // No move is as short as -1 mm, so the iteration count alone ends the update.
  const TestFile file("[HeadTracker]\nM_nMaxIterations=2147483647\nM_fDistanceThresholdRW=-1\n");
  TestDepthScene scene;
  scene.AddBall({0, 0, 1500}, 100);
  ExtremePointTracker tracker;
  tracker.ReadConfig(file.Path());
  tracker.Start(scene.Frame(1), {0, 0, 1400}, 150);
  tracker.Update(scene.Frame(1));
  EXPECT_TRUE(tracker.IsActive());
}

}  // namespace
