/*
 * Builds a depth scene of a person with one hand held forward and checks that the detector reports
 * the hand and the head each as what it is. The search for hands comes first, because the heads
 * are then asked for from the same frame.
 */
#include "ZorHandDetector.h"

#include <gtest/gtest.h>

#include "DepthScene.h"

namespace {

// Somebody who faces the camera.
constexpr XnPoint3D Head = {0, 350, 1800};
constexpr XnPoint3D Hand = {-350, 250, 1500};

void AddPerson(DepthScene& scene) {
  scene.AddBall(Head, 100);
  scene.AddLimb(Head, {0, 150, 1800}, 60);
  for (float x = -120; x <= 120; x += 40)
    scene.AddLimb({x, 100, 1800}, {x, -600, 1800}, 110);
}
void AddHand(DepthScene& scene) {
  // The hand is 300 mm nearer than the head, and the limb below it is the forearm that the filter
  // asks for.
  scene.AddBall(Hand, 50);
  scene.AddLimb(Hand, {-350, -50, 1600}, 35);
}

std::vector<XnPoint3D> Positions(const ZoPointBox& candidates) {
  std::vector<XnPoint3D> positions;
  for (int label = 1; label < candidates.Count(); ++label)
    if (candidates[label].Exists()) positions.push_back(candidates[label].position);
  return positions;
}

class ZorHandDetectorTest : public testing::Test {
protected:
  std::vector<XnPoint3D> FindHands(bool forearmFilter = false) {
    // Each search gets a new frame number, since the regions of one frame are searched only once.
    const ZoDepthMapContainer frame = m_scene.Frame(++m_nFrame);
    m_detector.FindHandCandidates(frame, frame.Bounds(), nullptr, 1, forearmFilter, m_candidates);
    return Positions(m_candidates);
  }

  DepthScene m_scene;
  ZorHandDetector m_detector;
  ZoPointBox m_candidates;
  int m_nFrame = 0;
};

TEST_F(ZorHandDetectorTest, TellsHandsFromHeads) {
  AddPerson(m_scene);
  AddHand(m_scene);
  const std::vector<XnPoint3D> hands = FindHands(true);
  ASSERT_EQ(hands.size(), 1u);
  EXPECT_LT(Distance3(hands[0], Hand), 80) << hands[0];

  // The number is not raised here: for a frame that was not searched yet the answer would be
  // false.
  ASSERT_TRUE(m_detector.FindHeadCandidates(m_scene.Frame(m_nFrame), m_candidates));
  const std::vector<XnPoint3D> heads = Positions(m_candidates);
  ASSERT_EQ(heads.size(), 1u);
  EXPECT_LT(Distance3(heads[0], Head), 120) << heads[0];
}

}  // namespace
