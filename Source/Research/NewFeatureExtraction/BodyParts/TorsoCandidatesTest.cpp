/*
 * Tests which torsos are offered, in which order and with which confidence. The first test varies
 * the settings and inputs and compares sources and confidences; the second checks the frames of
 * the turned copies. Torsos are made by rotating an upright one by a known angle.
 */
#include "Research/NewFeatureExtraction/BodyParts/TorsoCandidates.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Geometry/Quaternion.h"
#include "SensorUtilities/Geometry/TestMatrix3x3.h"

namespace {

using enum CandidateSource;
using Summary = std::vector<std::pair<CandidateSource, float>>;

Summary Summarize(std::span<const TorsoCandidate> torsos) {
  Summary summary;
  for (const TorsoCandidate& torso : torsos)
    summary.emplace_back(torso.m_nSource, torso.m_fConfidence);
  return summary;
}

FittedTorso TurnedBy(float angle, const XnVector3D& axis = {0, 1, 0}) {
  return MakeTorsoCandidate({{0, 0, 2000}, RotationAboutAxis(axis, angle)}, TorsoFitting, 1);
}

TEST(TorsoCandidatesTest, OthersStandInForAFitThatIsMissingOrTooFast) {
  const std::optional<PoseCandidate> last = PoseCandidate{};
  MotionModel motion;
  // The fits at 0.5 and 0.6 rad lie on either side of this limit, so only the second brings in the
  // previous torso.
  motion.torso.dt = 0.02f;  // allows 0.52 rad
  const Frame3D detected{{0, 0, 2100}};
  const struct {
    TorsoCandidateSettings settings;
    FittedTorso fitted;
    Frame3D detected;
    std::optional<PoseCandidate> previous;
    Summary expected;
  } cases[] = {
      {{}, TurnedBy(0.5f), detected, last, {{TorsoFitting, 1}}},
      {{}, TurnedBy(0.6f), detected, last, {{TorsoFitting, 1}, {Assumed, 0.5f}}},
      {{}, TurnedBy(0.6f), detected, {}, {{TorsoFitting, 1}}},
      {{}, {}, detected, last, {{Assumed, 0}, {TorsoDetector, 1}}},
      {{}, {}, {}, {}, {}},
      {{.addTorsoCandidateFromFitting = false}, TurnedBy(0), detected, {}, {{TorsoDetector, 1}}},
      {{.alwaysUseTorsoDetectorCandidate = true}, TurnedBy(0), detected, last, {{TorsoFitting, 1}, {TorsoDetector, 1}}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(Summarize(TorsoCandidates(c.settings).Update(c.fitted, c.detected, c.previous, motion)), c.expected)
        << &c - cases;
}

TEST(TorsoCandidatesTest, OneThatFacesAwayOnItsHeadIsTurnedRoundInEveryWay) {
  // The cosine of 2.5 rad is about -0.80, beyond the -0.707 at which an axis counts as reversed,
  // and a turn about X tilts the up and back axes alike.
  const FittedTorso fitted = TurnedBy(2.5f, {1, 0, 0});
  TorsoCandidates candidates({});
  const auto torsos = candidates.Update(fitted, {}, {}, {});
  ASSERT_EQ(Summarize(torsos),
            (Summary{{TorsoFitting, 1}, {MirroredTorso, 0.5f}, {UpsideDownTorso, 0.75f}, {UpsideDownTorso, 0.75f}}));
  // The order is the fit, its copy with the back axis reversed, then both of these with the up
  // axis reversed. So Z is positive at 1 and 3, and Y at 2 and 3.
  for (int i = 0; i < 4; ++i) {
    const Frame3D& frame = torsos[i].m_frame;
    EXPECT_EQ(frame.origin, fitted->m_frame.origin);
    EXPECT_NEAR(Determinant(frame.orientation), 1, 1e-5);
    EXPECT_EQ(frame.Axis(2).Z > 0, i % 2 == 1);
    EXPECT_EQ(frame.Axis(1).Y > 0, i >= 2);
  }

  // The cosine of 2.3 rad is about -0.67, which is not enough for a copy. This call ends the
  // validity of "torsos", so it must follow the loop.
  EXPECT_EQ(candidates.Update(TurnedBy(2.3f, {1, 0, 0}), {}, {}, {}).size(), 1);
  EXPECT_EQ(
      TorsoCandidates({.backfacingTorsoFix = false, .upsidedownTorsoFix = false}).Update(fitted, {}, {}, {}).size(), 1);
}

}  // namespace
