/*
 * Checks the fitted lines against an upright leg whose halves are 400 mm long. The fixture sets
 * that leg up as last frame's, and each case fills fresh evidence with evenly spaced points before
 * Fit runs a new LegFitting on it. The cases differ in which samples should survive the cuts, and
 * the resulting line, or its absence, shows whether they did.
 */
#include "Research/NewFeatureExtraction/Limbs/LegFitting.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestLabelledScene.h"

namespace {

// An upright leg.
constexpr XnVector3D Down{0, -1, 0};
constexpr XnPoint3D Hip{0, 0, 2800}, Knee{0, -400, 2800}, Foot{0, -800, 2800};

// Adds eleven points, both ends included.
void AddPoints(const XnPoint3D& first, const XnPoint3D& last, std::vector<Vector3DFP>& pointsQ4) {
  for (float step = 0; step <= 10; ++step)
    pointsQ4.push_back(ToLegPoint(first + (last - first) * (step / 10)));
}

class LegFittingTest : public testing::Test {
protected:
  LegFittingTest() {
    m_test.body.upperLegLength = m_test.body.lowerLegLength = 400;
    m_test.ShowLabelled(0);
    m_leg.previous = CopyPreviousLimb({}, {true, Hip, Knee, Foot, {}, {}, {}});
  }

  void Fit(LegEvidence& evidence) {
    evidence.hipFromTorso = Hip;
    const LegInput input{m_settings, m_test.body, m_test.levels[QQVGA], m_test.segmentation.Labels().upscaled,
                         TestTrackerScene::UserId};
    LegFitting().FitLegSegments(input, m_leg, evidence);
  }

  TestLabelledScene m_test{Simulation::Person(0, 2800)};
  LegTrackerSettings m_settings;
  TrackedLeg m_leg;
};

TEST_F(LegFittingTest, AFootThatIsSeenDoesNotBendTheShanksLine) {
  const struct {
    const char* what;
    bool isVisible, isTracked, hasOblongPixels, facesSensor, isTrimmed;
  } cases[] = {
      {"by the shank's pixels", true, false, true, false, true},
      {"also when the foot was only followed", false, true, true, false, true},
      {"not when the end is hidden", false, false, true, true, false},
      {"not by pixels in a lump", true, false, false, false, false},
      {"then by the samples, if the leg points at the camera", true, false, false, true, true},
      {"but not for a foot that was only followed", false, true, false, true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    LegEvidence evidence;
    AddPoints(Knee + Down * 20, Knee + Down * 300, evidence.edgeSamplesQ4);
    // The foot's samples lean up to 200 mm towards the camera, so the line comes out upright only
    // if they are gone. The cut at 320 mm below the knee falls between them and the shank's, which
    // end at 300.
    AddPoints(Knee + Down * 340, Foot - XnVector3D{0, 0, 200}, evidence.edgeSamplesQ4);
    // The lump covers the last 130 mm. Its four pixels before the ankle are enough to count, but
    // deviate by only about 15 mm where 40 are needed.
    AddPoints(c.hasOblongPixels ? Knee : Knee + Down * 270, Foot, evidence.shankPixelsQ4);
    if (c.isTracked) evidence.trackedFoot = Foot;
    // The leg is shared by all cases, so each sets both of its flags.
    m_leg.footVisibility = c.isVisible ? LimbVisibility::Partial : LimbVisibility::Hidden;
    m_leg.legFacingSensor = c.facesSensor;

    Fit(evidence);
    ASSERT_TRUE(evidence.shankLine);
    // This works both ways: where nothing is trimmed, the line must be bent.
    EXPECT_EQ(Distance3(evidence.shankLine->direction, Down) < 0.01f, c.isTrimmed) << evidence.shankLine->direction;
  }
}

// The limit lies at 160 mm, between the 161 and 159 mm of the first two cases. In the third the
// samples span 300 mm, but those below the hip only 90.
TEST_F(LegFittingTest, AThighNeedsSamplesAlongEnoughOfIt) {
  const struct {
    const char* what;
    XnPoint3D first, last;
    bool isReliable;
  } cases[] = {
      {"two fifths of its length", Hip + Down * 100, Hip + Down * 261, true},
      {"less", Hip + Down * 100, Hip + Down * 259, false},
      {"those above the hip do not count", Hip - Down * 200, Hip + Down * 100, false},
      {"nor those far away", {2000, 0, 2800}, {2300, -300, 2800}, false},
  };
  for (const auto& c : cases) {
    LegEvidence evidence;
    AddPoints(c.first, c.last, evidence.edgeSamplesQ4);
    Fit(evidence);
    EXPECT_EQ(evidence.thighLine.has_value(), c.isReliable) << c.what;
  }
}

}  // namespace
