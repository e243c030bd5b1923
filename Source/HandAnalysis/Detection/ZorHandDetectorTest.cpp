/*
 * Tests which hands, heads and forearms the detector finds in depth scenes of 160 x 120 pixels,
 * built from balls, arms and a person. The fixture gives each test its own scene and detector; its
 * helpers run a search and turn the labelled boxes into world positions, so that the cases can
 * compare counts and distances. As the detector remembers the frame it searched, a changed scene
 * is seen only with a new frame id, another timestamp or a partial region.
 */
#include "HandAnalysis/Detection/ZorHandDetector.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestPerson.h"
#include "SensorUtilities/Files/TestFile.h"

namespace {

constexpr TestPerson Person;
// With X at -350 the hand lands in the left half of the image, columns 0 to 79, which the tests of
// motion and regions rely on.
constexpr XnPoint3D Hand = {-350, 250, 1500};

std::vector<XnPoint3D> Positions(const ZoPointBox& candidates) {
  std::vector<XnPoint3D> positions;
  // Index 0 is no candidate, and labels whose box does not exist are left out.
  for (int label = 1; label < candidates.Count(); ++label)
    if (candidates[label].Exists()) positions.push_back(candidates[label].position);
  return positions;
}

class ZorHandDetectorTest : public testing::Test {
protected:
  std::vector<XnPoint3D> FindHands(const ZoDepthMapContainer& frame, const Rect2D& region, bool forearmFilter = false,
                                   const Array2D<uint16_t>* motion = nullptr) {
    ZoPointBox candidates;
    m_detector.FindHandCandidates(frame, region, motion, 1, forearmFilter, candidates);
    return Positions(candidates);
  }
  std::vector<XnPoint3D> FindHands(int frameId, bool forearmFilter = false, const Array2D<uint16_t>* motion = nullptr) {
    return FindHands(m_scene.Frame(frameId), Rect2D::Whole(160, 120), forearmFilter, motion);
  }

