// What an application sees of people and of the floor, on synthetic scenes whose truth is known.

#include <gtest/gtest.h>

#include <array>
#include <map>
#include <memory>

#include "TestCamera.h"

namespace {

using namespace Simulation;

// Plays a synthetic scene frame by frame into a scene node, so that a test can compare the node's
// labels with the truth in the frame. Show() sets m_labels and m_pFrame together, so both speak of
// the same frame. IdOf() and LabelledPixels() read them and need a shown frame first.
class SceneTest : public testing::Test {
protected:
  // Renders the frame and hands it to a scene node, which is made with the first one.
  void Show(int i) {
    const Frame& frame = scene.Render(i);
    // The camera is made this late so that a test can still set scene.camera in its first lines. A
    // later change, such as the pan in the bump tests, alters what the scene renders but not the
    // mode of this camera.
    if (!m_pCamera) {
      m_pCamera = std::make_unique<TestCamera>(scene.camera);
      Check(m_analyzer.Create(m_pCamera->context), "scene node");
    }
    m_pCamera->Show(frame);
    m_analyzer.GetMetaData(m_labels);
    m_pFrame = &frame;
  }
  // Goes on after the last frame shown and stops before end. Repeated calls therefore continue one
  // timeline, and a call whose end is already past shows nothing.
  void ShowUntil(int end) {
    while (m_nNext < end)
      Show(m_nNext++);
  }
  // A frame of the scene as it is now, whatever the people's time is.
  void ShowNext() { Show(m_nNext++); }

  // The id that most of a person's pixels carry, 0 for none.
  int IdOf(int person) const {
    // Unlabelled pixels count too, under 0: a person with 60 pixels of id 1 and 40 without a label
    // gives 1, the other way round 0. The map runs upwards and a candidate must have more pixels
    // to win, so a tie goes to the smaller id.
    std::map<int, int> counts;
    for (std::size_t p = 0; p < m_pFrame->labels.size(); ++p)
      if (m_pFrame->labels[p] == person + 1) ++counts[m_labels.Data()[p]];
    int best = 0;
    for (const auto& [id, count] : counts)
      if (count > counts[best]) best = id;
    return best;
  }
  int LabelledPixels() const {
    int count = 0;
    for (std::size_t p = 0; p < m_pFrame->depth.size(); ++p)
      count += m_labels.Data()[p] != 0;
    return count;
  }
  // Keeps the status in m_nFloorStatus instead of checking it, since one test wants a floor and
  // another wants none.
  XnPlane3D Floor() {
    XnPlane3D floor{};
    m_nFloorStatus = m_analyzer.GetFloor(floor);
    return floor;
  }

