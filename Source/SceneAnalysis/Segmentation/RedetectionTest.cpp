/*
 * Paints flat rectangles as components into a small synthetic frame, runs one redetection step on
 * it, and checks the step's answer and whose component each rectangle became. The tests of hidden
 * users write the occlusion fields by hand, while those of hugging users and of gaps let
 * UpdateUserRecords fill the records first. Most tests go through a table of cases that share one
 * user, so what a case leaves in his record is still there in the next one. Many cases miss a
 * limit by a single column or a few hundred millimetres, so they pin the limits too.
 */
#include "SceneAnalysis/Segmentation/Redetection.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Segmentation/TestFrame.h"
#include "SceneAnalysis/Users/UserUpdate.h"

namespace {

constexpr int Depth = 2000;                     // mm; a pixel is 13.9 mm wide at that depth
// Sizes count the steps between the edges, as the code does with maxY - minY: 29 columns and 89
// rows of 13.9 mm.
constexpr Rect2D Standing = {70, 20, 99, 109};  // 403 x 1236 mm

class RedetectionTest : public testing::Test {
protected:
  // Somebody who was there and of whom nothing is left in this frame.
  SceneUser& HideUser() {
    SceneUser& user = scene.NewUser(Standing, Depth);
    // The place reaches 200 mm to either side of Depth, so a component at 2300 mm lies outside it.
    user.stableBox = {70, 20, 1800, 99, 109, 2200};
    user.ccs.Clear();
    scene.NextFrame();
    return user;
  }
  // The leading :: is needed because the method hides the free function of the same name.
  bool RedetectByBG() { return ::RedetectByBG(scene.frame, scene.components, scene.users, redetected); }
  bool RedetectSamePlace() { return ::RedetectSamePlace(scene.frame, scene.components, scene.users, redetected); }

