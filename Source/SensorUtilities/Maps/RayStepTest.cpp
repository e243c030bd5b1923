/*
 * Feeds short rows of depths through ClassifyRayStep and checks the phase and the last surface
 * point the walk ends with.
 */
#include "SensorUtilities/Maps/RayStep.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using enum RayPhase;

TEST(RayStepTest, FollowsASurfaceToItsEdge) {
  const struct {
    const char* name;
    RayPhase start;
    std::vector<uint16_t> depths, labels;
    RayPhase end;
    // The x of that sample, or 0 from the fresh state if no sample was on the surface.
    float lastOnSurface;
  } cases[] = {{"a slope", OnSurface, {2080, 2160, 2080}, {}, OnSurface, 2},
               {"an edge", OnSurface, {2000, 2000, 2081}, {}, EndedAtEdge, 1},
               {"a shadow", OnSurface, {2000, 2000, 0}, {}, EndedAtEdge, 1},
               {"behind an arm", OnSurface, {2000, 1700, 1700, 2010}, {1, 1, 1, 1}, OnSurface, 3},
               {"behind somebody else", OnSurface, {2000, 1700, 1700}, {1, 2, 2}, LostWhileCovered, 0},
               {"up a ramp, not back by a step", OnSurface, {2000, 1900, 1950, 2000}, {}, Covered, 0},
               {"the edge is covered", OnSurface, {2000, 1919, 2500}, {}, LostWhileCovered, 0},
               {"from beside it", OffSurface, {0, 3000, 2079}, {}, OnSurface, 2},
               {"not yet there", OffSurface, {0, 2080, 1920}, {}, OffSurface, 0}};
  for (const auto& c : cases) {
    const int count = static_cast<int>(c.depths.size());
    const UserPixelTest user{{c.labels.data(), count, 1}, {c.depths.data(), count, 1}, 1};
    // Every walk starts from a depth of 2000 with both thresholds at 80. A first sample of 2080 is
    // thus still surface, while 1900 covers it. From there 1950 and 2000 rise by only 50 each, so
    // the ramp stays Covered.
    RayStepState ray{c.start, 2000, 2000, {}};
    for (int x = 0; x < count; ++x)
      ClassifyRayStep({80, 80}, ray, c.depths[x], ToImagePoint({x, 0}), c.labels.empty() ? nullptr : &user);
    EXPECT_EQ(ray.phase, c.end) << c.name;
    EXPECT_EQ(ray.referencePoint.x, c.lastOnSurface) << c.name;
  }
}

}  // namespace