  Scene scene;
  xn::SceneAnalyzer m_analyzer;
  xn::SceneMetaData m_labels;
  const Frame* m_pFrame = nullptr;
  XnStatus m_nFloorStatus = XN_STATUS_OK;
  int m_nNext = 0;

private:
  std::unique_ptr<TestCamera> m_pCamera;
};

TEST_F(SceneTest, SomebodyWhoWalksInGetsTheFirstIdAndKeepsIt) {
  Person ann(-2200, 2700);
  ann.Wait(Second).WalkTo(0, 2700).Take(Psi(), 2 * Second).Wave(Right).WalkTo(2200, 2700);
  scene.people = {ann};
  int seen = 0, wrongFrames = 0;
  while (m_nNext < ann.Length()) {
    ShowNext();
    const int pixels = m_pFrame->people[0].pixels;
    if (pixels == 0) {
      EXPECT_EQ(LabelledPixels(), 0) << "nobody there in frame " << m_nNext;
      continue;
    }
    // 800 mm of a person at 2.7 m are 170 rows; the strip that shows first is narrow.
    if (pixels > 170 * 10) ++seen;
    // The first five frames with enough of the person in view are not judged. From the sixth on, a
    // frame with even one visible pixel counts, so the id must also hold in the narrow strip left
    // at the end of the walk out.
    if (seen > 5) wrongFrames += IdOf(0) != 1;

    int behind = 0;
    // A labelled pixel more than 450 mm behind the torso is taken for background. One percent of
    // them is allowed, so 50 of 5000 labelled pixels.
    for (std::size_t p = 0; p < m_pFrame->depth.size(); ++p)
      behind += m_labels.Data()[p] != 0 && m_pFrame->depth[p] > m_pFrame->people[0].joints[XN_SKEL_TORSO].Z + 450;
    EXPECT_LE(behind * 100, LabelledPixels()) << "the label spills over the background in frame " << m_nNext;
  }
  // Without this the check below would also pass if the person had hardly been in view.
  EXPECT_GT(seen, 100);
  EXPECT_EQ(wrongFrames, 0);
}

TEST_F(SceneTest, ABoxThatMovesIsNobody) {
  scene.boxes = {{-2300, 2500, 400, 600, 400}};
  ShowUntil(Second);
  for (int i = 0; i < 100; ++i) {
    // In 100 steps of 35 the box goes from x = -2300 to 1200, and no frame on the way may have a
    // label.
    scene.boxes[0].x += 35;
    ShowNext();
    ASSERT_EQ(LabelledPixels(), 0) << "frame " << m_nNext;
  }
}

TEST_F(SceneTest, PeopleWhoCrossKeepTheirIds) {
  Person near(-1500, 2000), far(2200, 3000);
  // Seen from the camera they swap sides: x/z of the near one rises from -0.25 to 0.75, while that
  // of the far one falls from 0.3 to about -0.37. The near one thus passes in front of the other.
  near.Wait(Second).WalkTo(-500, 2000).Wait(Second).WalkTo(1500, 2000).WalkTo(500, 2000).Wait(Second);
  far.Wait(Second).WalkTo(900, 3000).Wait(Second).WalkTo(-1100, 3000).Wait(Second);
  scene.people = {near, far};
  const int apart = 100;
  ShowUntil(apart);
  const std::array ids = {IdOf(0), IdOf(1)};
  // Two missing or equal ids would make the comparisons at the end worthless.
  ASSERT_TRUE(ids[0] != 0 && ids[1] != 0 && ids[0] != ids[1]);
  ShowUntil(std::max(near.Length(), far.Length()));
  EXPECT_EQ(IdOf(0), ids[0]);
  EXPECT_EQ(IdOf(1), ids[1]);
}

TEST_F(SceneTest, PeopleWhoTouchAndPartKeepTheirIds) {
  Person left(-2200, 2500), right(2200, 2500);
  left.Wait(Second).WalkTo(-700, 2500).Wait(Second);
  right.Wait(Second).WalkTo(700, 2500).Wait(Second);
  std::array<int, 2> ids{};
  for (float place : {230.f, 150.f}) {  // side by side, and one half before the other
    // Both scripts grow with each round, and their old length is the frame where the two still
    // stand apart. The scripts mirror each other, so the length of one serves for both.
    const int apart = left.Length();
    left.WalkTo(-place, 2500).Wait(Second).WalkTo(-700, 2500).Wait(Second);
    right.WalkTo(place, 2500).Wait(Second).WalkTo(700, 2500).Wait(Second);
    scene.people = {left, right};
    ShowUntil(apart);
    // Taken in the first round and kept, so the second round also shows that the ids outlived the
    // first touch.
    if (ids[0] == 0) ids = {IdOf(0), IdOf(1)};
    ASSERT_TRUE(ids[0] != 0 && ids[1] != 0 && ids[0] != ids[1]);
    ShowUntil(left.Length());
    EXPECT_EQ(IdOf(0), ids[0]) << place;
    EXPECT_EQ(IdOf(1), ids[1]) << place;
  }
}

TEST_F(SceneTest, SomebodyWhoLeavesAndReturnsAtTheSameSideIsTheSameUser) {
  Person ann(-2200, 2500);
  ann.Wait(Second).WalkTo(0, 2500).Wait(Second).WalkTo(-2200, 2500).Wait(Second).WalkTo(0, 2500).Wait(Second);
  scene.people = {ann};
  ShowUntil(Second + 63 + Second);
  ASSERT_EQ(IdOf(0), 1);
  ShowUntil(ann.Length());
  // The same number as before the person left, so a fresh id on the return would fail here.
  EXPECT_EQ(IdOf(0), 1);
}

TEST_F(SceneTest, SomebodyWhoPopsUpIsFoundOnceHeMoves) {
  Person ann(0, 2500);
  ann.Wait(4 * Second).WalkTo(1000, 2500).Wait(Second);
  ann.appears = 2 * Second;
  scene.people = {ann};
  ShowUntil(3 * Second);
  // The person has been standing there for a second by now, but has not moved yet.
  EXPECT_EQ(LabelledPixels(), 0);
  ShowUntil(ann.Length());
  EXPECT_NE(IdOf(0), 0);
}

TEST_F(SceneTest, ABumpedCameraStartsAnew) {
  Person ann(-2200, 2500);
  ann.Wait(Second).WalkTo(0, 2500).Wait(5 * Second).WalkTo(1000, 2500).Wait(Second);
  scene.people = {ann};
  ShowUntil(150);
  ASSERT_EQ(IdOf(0), 1);
  scene.camera.pan = 4;
  for (int i = 0; i < 30; ++i) {
    ShowNext();
    // Label 1 may stay or vanish after the pan, but a higher one would be a new user made out of
    // the shifted room.
    for (std::size_t p = 0; p < m_pFrame->depth.size(); ++p)
      ASSERT_LE(m_labels.Data()[p], 1) << "the moved room is taken for somebody, " << i << " frames after the bump";
  }
  ShowUntil(ann.Length());
  EXPECT_NE(IdOf(0), 0);
}

TEST_F(SceneTest, NobodyIsNewForASecondAfterABump) {
  constexpr int Bump = 40;
  Person ann(-1900, 2500);
  // The person sets off four frames after the pan, so the walk falls into the time in which nobody
  // new may be reported.
  ann.Wait(Bump + 4).WalkTo(0, 2500);
  scene.boxes = {{-1000, 3800, 700, 1800, 500}, {1000, 3600, 700, 1800, 500}};
  scene.people = {ann};
  ShowUntil(Bump);
  scene.camera.pan = 4;
  ShowUntil(Bump + Second);
  EXPECT_EQ(LabelledPixels(), 0);
  ShowUntil(ann.Length());
  EXPECT_NE(IdOf(0), 0);
}

// He was learnt as a part of the room and never comes in front of it.
TEST_F(SceneTest, SomebodyWhoBacksAwayIsFoundByHisMotion) {
  Person ann(0, 2500);
  ann.Wait(40).Do(Second, [](Stance& stance, int frame) { stance.z += 20.0f * static_cast<float>(frame); });
  scene.people = {ann};
  ShowUntil(ann.Length());
  EXPECT_EQ(IdOf(0), 1);
}

TEST_F(SceneTest, UsersSurviveABlockedView) {
  Person ann(-2200, 2500);
  ann.Wait(Second).WalkTo(0, 2500).Wait(6 * Second);
  scene.people = {ann};
  ShowUntil(130);
  ASSERT_EQ(IdOf(0), 1);
  scene.boxes = {{0, 0, 600, 2000, 600}};  // a hand before the lens: no depth anywhere
  ShowUntil(160);
  EXPECT_EQ(LabelledPixels(), 0);
  scene.boxes.clear();
  ShowUntil(200);
  EXPECT_EQ(IdOf(0), 1);
}

class FloorTest : public SceneTest, public testing::WithParamInterface<float> {};

TEST_P(FloorTest, IsFoundInTheFourthFrame) {
  scene.camera.pitch = GetParam();
  // Shows frames 0 to 2, so the first pass of the loop judges the fourth frame.
  ShowUntil(3);
  for (int i = 0; i < 20; ++i) {
    ShowNext();
    const XnPlane3D floor = Floor();
    const XnVector3D& expected = m_pFrame->floor.vNormal;
    EXPECT_EQ(m_nFloorStatus, XN_STATUS_OK);
    EXPECT_NEAR(floor.vNormal.X, expected.X, 0.02);
    EXPECT_NEAR(floor.vNormal.Y, expected.Y, 0.02);
    EXPECT_NEAR(floor.vNormal.Z, expected.Z, 0.02);
    // The camera is the origin, so its height is the negative product of normal and point: a
    // normal of (0, 1, 0) and a point at Y = -800 give 800. The tolerance is then 32 mm.
    const float height =
        -(floor.vNormal.X * floor.ptPoint.X + floor.vNormal.Y * floor.ptPoint.Y + floor.vNormal.Z * floor.ptPoint.Z);
    EXPECT_NEAR(height, scene.camera.height, 0.04 * scene.camera.height);
  }
}
INSTANTIATE_TEST_SUITE_P(Pitches, FloorTest, testing::Values(0.0f, 10.0f, 20.0f));

TEST_F(SceneTest, AWallIsNoFloor) {
  scene.room.back = 1300;  // fills the picture at 800 mm above the floor
  ShowUntil(Second);
  // Called for the status it leaves behind; the plane itself is not used.
  Floor();
  EXPECT_NE(m_nFloorStatus, XN_STATUS_OK);
}

}  // namespace