  TestFrame scene;
  PerUser<bool> redetected{};
};

TEST_F(RedetectionTest, SomebodyComesBackFromTheSideHeLeftBy) {
  SceneUser& user = HideUser();
  user.occluded = user.partiallyOccluded = user.occludedByRightSide = true;
  user.rightSideX = 159;
  // A body must end exactly in column 159, so one that ends in 158 is not even blocked. The short
  // one and the pole do appear where he may come back. They are therefore blocked from becoming
  // somebody new before their shape is looked at, though they are too small to be him.
  const struct {
    const char* what;
    Rect2D area;
    bool isFound, isBlocked;
  } cases[] = {
      {"he", {140, 20, 159, 109}, true, true},
      {"only 680 mm tall", {140, 60, 159, 109}, false, true},
      {"a pole", {157, 20, 159, 109}, false, true},
      {"not at the side", {139, 20, 158, 109}, false, false},
      {"at the other side", {0, 20, 19, 109}, false, false},
  };
  for (const auto& [what, area, isFound, isBlocked] : cases) {
    scene.NextFrame();
    const int label = scene.Add(area, Depth);
    EXPECT_EQ(RedetectByBG(), isFound) << what;
    EXPECT_EQ(scene.components.UserOf(label), isFound ? user.id : 0) << what;
    EXPECT_EQ(scene.components[label].m_blockDetection, isBlocked) << what;
  }
}

TEST_F(RedetectionTest, SomebodyComesBackFromBehindWhoeverHidHim) {
  SceneUser& user = HideUser();
  user.partiallyOccluded = user.occluded = true;
  SceneUser& occluder = scene.NewUser({60, 10, 99, 109}, 1500);
  occluder.occludes[user.id] = true;
  occluder.box = scene.components[1].bounds;
  occluder.comHistory[occluder.historyIndex] = {0, 0, 1500};
  // The shadow's edge is inclusive: a component whose last column is 53 misses it, one that
  // reaches 54 is behind the occluder.
  occluder.shadowLeft = 54;
  occluder.shadowRight = 99;
  const int beyond = scene.Add({30, 20, 53, 109}, Depth);
  EXPECT_FALSE(RedetectByBG());
  const int beside = scene.Add({30, 20, 54, 109}, Depth);
  EXPECT_TRUE(RedetectByBG());
  EXPECT_EQ(scene.components.UserOf(beyond), 0);
  EXPECT_EQ(scene.components.UserOf(beside), user.id);
  EXPECT_TRUE(redetected[user.id]);
}

// Two who hug are one component, which goes to one of them.
TEST_F(RedetectionTest, SomebodyPartsFromWhoeverTookHimOver) {
  SceneUser& taker = scene.NewUser({60, 20, 79, 109}, Depth);
  SceneUser& user = scene.NewUser({80, 20, 99, 109}, Depth);
  TouchingPairs pairs;
  ContactMatrix contacts{};
  const auto update = [&] { UpdateUserRecords(scene.frame, scene.components, scene.users, contacts, pairs); };
  update();
  contacts[taker.id][user.id] = TouchingArea;
  for (int frame = 0; frame < 3; ++frame) {
    scene.NextFrame();
    scene.users.AttachComponent(taker, scene.Add({60, 20, 99, 109}, Depth), scene.components);
    update();
    contacts = {};
  }
  // The taker's box still spans columns 60 to 99 here, since no update runs between the cases. The
  // first stranger starts at column 105 and misses it in the image, the second misses it in depth.
  // He comes last because he is then attached, which the update after the loop needs.
  const struct {
    const char* what;
    Rect2D area;
    int depth;
    bool isHe;
  } cases[] = {
      {"a stranger beside both", {105, 20, 124, 109}, Depth, false},
      {"a stranger behind both", {85, 20, 104, 109}, 2300, false},
      {"he", {85, 20, 104, 109}, Depth, true},
  };
  for (const auto& [what, area, depth, isHe] : cases) {
    scene.NextFrame();
    const int label = scene.Add(area, depth);
    EXPECT_EQ(RedetectByBG(), isHe) << what;
    EXPECT_EQ(scene.components.UserOf(label), isHe ? user.id : 0) << what;
  }
  update();
  EXPECT_EQ(user.takenOverBy, 0);
}

// One half of him was learnt as background while he stood still.
TEST_F(RedetectionTest, WhatTouchesAlongItsHeightComesBackToo) {
  SceneUser& user = HideUser();
  user.occluded = user.partiallyOccluded = user.occludedByRightSide = true;
  user.rightSideX = 159;
  // Together with the found half, a neighbour may be at most a quarter taller than that half. The
  // other half adds no rows. The door stretches 89 rows to 119, and 119 * 8 = 952 is more than 89
  // * 10 = 890.
  const struct {
    const char* what;
    Rect2D area;
    bool isHis;
  } cases[] = {{"his other half", {130, 20, 146, 109}, true}, {"a door", {130, 0, 146, 119}, false}};
  for (const auto& [what, area, isHis] : cases) {
    scene.NextFrame();
    scene.Add({145, 20, 159, 109}, Depth);
    const int label = scene.AddBackground(area, Depth);
    EXPECT_TRUE(RedetectByBG());
    EXPECT_EQ(scene.components.UserOf(label), isHis ? user.id : 0) << what;
    // Background gets its centre measured only once it is attached, so a zero shows that the door
    // was left alone.
    EXPECT_EQ(scene.components[label].zCenter, isHis ? Depth : 0) << what;
  }
}

TEST_F(RedetectionTest, WhatStandsInSomebodysPlaceIsHe) {
  SceneUser& user = HideUser();
  // The last one shares at most 14 columns with the place. Twice that is 28, less than its width
  // of 34, so it drops out before its pixels are counted.
  const struct {
    const char* what;
    Rect2D area;
    int depth;
    bool isFound;
  } cases[] = {
      {"he", Standing, Depth, true},
      {"too far behind", Standing, 2300, false},
      {"680 mm tall", {70, 60, 99, 109}, Depth, false},
      {"mostly beside him", {86, 20, 120, 109}, Depth, false},
  };
  for (const auto& [what, area, depth, isFound] : cases) {
    scene.NextFrame();
    // RedetectSamePlace reports only users who are not marked yet, so a mark from an earlier case
    // would turn a later find into false.
    redetected.fill(false);
    user.ccs.Clear();
    const int label = scene.AddBackground(area, depth);
    EXPECT_EQ(RedetectSamePlace(), isFound) << what;
    EXPECT_EQ(scene.components.UserOf(label), isFound ? user.id : 0) << what;
  }
}

TEST_F(RedetectionTest, SomebodyWhoWentAwayIsNoBackground) {
  SceneUser& user = HideUser();
  // With the reference lost, background in his place no longer counts, only foreground does. The
  // same component is therefore refused first and accepted once isFg is set.
  user.referenceLost = true;
  const int label = scene.AddBackground(Standing, Depth);
  EXPECT_FALSE(RedetectSamePlace());
  scene.components[label].isFg = true;
  EXPECT_TRUE(RedetectSamePlace());
  EXPECT_TRUE(scene.components[label].m_blockDetection);
}

TEST(RedetectionAfterGapTest, WhoeverWalkedOnDuringAGapIsFoundWithinHisReach) {
  constexpr int Nobody = 0, Left = 1, Right = 2;
  const Rect2D onBothSides[] = {{45, 20, 64, 109}, {135, 20, 154, 109}};
  // At 1400 mm/s the reach is 840 mm after 600'000 microseconds and 1120 mm after 800'000. In the
  // second case the right user takes the near body, 20 columns or 278 mm away; the other body is
  // about 1600 mm from the left user, and exchanging them would need 973 mm. In the third case
  // nearest first gives ways of 70 and 1182 mm, but exchanged both are 556 mm, within reach and
  // smaller in the sum of squares, so the two keep their order.
  const struct {
    const char* what;
    uint64_t gap;
    Rect2D bodies[2];
    int owners[2];
  } cases[] = {
      {"no gap", 0, {onBothSides[0], onBothSides[1]}, {Nobody, Nobody}},
      {"one of them is out of reach", 600'000, {onBothSides[0], onBothSides[1]}, {Right, Nobody}},
      {"both went to the right", 800'000, {{60, 20, 79, 109}, {105, 20, 124, 109}}, {Left, Right}},
      {"a walker and his leg", 800'000, {{60, 20, 79, 100}, {81, 45, 91, 109}}, {Right, Nobody}},
      {"one is left, nearer to the right one's place, and a stool",
       800'000,
       {onBothSides[0], {90, 90, 109, 109}},
       {Right, Nobody}},
  };
  for (const auto& [what, gap, bodies, owners] : cases) {
    TestFrame scene;
    TouchingPairs pairs;
    scene.NewUser({20, 20, 39, 109}, Depth);
    scene.NewUser({65, 20, 84, 109}, Depth);
    UpdateUserRecords(scene.frame, scene.components, scene.users, {}, pairs);
    scene.NextFrame();
    scene.frame.gap = gap;
    const int labels[] = {scene.Add(bodies[0], Depth), scene.Add(bodies[1], Depth)};
    EXPECT_EQ(RedetectAfterGap(scene.frame, scene.components, scene.users), gap != 0) << what;
    for (int i : {0, 1})
      EXPECT_EQ(scene.components.UserOf(labels[i]), owners[i]) << what;
  }
}

TEST(RedetectionAfterGapTest, WhoeverWasThereBeforeAGapIsFound) {
  const struct {
    const char* what;
    bool hadPixels;
    int takenOverBy;
    bool isFound;
  } cases[] = {
      {"a child with the record of an adult", true, 0, true},
      {"somebody in another one's arms", false, 2, true},
      {"somebody who was hidden", false, 0, false},
  };
  for (const auto& [what, hadPixels, takenOverBy, isFound] : cases) {
    TestFrame scene;
    TouchingPairs pairs;
    SceneUser& user = scene.NewUser({65, 20, 84, 109}, Depth);
    const auto update = [&] { UpdateUserRecords(scene.frame, scene.components, scene.users, {}, pairs); };
    update();
    scene.NextFrame();
    // An update without pixels makes him hidden since before the gap, so his occlusionTime no
    // longer equals updatesSinceGap. Only a takenOverBy other than 0 still counts him as missing
    // then.
    if (!hadPixels) update();
    user.occluded = true;
    // Set after the update, which keeps this field itself. The search for missing users only
    // compares it with 0, so no user 2 has to exist.
    user.takenOverBy = takenOverBy;
    scene.frame.gap = 800'000;
    scene.Add({100, 20, 119, 109}, Depth);
    EXPECT_EQ(RedetectAfterGap(scene.frame, scene.components, scene.users), isFound) << what;
  }
}

}  // namespace
