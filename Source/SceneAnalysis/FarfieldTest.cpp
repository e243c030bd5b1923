/*
 * Checks the background model on drawn depth pictures of 160x120 pixels. A test draws into the
 * scene, sets shadow, labels and users where it needs them, and Show passes the frames through
 * Update and AgeBackground. Scene and inputs keep their content until a test changes them, so the
 * steps of a test build on each other.
 */
#include "SceneAnalysis/Farfield.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "SensorUtilities/Background/TestFarfieldScene.h"

namespace {

using testing::Each;
using testing::Eq;

constexpr int Wall = 4000;                // mm
constexpr Rect2D Middle{76, 50, 83, 69};  // too small to look like camera motion

class FarfieldTest : public testing::Test {
protected:
  FarfieldTest() { Allocate(m_model, true); }

  void Allocate(Farfield& model, bool useSSE) {
    model.Allocate(QQVGA, useSSE, Farfield::DefaultMargin, m_scene.Converter(), m_scene.ShiftToDepth());
  }
  // The same labels serve as those of the frame before and of this one.
  void Show(int frames = 1) {
    while (frames-- > 0) {
      m_model.Update(m_scene.Next(), m_shadow, m_labels, m_users);
      m_model.AgeBackground(m_labels);
    }
  }
  void LearnWall() {
    m_scene.Fill(Wall);
    Show(10);
  }
  int BackgroundInTheMiddle() const { return m_model.Background()(80, 60); }

