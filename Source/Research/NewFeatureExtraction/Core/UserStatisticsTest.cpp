/*
 * Checks the measures through the tracker's test scene: once on a flat board with known edges,
 * once on a person who disappears.
 */
#include "Research/NewFeatureExtraction/Core/UserStatistics.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

namespace {

TEST(UserStatisticsTest, MeasuresABoardAtAllResolutions) {
  TestTrackerScene test(Simulation::Person(0, 3000));
  Array2D<uint16_t> depth(240, 320, 4000), labels(240, 320, 0);
  depth.Fill({20, 40, 61, 81}, 2000);
  labels.Fill({20, 40, 61, 81}, TestTrackerScene::UserId);
  labels.Fill({200, 40, 220, 81}, 2);  // has no tracker
  const TrackerFrame frame = test.Show({depth.begin(), depth.end()}, {labels.begin(), labels.end()});

  // These edges hold only if the box is measured at QQVGA, as 10 to 30 by 20 to 40. Halving 30
  // gives 15 and doubling gives 61, whereas a box measured at QVGA would end at 31 here.
  EXPECT_EQ(frame.user.boundsPix[QQQVGA], (Rect2D{5, 10, 15, 20}));
  EXPECT_EQ(frame.user.boundsPix[QQVGA], (Rect2D{10, 20, 30, 40}));
  EXPECT_EQ(frame.user.boundsPix[QVGA], (Rect2D{20, 40, 61, 81}));
  const WorldPointConverter& converter = *frame.levels[QQVGA].converter;
  // Pixel (20, 30) is the middle of that box. The top row, 20, gives the greatest Y, since Y
  // points up in the world.
  EXPECT_LT(Distance3(frame.user.com, converter.ProjectiveToRealWorld(20, 30, 2000)), 1);
  EXPECT_NEAR(frame.user.boundsRW.maxY, converter.ProjectiveToRealWorld(10, 20, 2000).Y, 1);
}

TEST(UserStatisticsTest, AUserWithoutPixelsIsNowhere) {
  Simulation::Person person(0, 3000);
  person.vanishes = 1;
  TestTrackerScene test(person);
  EXPECT_TRUE(test.Show(0).user.HasPixels());
  // The same scene measured him a frame ago, so this also shows that old values are cleared.
  const UserInfo& user = test.Show(1).user;
  EXPECT_FALSE(user.HasPixels());
  EXPECT_EQ(user.com, (XnPoint3D{0, 0, 0}));
  for (const Rect2D& box : user.boundsPix)
    EXPECT_TRUE(box.IsEmpty());
}

}  // namespace
