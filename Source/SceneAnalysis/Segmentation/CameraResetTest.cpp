/*
 * Checks who survives a camera reset, with a real background model and made-up users. The model is
 * fed flat depth pictures until it reports the motion that a test needs, while the users and their
 * components come from a separate test frame. Each test sets a user's last area and unchanged
 * area, calls HandleReset and looks at who is still alive.
 */
#include "SceneAnalysis/Segmentation/CameraReset.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Segmentation/TestFrame.h"
#include "SensorUtilities/Background/TestFarfieldScene.h"

namespace {

constexpr int Depth = 2000;  // mm

// The background model sees what the test needs, while the users stand in a frame of their own.
class CameraResetTest : public testing::Test {
protected:
  CameraResetTest() {
    m_model.Allocate(QQVGA, true, Farfield::DefaultMargin, m_room.Converter(), m_room.ShiftToDepth());
    scene.frame.background = &m_model;
    // Forty frames at one depth give the model a background from which later depths can differ.
    Show(4000, 40);
  }
  void Show(int depth, int frames = 1) {
    m_room.Fill(depth);
    while (frames-- > 0) {
      m_model.Update(m_room.Next(), m_nothing, m_nothing, {});
      m_model.AgeBackground(m_nothing);
    }
  }

  // Somebody of whom this share was there before, and of whom this share is still the same.
  SceneUser& Add(int column, double seen = 1, double still = 1) {
    // The component keeps its real size; the past is scaled instead. With seen at 0.5 the last
    // area is twice the present one, and with still at 0.79 that share of the present area counts
    // as unchanged.
    SceneUser& user = scene.NewUser({column, 20, column + 9, 109}, Depth);
    Component& component = scene.components[scene.components.Count()];
    user.age = 100;
    user.area = static_cast<int64_t>(static_cast<double>(component.area) / seen);
    component.userMetric1[user.id] = static_cast<int64_t>(static_cast<double>(component.area) * still);
    return user;
  }
  // The method hides the function of the same name, so the call needs the leading colons.
  void HandleReset() { ::HandleReset(scene.frame, scene.components, scene.users); }

  TestFrame scene;
  TestFarfieldScene m_room{2};
  Farfield m_model;
  Array2D<uint16_t> m_nothing{120, 160};
};

TEST_F(CameraResetTest, WhenTheCameraMovesOnlyThoseStayWhoAreSeenInPlace) {
  SceneUser& still = Add(0);
  // This and the next user fall just short of a limit: 0.79 is under four fifths unchanged, 0.66
  // under two thirds seen. The three after them would fail by area too, but contact or occlusion
  // exempts them from that check.
  SceneUser& moving = Add(10, 1, 0.79);
  SceneUser& shrunk = Add(20, 0.66);
  SceneUser& touched = Add(30, 0.5);
  SceneUser& hidden = Add(40, 0.1);
  SceneUser& behind = Add(50, 0.1);
  touched.inContact = true;
  hidden.partiallyOccluded = hidden.occluded = hidden.occludedBy[still.id] = true;
  behind.partiallyOccluded = behind.occluded = behind.occludedBy[moving.id] = true;
  HandleReset();
  EXPECT_TRUE(moving.alive) << "the camera stands still";

  Show(1500);
  ASSERT_TRUE(m_model.MotionSuspected());
  HandleReset();
  EXPECT_TRUE(still.alive);
  EXPECT_FALSE(moving.alive);
  EXPECT_FALSE(shrunk.alive);
  EXPECT_TRUE(touched.alive);
  EXPECT_TRUE(hidden.alive);
  EXPECT_FALSE(behind.alive) << "nobody is there any more who could hide him";
}

TEST_F(CameraResetTest, TwoWhoTouchLiveOrDieTogether) {
  for (double seen : {1.0, 0.3}) {
    SceneUser& first = Add(0, seen);
    SceneUser& second = Add(10);
    first.contactUserId = second.id;
    second.inContact = true;
    // The second round needs a depth other than 1500, or the model would see no new motion. There
    // the pair had 4.33 times one component's area and shows only 2, which is under two thirds.
    Show(seen == 1.0 ? 1500 : 1000);
    ASSERT_TRUE(m_model.MotionSuspected() || m_model.MotionDetected());
    HandleReset();
    EXPECT_EQ(first.alive, seen == 1.0);
    EXPECT_EQ(second.alive, seen == 1.0);
    if (second.alive) continue;
    // Each id is free once.
    const int id = scene.users.TakeFreeUserId();
    EXPECT_NE(scene.users.TakeFreeUserId(), id);
  }
}

TEST_F(CameraResetTest, AnotherRoomAfterABlockedViewHasOtherPeople) {
  const SceneUser& user = Add(0);
  Show(0, 20);
  HandleReset();
  // While the view is merely blocked, nobody is killed.
  EXPECT_TRUE(user.alive);
  Show(1500);
  ASSERT_TRUE(m_model.MotionDuringOcclusion());
  HandleReset();
  // He is seen whole and unchanged and would pass the area check, so his death shows that
  // everybody is killed in this case.
  EXPECT_FALSE(user.alive);
}

}  // namespace
