/*
 * Draws users as filled rectangles, whose corners both belong to them, and checks the points found
 * for plain, hollow and split users.
 */
#include "SceneAnalysis/UserPoints.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using testing::ElementsAre;

TEST(UserPointsTest, LieOnTheUsersInOrderOfIds) {
  Array2D<uint16_t> labels(240, 320);
  labels.Fill({200, 100, 209, 119}, 1);
  labels.Fill({10, 20, 13, 24}, 3);
  labels.Fill({100, 20, 120, 24}, 10);  // beyond what is told
  EXPECT_THAT(FindUserPoints(labels), ElementsAre(ScenePoint{204, 109}, ScenePoint{11, 22}));
}

TEST(UserPointsTest, AroundAHoleTheNearestPixelIsTakenLeftFirst) {
  Array2D<uint16_t> labels(240, 320);
  labels.Fill({100, 100, 140, 140}, 2);
  labels.Fill({110, 111, 130, 129}, 0);  // the middle is (120, 120): 10 pixels to the side edges, 9 to the others
  EXPECT_THAT(FindUserPoints(labels), ElementsAre(ScenePoint{120, 110}));
  // Together the two holes leave 11 pixels to the user in all four directions, so the left one,
  // tried first, wins.
  labels.Fill({111, 110, 129, 130}, 0);
  EXPECT_THAT(FindUserPoints(labels), ElementsAre(ScenePoint{109, 120}));
}

TEST(UserPointsTest, UsersOutOfReachHaveNone) {
  Array2D<uint16_t> labels(240, 320);
  labels.Fill({0, 0, 9, 9}, 1);
  // The middle of the two equal squares is (159, 119), and neither its row nor its column crosses
  // a square.
  labels.Fill({310, 230, 319, 239}, 1);
  EXPECT_TRUE(FindUserPoints(labels).empty());
}

}  // namespace
