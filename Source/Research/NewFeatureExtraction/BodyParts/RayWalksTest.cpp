/*
 * Tests single rays on depth maps one row high, and boundaries on fans written as strings. The ray
 * cases lie on both sides of the thresholds in the default settings: a rise of 80 goes on and 81
 * stops, and a probe 150 behind the surface is a weak edge while 151 is a strong one. Every ray
 * case runs through both ways of sampling.
 */
#include "Research/NewFeatureExtraction/BodyParts/RayWalks.h"

#include <gtest/gtest.h>

#include <string_view>
#include <vector>

namespace {

TEST(RayWalksTest, WhereARayEnds) {
  const struct {
    const char* name;
    std::vector<uint16_t> row;
    RayEnd end;
    int lastIndex;
    bool strongEdge;
  } cases[] = {
      {"a slope", {2000, 2080, 2160, 2080, 2000}, RayEnd::FullLength, 4, false},
      {"a step", {2000, 2000, 2081, 2150, 2150}, RayEnd::Stopped, 1, false},
      {"a deep step", {2000, 2000, 2081, 2151, 2151}, RayEnd::Stopped, 1, true},
      {"a hole", {2000, 2000, 0, 2000, 2000}, RayEnd::Stopped, 1, false},
      {"the picture's border", {2000, 2000, 2000}, RayEnd::Stopped, 2, true},
      {"the depth limit", {2000, 2070, 2140, 2200, 2201}, RayEnd::Stopped, 3, true},
      {"behind a finger", {2000, 1700, 1700, 1920, 1920}, RayEnd::FullLength, 4, false},
      {"from one cover to the next", {2000, 1700, 1700, 1919, 1990}, RayEnd::Covered, 0, false},
      {"an edge behind a cover", {2000, 1700, 2190, 2190, 2190}, RayEnd::Stopped, 0, true},
  };
  const BodyPartDetectorSettings settings;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const RayWalker walker{settings, {c.row.data(), static_cast<int>(c.row.size()), 1}, 5, 2000, 2200};
    // Truncating 0.9 and rounding -0.4 both give 0, so on either path step i samples pixel i and
    // one expectation serves both.
    for (const RayResult& ray : {walker.WalkRay({0.9f, 0}, {1, 0}), CastRays(walker, {-0.4f, 0})[0]}) {
      EXPECT_EQ(ray.end, c.end);
      EXPECT_EQ(ray.lastPixel, (Pixel{c.lastIndex, 0}));
      EXPECT_EQ(ray.lastDepth, c.row[c.lastIndex]);
      EXPECT_EQ(ray.strongEdge, c.strongEdge);
    }
  }
}

TEST(RayWalksTest, HowFarABoundaryGoesRound) {
  using enum FanBoundary::Gaps;
  // One ray spans 22.5 degrees. In the sixth case the gap at ray 5 stays open, which leaves runs
  // of 4 and 6 and a sweep of 135; a weak neighbour closes it, for 11 rays and 247.5.
  const struct {
    std::string_view rays;  // S: a strong edge, w: a weak one
    FanBoundary::Gaps gaps;
    float sweepDeg;
    bool isOnePiece;
  } cases[] = {
      {"................", AllClosed, 0, true},
      {"SSSSSSS.SSSSSSSS", AllClosed, 360, true},
      {"wwww.......wwwww", AllClosed, 202.5, true},
      {"wwww...w...wwwww", AllClosed, 202.5, false},
      {".SSSS.SSSSSS....", AllClosed, 247.5, true},
      {".SSSS.SSSSSS....", OpenBetweenStrongEdges, 135, false},
      {".SSSS.wSSSSS....", OpenBetweenStrongEdges, 247.5, true},
  };
  for (const auto& c : cases) {
    RayFan fan;
    for (int i = 0; i < RayCount; ++i) {
      fan[i].end = c.rays[i] == '.' ? RayEnd::FullLength : RayEnd::Stopped;
      fan[i].strongEdge = c.rays[i] == 'S';
    }
    EXPECT_EQ(FanBoundary::Of(fan, c.gaps).SweepDeg(), c.sweepDeg) << c.rays;
    EXPECT_EQ(FanBoundary::Of(fan, c.gaps).IsOnePiece(), c.isOnePiece) << c.rays;
  }
}

}  // namespace
