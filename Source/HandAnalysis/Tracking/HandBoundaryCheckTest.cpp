/*
 * Paints a hand as a disc with sectors of another depth around it, and checks with which of them
 * IsHandEnclosed still takes it for a hand.
 */
#include "HandAnalysis/Tracking/HandBoundaryCheck.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "HandAnalysis/HandRays.h"
#include "HandAnalysis/TestDepthScene.h"

namespace {

TEST(HandBoundaryCheckTest, AHandEndsOnAllSidesButThatOfItsArm) {
  struct Case {
    const char* what;
    std::vector<std::pair<int, int>> rays;  // where something is beside the hand: the first ray and how many
    int behind;                             // how far (mm) that is behind the hand
    bool isHand;
  };
  // Of 32 rays, 5 open ones leave 27 closed, which is just enough, and 6 leave 26. Single open
  // rays are closed by the smoothing, but two gaps of 2 rays leave runs of only 14. A step of 60
  // mm exceeds the limit of 50 and closes a ray; one of 40 does not.
  const Case cases[] = {
      {"in the air", {}, 0, true},
      {"with its arm", {{4, 5}}, 0, true},
      {"with too wide an arm", {{4, 6}}, 0, false},
      {"across the first ray", {{30, 5}}, 0, true},
      {"in the middle of an arm", {{0, 2}, {16, 2}}, 0, false},
      {"with noise around it", {{0, 1}, {8, 1}, {16, 1}}, 0, true},
      {"close to the body", {{0, 32}}, 60, true},
      {"a part of the body", {{0, 32}}, 40, false},
  };
  const XnPoint3D position = {0, 0, 1500};
  constexpr float HandMm = 60.0f;
  TestDepthScene scene(640, 480);
  for (const Case& c : cases) {
    scene.Clear();
    Array2D<uint16_t>& depth = scene.Depth();
    const WorldPointConverter& converter = *scene.Frame(1).converter;
    for (int y = 0; y < depth.Rows(); ++y)
      for (int x = 0; x < depth.Columns(); ++x) {
        const float dx = static_cast<float>(x) + 0.5f - converter.CenterX();
        const float dy = static_cast<float>(y) + 0.5f - converter.CenterY();
        const float turns = std::atan2(dy, dx) / (2 * std::numbers::pi_v<float>);
        // Adding 1 keeps the number positive: -0.25 turns become 0.75, which is ray 24 of 32.
        const int ray = static_cast<int>(std::lround((turns + 1) * HandRayCount)) % HandRayCount;
        for (const auto& [first, count] : c.rays)
          if ((ray - first + HandRayCount) % HandRayCount < count) depth(x, y) = static_cast<uint16_t>(1500 + c.behind);
        // Painted last, so that the hand covers the inner ends of the sectors.
        if (std::hypot(dx, dy) < converter.LengthToPixels(position.Z, HandMm)) depth(x, y) = 1500;
      }
    EXPECT_EQ(IsHandEnclosed(scene.Frame(1), ZorHandPartition(), position, 1), c.isHand) << c.what;
  }
}

}  // namespace
