/*
 * Checks which points of small hand-made chains come out as corners and references, then tries
 * long noisy chains with fixed seeds, so that a failure repeats. The table runs through both
 * modes, and the later tests each take up one rule: the two thresholds, pruning, marks, the second
 * representation and the pairing of references with pieces. Most calls go through a helper that
 * builds a new simplifier.
 */
#include "SensorUtilities/Geometry/PolylineSimplifier.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

namespace {

using Points = std::vector<XnPoint3D>;
using Indices = std::vector<int>;
using Mode = PolylineSimplifier::Mode;
using testing::ElementsAre;
using testing::IsEmpty;

const Points RightAngle = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {2, 2, 0}};
const Points Zigzag = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}, {4, 0, 0}, {5, 1, 0}, {6, 0, 0}};

struct Result {
  Indices corners{99}, references{99};  // what was there before goes
};

// A new simplifier for each call, so no state from an earlier chain can reach the result.
Result Simplify(Mode mode, float firstThreshold, float secondThreshold, const PolylineSimplifier::Chain& chain) {
  Result result;
  PolylineSimplifier(mode, firstThreshold, secondThreshold).Simplify(chain, result.corners, result.references);
  return result;
}

struct Case {
  const char* name;
  Points points;
  Indices corners;
  Indices references;  // in iterative mode
};

// With all points on the chord none is farther than another, and the first one between the ends is
// expected as reference, hence 1 for Straight. Pieces of Zigzag have no point between, so their
// reference is their own first point.
const Case Cases[] = {
    {"Empty", {}, {}, {}},
    {"OnePoint", {{1, 2, 3}}, {0}, {}},
    {"TwoPoints", {{0, 0, 0}, {1, 0, 0}}, {0, 1}, {0}},
    {"MiddleOnChord", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, {0, 2}, {1}},
    {"Straight", {{0, 0, 0}, {1, 1, 0}, {2, 2, 0}, {3, 3, 0}, {7, 7, 0}}, {0, 4}, {1}},
    {"RightAngle", RightAngle, {0, 2, 4}, {1, 3}},
    {"Zigzag", Zigzag, {0, 1, 2, 3, 4, 5, 6}, {0, 1, 2, 3, 4, 5}},
};

TEST(PolylineSimplifierTest, CornersAndReferences) {
  for (const Case& c : Cases) {
    const PolylineSimplifier::Chain chain{c.points, c.points, {}};
    // The first threshold changes its meaning with the mode: 0.5 is the squared cosine of 45
    // degrees here, while 0.01 below is the square of a distance of 0.1.
    const Result iterative = Simplify(Mode::Iterative, 0.5f, 0.01f, chain);
    EXPECT_EQ(iterative.corners, c.corners) << c.name;
    EXPECT_EQ(iterative.references, c.references) << c.name;
    const Result recursive = Simplify(Mode::Recursive, 0.01f, 0.01f, chain);
    EXPECT_EQ(recursive.corners, c.corners) << c.name;
    EXPECT_THAT(recursive.references, IsEmpty()) << c.name;
  }
}

TEST(PolylineSimplifierTest, BluntTurnsAreNoCorners) {
  const Points bend = {{0, 0, 0}, {10, 0, 0}, {20, 5, 0}};  // by 26.6 degrees, whose squared cosine is 0.8
  const PolylineSimplifier::Chain chain{bend, bend, {}};
  EXPECT_THAT(Simplify(Mode::Iterative, 0.79f, 1, chain).corners, ElementsAre(0, 2));
  // Now 0.8 counts as a sharp turn. The squared distance of the middle point from the chord is
  // 2500 / 425, about 5.9, so it passes a second threshold of 1 but not the 6 below.
  EXPECT_THAT(Simplify(Mode::Iterative, 0.81f, 1, chain).corners, ElementsAre(0, 1, 2));
  EXPECT_THAT(Simplify(Mode::Iterative, 0.81f, 6, chain).corners, ElementsAre(0, 2));
}

