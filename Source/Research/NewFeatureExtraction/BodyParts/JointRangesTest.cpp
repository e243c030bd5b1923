/*
 * Compares the shipped joint-limit files with freshly made tables, then asks the shipped ones
 * about poses that a person can or cannot take. The poses are written for the right side and
 * mirrored for the left, so that tables swept with right limbs are tried on both sides.
 */
#include "Research/NewFeatureExtraction/BodyParts/JointRanges.h"

#include <gtest/gtest.h>

#include <functional>
#include <numeric>
#include <sstream>

#include "Research/NewFeatureExtraction/BodyParts/TestJointLimits.h"
#include "Research/NewFeatureExtraction/Model/Joint.h"

namespace {

// Compares the bytes that the tables write, so different sizes count as well as different cells.
// If the lengths differ it returns the length of the first, which is far above the tolerance: 64,
// 32 and 64 bins make 2048 + 4096 + 2048 = 8192 cells.
int CountDifferences(const JointLimitTable& a, const JointLimitTable& b) {
  std::ostringstream aFile, bFile;
  a.Write(aFile);
  b.Write(bFile);
  const std::string aBytes = aFile.str(), bBytes = bFile.str();
  if (aBytes.size() != bBytes.size()) return static_cast<int>(aBytes.size());
  return std::inner_product(aBytes.begin(), aBytes.end(), bBytes.begin(), 0, std::plus(), std::not_equal_to());
}

TEST(JointRangesTest, TheShippedFilesAreUpToDate) {
  constexpr int MaxCells = 20;  // another library's sine may tip a few at the rim
  const JointLimits made = MakeJointLimits();
  EXPECT_LE(CountDifferences(made.shoulder, ShippedJointLimits().shoulder), MaxCells);
  EXPECT_LE(CountDifferences(made.hip, ShippedJointLimits().hip), MaxCells);
}

// How a right limb is held. What is possible is so for any limb; what is not, not even for a tracked one.
struct RangeCase {
  const char* name;
  XnVector3D upper, lower;
  bool possible;
};

constexpr XnVector3D Out{1, 0, 0}, Up{0, 1, 0}, Back{0, 0, 1};

// Outwards is positive X on the right and negative X on the left.
XnVector3D OnSide(const XnVector3D& v, int side) {
  return {side == LeftSide ? -v.X : v.X, v.Y, v.Z};
}

TEST(JointRangesTest, OfTheShoulder) {
  const RangeCase cases[] = {{"hanging", -Up, -Up, true},
                             {"raised", Up, Up, true},
                             {"hands up", Out, Up, true},
                             {"carrying a tray", -Up, -Back, true},
                             {"before the chest", -Back, -Out, true},
                             {"through the chest", -Out, -Out, false},
                             {"straight back", Back, Back, false},
                             {"hanging, forearm back", -Up, Back, false},
                             {"sideways, forearm back", Out, Back, false}};
  for (const RangeCase& c : cases)
    for (const int side : BothSides) {
      // The arm's angles come from joint positions, with the shoulder at the origin, so the
      // forearm has to be added to the upper arm. For "hands up" on the right the elbow is at
      // (300, 0, 0) and the hand at (300, 300, 0).
      const auto arm = ComputeArmAnglesFixedPoint({}, {}, Truncate(OnSide(c.upper, side) * 300),
                                                  Truncate(OnSide(c.upper + c.lower, side) * 300), side);
      EXPECT_EQ(ShippedJointLimits().shoulder.IsAllowedFixedPoint(arm, !c.possible), c.possible)
          << c.name << ", side " << side;
    }
}

TEST(JointRangesTest, OfTheHip) {
  const RangeCase cases[] = {
      {"standing", -Up, -Up, true},        {"kneeling", -Up, Back, true},      {"sitting", -Back, -Up, true},
      {"thigh back", Back, Back, false},   {"thigh up", Up, Up, false},        {"thigh inwards", -Out, -Out, false},
      {"shin forward", -Up, -Back, false}, {"shin outwards", -Up, Out, false}, {"shin inwards", -Up, -Out, false}};
  for (const RangeCase& c : cases)
    for (const int side : BothSides) {
      // Thigh and shin go in as directions, so they are not added up here. The same flag has to go
      // into the angles and into the lookup.
      const auto leg = ComputeLegAngles({}, OnSide(c.upper, side), OnSide(c.lower, side), side, !c.possible);
      EXPECT_EQ(ShippedJointLimits().hip.IsAllowed(leg, !c.possible), c.possible) << c.name << ", side " << side;
    }
}

}  // namespace