  TestDepthScene m_scene;
  ZorHandDetector m_detector;
};

TEST_F(ZorHandDetectorTest, TellsHandsFromHeads) {
  Person.AddTo(m_scene);
  AddArm(m_scene, Hand, {-350, -50, 1600});
  const std::vector<XnPoint3D> hands = FindHands(1);
  ASSERT_EQ(hands.size(), 1u);
  EXPECT_LT(Distance3(hands[0], Hand), 80) << hands[0];

  ZoPointBox candidates;
  const Rect2D whole = Rect2D::Whole(160, 120);
  ASSERT_TRUE(m_detector.FindHeadCandidates(m_scene.Frame(1), whole, false, candidates));
  const std::vector<XnPoint3D> heads = Positions(candidates);
  ASSERT_EQ(heads.size(), 1u);
  EXPECT_LT(Distance3(heads[0], Person.head), 130) << heads[0];
  ASSERT_TRUE(m_detector.GetComponents(m_scene.Frame(1), whole, false, candidates));
  EXPECT_EQ(Positions(candidates).size(), 2u);
  // The components belong to frame 1, which was searched above, so asking for frame 2 gives false.
  EXPECT_FALSE(m_detector.GetComponents(m_scene.Frame(2), whole, false, candidates));
}

TEST_F(ZorHandDetectorTest, FindsForearms) {
  struct Case {
    const char* what;
    XnPoint3D elbow;
    bool beforeTrunk;
    bool isForearm;
  };
  // The hand stays in place and the elbow moves. From Y = 250 an elbow at -50 makes 300 mm of arm,
  // one at 150 only 100 mm, which is too short. An elbow at Hand makes no arm at all, and the
  // trunk behind must not pass for one.
  const Case cases[] = {
      {"straight down", {-350, -50, 1500}, false, true},   {"behind the hand", {-350, -20, 1650}, false, true},
      {"before the trunk", {-350, -50, 1500}, true, true}, {"towards the camera", {-350, -20, 1350}, false, false},
      {"too short", {-350, 150, 1500}, false, false},      {"none but the trunk", Hand, true, false}};
  int frameId = 0;
  for (const Case& c : cases) {
    m_scene.Clear();
    AddArm(m_scene, Hand, c.elbow);
    if (c.beforeTrunk) TestPerson{.head = {-350, 600, 1900}}.AddTo(m_scene);
    // Without a new id the detector would answer from the scene of the case before.
    ++frameId;
    EXPECT_EQ(FindHands(frameId).size(), 1u) << c.what;
    EXPECT_EQ(FindHands(frameId, true).size(), c.isForearm ? 1u : 0u) << c.what;
  }
}

TEST_F(ZorHandDetectorTest, FindsWhatMoves) {
  AddArm(m_scene, Hand, {-350, -50, 1600});
  AddArm(m_scene, {350, 250, 1500}, {350, -50, 1600});
  Array2D<uint16_t> motion(120, 160, 0);
  // The map was made with its rows first, but the rectangle is minX, minY, maxX, maxY: this marks
  // the left half, where X is negative.
  motion.Fill({0, 0, 79, 119}, 1);
  EXPECT_EQ(FindHands(1).size(), 2u);
  const std::vector<XnPoint3D> moving = FindHands(1, true, &motion);
  ASSERT_EQ(moving.size(), 1u);
  EXPECT_LT(moving[0].X, 0);

  ZoPointBox untouched;
  untouched.Reset(7);
  // With a motion map of another size than the frame the call leaves the candidates as they were,
  // so the count stays 7.
  const Array2D<uint16_t> other(60, 80, 1);
  m_detector.FindHandCandidates(m_scene.Frame(1), Rect2D::Whole(160, 120), &other, 1, false, untouched);
  EXPECT_EQ(untouched.Count(), 7);
}

TEST_F(ZorHandDetectorTest, SearchesAFrameOnce) {
  const Rect2D whole = Rect2D::Whole(160, 120);
  m_scene.AddBall(Hand, 50);
  EXPECT_EQ(FindHands(1).size(), 1u);
  m_scene.Clear();
  // The same frame is not looked at again, unless a part of it is wanted, or it is not the same.
  EXPECT_EQ(FindHands(1).size(), 1u);
  EXPECT_EQ(FindHands(m_scene.Frame(1), {0, 0, 100, 119}).size(), 0u);
  m_scene.AddBall(Hand, 50);
  // The container refers to the scene's pixels and has no copy, so the ball's removal shows once
  // the new timestamp leads to a new search.
  ZoDepthMapContainer frame = m_scene.Frame(1);
  EXPECT_EQ(FindHands(frame, whole).size(), 1u);
  m_scene.Clear();
  frame.timestamp += 1000000;
  EXPECT_EQ(FindHands(frame, whole).size(), 0u);
}

TEST_F(ZorHandDetectorTest, SearchesOnlyInsideTheRegion) {
  m_scene.AddBall(Hand, 50);
  m_scene.AddBall({350, 250, 1500}, 50);
  // Each region holds the left ball and not the right one. The second shows that a region may
  // reach beyond the map.
  for (const Rect2D& region : {Rect2D{0, 0, 79, 119}, {-100, -100, 79, 1000}, {5, 0, 79, 60}})
    EXPECT_EQ(FindHands(m_scene.Frame(1), region).size(), 1u);
  // In turn: a default region, one to the right of the map, one with minX above maxX, the two
  // bottom rows, and six columns between the balls.
  for (const Rect2D& region : {Rect2D{}, {200, 0, 300, 119}, {80, 0, 79, 119}, {0, 118, 159, 119}, {70, 0, 75, 119}})
    EXPECT_EQ(FindHands(m_scene.Frame(1), region).size(), 0u);
}

TEST_F(ZorHandDetectorTest, ReadsItsSettingsUpToTheFirstMissingOne) {
  m_scene.AddBall(Hand, 50);
  const auto findWith = [&](const char* settings) {
    const TestFile file(std::string("[HandDetector]\n") + settings);
    // A new detector for each text, so that neither earlier settings nor a remembered frame 1
    // decide the result.
    ZorHandDetector detector;
    detector.Init(file.Path());
    ZoPointBox candidates;
    detector.FindHandCandidates(m_scene.Frame(1), Rect2D::Whole(160, 120), nullptr, 1, false, candidates);
    return Positions(candidates).size();
  };
  // The front of the ball is at 1450 mm, beyond 1400, so it is not found when the limit is read.
  // Without MaxDistanceForCC the reading stops before the limit, and the default one keeps the
  // ball.
  EXPECT_EQ(findWith("MaxDistanceForCC=50\nMaxSupportedDepth=1400\n"), 0u);
  EXPECT_EQ(findWith("MaxSupportedDepth=1400\n"), 1u);
}

}  // namespace