// The fourth point was a corner of the piece that it cut, and is a blunt turn between its final neighbours.
TEST(PolylineSimplifierTest, CornersThatTurnOutBluntGo) {
  // Over the whole chain the squared cosines at points 1, 2 and 3 are about 0.60, 0.24 and 0.21,
  // so point 3 is the sharpest turn. Between points 2 and 4 its squared distance from the chord is
  // only 16 / 32 = 0.5.
  const Points hill = {{0, 0, 0}, {3, 1, 0}, {7, 2, 0}, {9, 1, 0}, {11, -2, 0}};
  const Result result = Simplify(Mode::Iterative, 0.9330127f, 1, {hill, hill, {}});
  EXPECT_THAT(result.corners, ElementsAre(0, 2, 4));
  EXPECT_THAT(result.references, ElementsAre(1, 2));
}

TEST(PolylineSimplifierTest, OnlyMarkedPointsCutAPieceThatHasThem) {
  const Points arch = {{0, 0, 0}, {0, 4, 0}, {1, 5, 0}, {2, 5, 0}, {3, 4, 0}, {3, 0, 0}};
  const uint8_t marks[] = {0, 1, 0, 0, 0, 0};
  const PolylineSimplifier simplifier(Mode::Iterative, 0.5f, 0.01f);
  // Points 2 and 3 turn equally sharply, at about -0.70, and the first of them is expected. Point
  // 1 has only -0.64, so it can win below by its mark alone.
  EXPECT_EQ(simplifier.FindFarthestPoint({arch, arch, {}}, 0, 5).index, 2);
  const PolylineSimplifier::Split split = simplifier.FindFarthestPoint({arch, arch, marks}, 0, 5);
  EXPECT_EQ(split.index, 1);
  EXPECT_TRUE(split.isCorner);
}

TEST(PolylineSimplifierTest, ASecondRepresentationHasItsOwnDistances) {
  Points flat = RightAngle;
  for (XnPoint3D& p : flat)
    p.Y = 0;
  // Without Y the corner at (2, 0, 0) falls on the chord's end. It is far enough or sharp enough
  // in the first representation, but a corner has to pass the second threshold too.
  const PolylineSimplifier::Chain chain{RightAngle, flat, {}};
  EXPECT_THAT(Simplify(Mode::Recursive, 0.01f, 0.01f, chain).corners, ElementsAre(0, 4));
  EXPECT_THAT(Simplify(Mode::Iterative, 0.5f, 0.01f, chain).corners, ElementsAre(0, 4));
}

// Whatever is pruned, the k-th reference belongs to the k-th piece.
TEST(PolylineSimplifierTest, EveryPieceHasItsReference) {
  std::mt19937 random(5);
  std::normal_distribution<float> noise(0, 1);
  // One simplifier and one pair of vectors serve all runs, so anything left over from the previous
  // chain would show.
  PolylineSimplifier simplifier(Mode::Iterative, 0.933f, 1);
  Indices corners, references;
  int pieces = 0;
  for (int run = 0; run < 200; ++run) {
    Points points;
    for (int i = 0; i < 300; ++i)
      points.push_back({40 * std::cos(i * 0.02f) + noise(random), 60 * std::sin(i * 0.02f) + noise(random), 0});
    simplifier.Simplify({points, points, {}}, corners, references);
    ASSERT_EQ(references.size() + 1, corners.size());
    for (std::size_t k = 0; k < references.size(); ++k) {
      // Equality is allowed because a piece without points between has its first point as
      // reference.
      ASSERT_LE(corners[k], references[k]);
      ASSERT_LT(references[k], corners[k + 1]);
    }
    pieces += static_cast<int>(references.size());
  }
  // More than four pieces a run on average, so that the loop above has something to check.
  EXPECT_GT(pieces, 200 * 4);
}

// Small wiggles below the first threshold and above the second make every piece come up again and again.
TEST(PolylineSimplifierTest, ManyHiddenCornersComeToAnEnd) {
  std::mt19937 random(1);
  std::normal_distribution<float> noise(0, 0.5f);
  for (int run = 0; run < 20; ++run) {
    Points points;
    for (int i = 0; i < 100; ++i)
      points.push_back({static_cast<float>(i), noise(random), noise(random)});
    EXPECT_GT(Simplify(Mode::Recursive, 3, 0.25f, {points, points, {}}).corners.size(), 2u);
  }
}

}  // namespace