  TestFarfieldScene m_scene{QQVGA};
  Farfield m_model;
  Array2D<uint16_t> m_shadow{120, 160};
  Array2D<uint16_t> m_labels{120, 160};
  std::vector<Farfield::User> m_users;
};

// Where somebody touches a piece of furniture, the pixels along it are uncertain.
TEST_F(FarfieldTest, MaskLeavesOutPixelsBesideABackgroundAsNear) {
  m_scene.Fill(Wall);
  m_scene.Draw({84, 0, 159, 119}, 2500);
  Show(10);
  m_scene.Draw(Middle, 2500);
  Show();
  EXPECT_EQ(m_model.Foreground()(83, 60), 2500);
  // Column 83 is foreground by its own background, but its neighbour 84 has a background just as
  // near, so the mask leaves it out. Column 82 has only the wall around it.
  EXPECT_EQ(m_model.GetForegroundMask()(83, 60), 0);
  EXPECT_EQ(m_model.GetForegroundMask()(82, 60), 1);
}

// A background is lost where it lies nearer than the edge that throws the projector's shadow on it.
TEST_F(FarfieldTest, ShadowClearsABackgroundThatCannotBeThere) {
  // The caster must be more than 6 shifts nearer than the background: 6 leaves the wall, 7 removes
  // it.
  for (const auto& [caster, isCleared] : {std::pair(6, false), std::pair(7, true)}) {
    m_shadow.Fill(0);
    LearnWall();
    m_scene.Draw(Middle, 0);
    m_shadow.Fill(Middle, m_scene.ToShift(Wall) + caster);
    // One frame short of the three in shadow that clearing takes.
    Show(2);
    EXPECT_EQ(BackgroundInTheMiddle(), m_scene.ToShift(Wall));
    // Pixels in shadow do not age, so with a caster of 6 the wall outlasts 14 frames without
    // depth.
    Show(12);
    EXPECT_EQ(BackgroundInTheMiddle() == Farfield::NoBackground, isCleared) << caster;
  }
}

// Something still appears where no background is known: furniture is learnt, a person is not.
class EmptyBackgroundTest : public FarfieldTest {
protected:
  void ShowObject() {
    m_scene.Fill(Wall);
    // The hole is larger than the object on all sides, so the object touches no known background
    // and the users decide.
    m_scene.Draw({50, 20, 109, 99}, 0);
    Show(25);
    m_scene.Draw(Middle, 2500);
    Show(3);
  }
  bool IsLearnt() const { return BackgroundInTheMiddle() == m_scene.ToShift(2500); }
};

TEST_F(EmptyBackgroundTest, ObjectIsLearntUnlessAUserIsNear) {
  struct Case {
    const char* name;
    std::vector<Farfield::User> users;
    bool isLearnt;
  };
  const Box3D<int> beside{89, 50, 2600, 99, 69, 2800};  // 6 pixels, 104 mm at 2500 mm
  // 5 pixels, about 87 mm, are within the reach of 100.
  const Box3D<int> touching{88, 50, 2600, 99, 69, 2800};
  // The reach forward ends at 4100 - 1500 = 2600 mm, short of the object at 2500.
  const Box3D<int> behind{76, 50, 4100, 83, 69, 4200};
  const Case cases[] = {{"nobody", {}, true},
                        {"beside", {{beside, false}}, true},
                        {"touching", {{touching, false}}, false},
                        {"far behind", {{behind, false}}, true},
                        {"hidden by it", {{behind, true}}, false}};
  for (const Case& c : cases) {
    // Otherwise an object learnt in one case would be background in the next.
    m_model.Reset();
    m_users = c.users;
    ShowObject();
    EXPECT_EQ(IsLearnt(), c.isLearnt) << c.name;
  }
}

// Near a user, what continues the known background is furniture that he uncovered, or his own arm on it.
TEST_F(EmptyBackgroundTest, WhatTouchesTheRoomNearAUserIsLearntUnlessItWasTheUser) {
  for (const bool wasUser : {false, true}) {
    m_model.Reset();
    m_users = {{{70, 50, 2500, 90, 69, 2600}, false}};
    m_labels.Fill({70, 50, 90, 69}, wasUser);
    m_scene.Fill(Wall);
    m_scene.Draw({84, 0, 159, 119}, 2500);
    // The hole ends at column 83, so the object's right edge meets furniture of the same depth at
    // 84, and the labels reach across to it.
    m_scene.Draw({50, 20, 83, 99}, 0);
    Show(25);
    m_scene.Draw(Middle, 2500);
    Show();
    EXPECT_EQ(IsLearnt(), !wasUser);
  }
}

TEST_F(FarfieldTest, ForegroundThatIsNobodysIsLearntAfter150Frames) {
  LearnWall();
  m_scene.Draw(Middle, 2500);
  m_labels.Fill({76, 50, 83, 59}, 1);
  // The counter is then at 150 and learning needs more, so the 151st frame does it.
  Show(150);
  EXPECT_EQ(m_model.Background()(80, 65), m_scene.ToShift(Wall));
  Show();
  EXPECT_EQ(m_model.Background()(80, 65), m_scene.ToShift(2500));
  EXPECT_EQ(m_model.Background()(80, 55), m_scene.ToShift(Wall)) << "this part is a user";
}

TEST_F(FarfieldTest, AnotherSceneAfterABlockedViewIsLearntAnew) {
  LearnWall();
  // The unchanged wall comes first, so that 1500 mm is still compared with the old room.
  for (const auto& [depth, isOther] : {std::pair(Wall, false), std::pair(1500, true)}) {
    m_scene.Fill(0);
    Show(20);
    EXPECT_TRUE(m_model.Occluded());
    m_scene.Fill(depth);
    Show();
    EXPECT_FALSE(m_model.Occluded());
    EXPECT_EQ(m_model.MotionDuringOcclusion(), isOther);
    EXPECT_THAT(m_model.GetForegroundMask(), Each(Eq(0)));
    Show(3);
    EXPECT_THAT(m_model.Background(), Each(Eq(m_scene.ToShift(depth))));
  }
}

TEST_F(FarfieldTest, BackgroundThatWasForgottenBeforeTheViewWasBlockedReturns) {
  LearnWall();
  // 140 x 100 of 19200 pixels, or 73 %, have no depth, which does not yet count as a blocked view.
  m_scene.Draw({10, 10, 149, 109}, 0);
  Show(15);
  EXPECT_FALSE(m_model.Occluded());
  EXPECT_EQ(BackgroundInTheMiddle(), Farfield::NoBackground);
  m_scene.Fill(0);
  Show(5);
  m_scene.Fill(Wall);
  // The object hides the wall here, so the wall's shift cannot be learnt from this frame and must
  // come from the reference.
  m_scene.Draw(Middle, 2500);
  Show();
  EXPECT_EQ(BackgroundInTheMiddle(), m_scene.ToShift(Wall));
}

TEST_F(FarfieldTest, VectorAndScalarKernelsAgree) {
  Farfield scalar;
  Allocate(scalar, false);
  std::mt19937 random(7);
  for (int frame = 0; frame < 120; ++frame) {
    m_scene.Fill(Wall);
    // By the last frame the box is in columns 119 to 149 at 3190 mm, still inside the picture.
    m_scene.Draw({frame, 20, frame + 30, 100}, 2000 + 10 * frame);
    for (uint16_t& depth : m_scene.Drawing())
      depth = random() % 20 == 0 ? 0 : static_cast<uint16_t>(depth + random() % 60);
    for (uint16_t& shadow : m_shadow)
      shadow = random() % 4 == 0 ? static_cast<uint16_t>(900 + random() % 150) : 0;
    m_users = {{{frame, 20, 2000, frame + 30, 100, 4000}, frame % 2 == 0}};
    // Taken once, so that both models get the same frame.
    const FarfieldFrame input = m_scene.Next();
    for (Farfield* model : {&m_model, &scalar}) {
      model->Update(input, m_shadow, m_labels, m_users);
      model->AgeBackground(m_labels);
    }
    ASSERT_TRUE(std::ranges::equal(scalar.Background(), m_model.Background())) << "frame " << frame;
    ASSERT_TRUE(std::ranges::equal(scalar.GetForegroundMask(), m_model.GetForegroundMask())) << "frame " << frame;
    ASSERT_EQ(scalar.MotionDetected(), m_model.MotionDetected());
  }
}

}  // namespace
