/*
 * Checks both sides of the contact threshold, from the overlap matrix through to the components
 * that change hands.
 */
#include "SceneAnalysis/Segmentation/TouchingUsers.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Segmentation/TestFrame.h"

namespace {

constexpr int Depth = 2000;  // mm

class TouchingUsersTest : public testing::Test {
protected:
  TestFrame scene;
  TouchingPairs pairs;
};

TEST_F(TouchingUsersTest, OneComponentOverTwoUsersMakesThemTouch) {
  // Exactly TouchingArea is no contact yet; one more is.
  for (int64_t overlap : {TouchingArea, TouchingArea + 1}) {
    TestFrame frame;
    SceneUser& left = frame.NewUser({40, 20, 69, 109}, Depth);
    SceneUser& right = frame.NewUser({80, 20, 109, 109}, Depth);
    // Labels count from 1 in order of creation, so this is the left user's component, now lying
    // over the right one's former place.
    frame.components[1].userMetric1[right.id] = overlap;
    const ContactMatrix contacts = FindTouching(frame.components, frame.users, pairs);
    FirstTreatment(frame.components, frame.users, contacts);
    const bool areTouching = overlap > TouchingArea;
    EXPECT_EQ(left.contactUserId, areTouching ? right.id : 0);
    EXPECT_EQ(right.inContact, areTouching);
    EXPECT_EQ(left.ccs.Count(), areTouching ? 2 : 1);
    EXPECT_EQ(frame.components[2].userId, areTouching ? left.id : right.id);
  }
}

}  // namespace
