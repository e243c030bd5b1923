/*
 * Runs the steps that take components away from users on frames drawn as rectangles, and checks
 * the new owner and the flags left for detection and background. Labels count from 1 in the order
 * of adding, so 1 is the first user's body in each test, and it must stay his. Some tests share
 * the fixture's scene and clear it between cases, others build a frame for each case.
 */
#include "SceneAnalysis/Segmentation/LabelPartition.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Segmentation/TestFrame.h"

namespace {

constexpr int Depth = 2000;  // mm; a pixel is 13.9 mm wide at that depth
constexpr Rect2D Body = {60, 20, 89, 109};

class LabelPartitionTest : public testing::Test {
protected:
  // Attaches the component at once, because the partition steps look only at what is in a user's
  // list.
  int Add(SceneUser& user, const Rect2D& area, int depth = Depth) {
    const int label = scene.Add(area, depth);
    scene.users.AttachComponent(user, label, scene.components);
    return label;
  }
  int OwnerOf(int label) const { return scene.components[label].userId; }

  void Cut() { LabelPartition1(scene.frame, scene.components, scene.users, contacts); }
  void Group() { LabelPartition2(scene.frame, scene.components, scene.users, contacts); }

  TestFrame scene;
  // HandOver subtracts from it, so it needs a value, but no test reads it.
  ContactMatrix contacts{};
};

TEST_F(LabelPartitionTest, UsersLoseWhatLooksLikeBackground) {
  const struct {
    const char* what;
    Rect2D area;
    double foreground;
    // At 13.9 mm a pixel, 10 by 10 pixels are about 19300 mm2 and 5 by 5 about 4830, on either
    // side of the 5000 up to which a user whose foreground is uncertain can lose a component. The
    // shares 0.09 and 0.11 are on either side of the tenth that counts as foreground.
    bool inContact, bodyIsForeground, referenceLost, isLost;
  } cases[] = {
      {"a piece of the wall", {100, 20, 109, 29}, 0.09, false, true, false, true},
      {"some foreground", {100, 20, 109, 29}, 0.11, false, true, false, false},
      {"small, and he touches somebody", {100, 20, 104, 24}, 0, true, true, false, true},
      {"large, and he touches somebody", {100, 20, 109, 29}, 0, true, true, false, false},
      {"he stands where he was learnt", {100, 20, 104, 24}, 0, false, false, false, false},
      {"he has left that place", {100, 20, 104, 24}, 0, false, false, true, true},
  };
  for (const auto& [what, area, foreground, inContact, bodyIsForeground, referenceLost, isLost] : cases) {
    TestFrame frame;
    SceneUser& user = frame.NewUser(Body, Depth);
    user.inContact = inContact;
    user.referenceLost = referenceLost;
    // With no foreground at all, referenceLost decides about the small part. The body stays his
    // because it is larger than 5000 mm2.
    if (!bodyIsForeground) frame.components[1].fgArea = 0;
    const int label = frame.Add(area, Depth);
    frame.users.AttachComponent(user, label, frame.components);
    Component& component = frame.components[label];
    component.fgArea = static_cast<int64_t>(static_cast<double>(component.area) * foreground + 0.5);
    ExcludeBgCC(frame.components, frame.users, {});
    EXPECT_EQ(component.userId, isLost ? 0 : user.id) << what;
    EXPECT_EQ(component.m_feedbackToBg, isLost) << what;
    EXPECT_EQ(frame.components[1].userId, user.id) << what;
  }
}

TEST_F(LabelPartitionTest, ACutLeavesThePartWhereTheUserShouldBe) {
  const struct {
    const char* what;
    // With a cut by column both depths are -1, a gap of 0, so the part must be 100 mm wide at its
    // top: 30 columns are 417 mm, the hand's 6 only 83.
    int splitColumn, farGap, nearGap;  // mm
    SceneUser::Point predicted;
    Rect2D other;
    int otherDepth;
    // The cut by depth is halfway, (2700 + 2100) / 2 = 2400, so 2800 is beyond it and 2300 is not.
    // A cut at 1600 is nearer than the predicted 2000, and by depth only what is farther than the
    // user is cut off.
    bool isCutOff, isForced;
  } cases[] = {
      {"beside him", 95, -1, -1, {0, 0, Depth}, {100, 20, 129, 109}, Depth, true, false},
      {"his hand", 95, -1, -1, {0, 0, Depth}, {100, 20, 105, 109}, Depth, false, false},
      {"no cut", -1, -1, -1, {0, 0, Depth}, {100, 20, 129, 109}, Depth, false, false},
      {"far behind him", -1, 2700, 2100, {0, 0, Depth}, {100, 20, 129, 109}, 2800, true, true},
      {"in front of the gap", -1, 2700, 2100, {0, 0, Depth}, {100, 20, 129, 109}, 2300, false, false},
      {"in front of him", -1, 1900, 1300, {0, 0, Depth}, {100, 20, 129, 109}, 1200, false, false},
  };
  for (const auto& [what, splitColumn, farGap, nearGap, predicted, other, otherDepth, isCutOff, isForced] : cases) {
    // The labels start over here, as the check of label 1 below needs.
    scene.NextFrame();
    SceneUser& user = scene.NewUser(Body, Depth);
    user.splitColumn = splitColumn;
    user.splitFarDepth = farGap;
    user.splitNearDepth = nearGap;
    user.predictedCenter = predicted;
    const int label = Add(user, other, otherDepth);
    Cut();
    EXPECT_EQ(OwnerOf(1), user.id) << what;
    EXPECT_EQ(OwnerOf(label), isCutOff ? 0 : user.id) << what;
    // Set only when the cut was by depth and nobody took the part.
    EXPECT_EQ(scene.components[label].m_forceDetection, isForced) << what;
    EXPECT_EQ(user.ccs.Count(), isCutOff ? 1 : 2) << what;
    scene.users.Kill(user, scene.components);
  }
}

// The part that is handed on is the larger one: what is left must not be taken for a loose piece of it.
TEST_F(LabelPartitionTest, WhatIsHandedOnHasOneOwner) {
  SceneUser& user = scene.NewUser({60, 20, 79, 109}, Depth);
  SceneUser& other = scene.NewUser({130, 20, 139, 109}, Depth);
  const int label = Add(user, {90, 20, 129, 109});
  scene.components[label].userMetric1[other.id] = 1000;
  // The owner's overlap is the larger one, but HandOver skips him, so the other user's 1000 is
  // enough.
  scene.components[label].userMetric1[user.id] = 2000;
  user.splitColumn = 85;
  // 139 mm are 10 columns at this depth, which puts him left of the middle, among his own columns
  // 60 to 79 and on the near side of the cut at 85.
  user.predictedCenter = {-139, 0, Depth};
  Cut();
  // Relies on the cut having taken the part out of his list. Otherwise it would be his largest
  // group here, and his own body the one to hand on.
  Group();
  EXPECT_EQ(OwnerOf(1), user.id);
  EXPECT_EQ(OwnerOf(label), other.id);
  EXPECT_EQ(user.ccs.Count(), 1);
  EXPECT_EQ(other.ccs.Count(), 2);
}

TEST_F(LabelPartitionTest, AnotherBodyGoesToWhoeverItWas) {
  for (bool wasSomebodys : {false, true}) {
    scene.NextFrame();
    SceneUser& user = scene.NewUser(Body, Depth);
    SceneUser& other = scene.NewUser({0, 0, 1, 1}, Depth);
    // It has 25 * 80 = 2000 pixels against 2700 of the user's body, so it is not the largest
    // group, which stays with him.
    const int body = Add(user, {110, 30, 134, 109});  // 1100 mm tall
    // Without an overlap HandOver finds no heir, and the body is nobody's.
    scene.components[body].userMetric1[other.id] = wasSomebodys ? 50000 : 0;
    Group();
    EXPECT_EQ(OwnerOf(1), user.id);
    EXPECT_EQ(OwnerOf(body), wasSomebodys ? other.id : 0);
    EXPECT_FALSE(scene.components[body].m_feedbackToBg);
    scene.users.Kill(user, scene.components);
    scene.users.Kill(other, scene.components);
  }
}

// What hangs together with nothing of the user becomes background.
TEST_F(LabelPartitionTest, PartsBelongTogetherAcrossWhatHidesThem) {
  const Rect2D nearPart = {100, 40, 109, 69};
  const struct {
    const char* what;
    Rect2D between;
    int depth;
    Rect2D part;
    // The wide hole leaves columns 90 to 99 free, 139 mm, the narrow one 90 to 94, about 70 mm.
    bool isHis;
  } cases[] = {
      {"above and below each other", {}, 0, {70, 0, 79, 15}, true},
      {"behind the same thing", {90, 0, 99, 119}, 1500, nearPart, true},
      {"beside something no nearer", {90, 0, 99, 119}, 1950, nearPart, false},
      {"across a wide hole", {}, 0, nearPart, false},
      {"across a narrow hole", {}, 0, {95, 40, 104, 69}, true},
  };
  for (const auto& [what, between, depth, part, isHis] : cases) {
    TestFrame frame;
    SceneUser& user = frame.NewUser(Body, Depth);
    user.comHistory[user.historyIndex] = {0, 0, Depth};
    const int label = frame.Add(part, Depth);
    frame.users.AttachComponent(user, label, frame.components);
    // Adds a single pixel when nothing is between, so that label 3 is in the table for the hole to
    // use.
    frame.Add(between.IsEmpty() ? Rect2D{0, 0, 0, 0} : between, depth);
    if (between.IsEmpty()) {  // the hole around everything is one component
      for (int i = 0; i < frame.frame.labels.Count(); ++i)
        if (frame.frame.depth[i] == 0) frame.frame.labels[i] = 3;
    }
    LabelPartition2(frame.frame, frame.components, frame.users, contacts);
    EXPECT_EQ(frame.components[1].userId, user.id) << what;
    EXPECT_EQ(frame.components[label].userId, isHis ? user.id : 0) << what;
    EXPECT_EQ(frame.components[label].m_feedbackToBg, !isHis) << what;
  }
}

TEST_F(LabelPartitionTest, WhoPartsFromSomebodyGetsTheOtherBody) {
  for (bool wasWithHim : {true, false}) {
    TestFrame frame;
    SceneUser& user = frame.NewUser(Body, Depth);
    SceneUser& other = frame.NewUser({110, 20, 135, 109}, Depth);
    // Leaves him alive without components, while his body, label 2, goes to the first user's list.
    other.ccs.Clear();
    frame.users.AttachComponent(user, 2, frame.components);
    // HandOver finds no overlap for this body, so only this link can lead FindTakenOver to the
    // other user.
    if (wasWithHim) other.takenOverBy = user.id;
    LabelPartition2(frame.frame, frame.components, frame.users, contacts);
    EXPECT_EQ(frame.components.UserOf(1), user.id);
    EXPECT_EQ(frame.components.UserOf(2), wasWithHim ? other.id : 0);
  }
}

}  // namespace
