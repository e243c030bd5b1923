/*
 * Counts the frames whose plausibility exceeds a threshold that rises with the facing score, and
 * asks for one in ten. Short histories pass unjudged.
 */
#include "Research/NewFeatureExtraction/Pose/RecentOutputValidity.h"

#include <algorithm>

namespace {

constexpr int MinFramesToJudge = 10;
constexpr int FramesPerPlausibleOne = 10;

}  // namespace

bool IsRecentOutputValid(std::span<const float> plausibilities, float facingScore) {
  if (std::ssize(plausibilities) < MinFramesToJudge) return true;
  // Runs from 0.1 seen from the side to 0.5 facing the camera.
  const float threshold = 0.5f * (0.2f + 0.8f * facingScore);
  const auto plausible = std::ranges::count_if(plausibilities, [&](float value) { return value > threshold; });
  // Multiplying avoids rounding down: 11 frames need two plausible ones.
  return plausible * FramesPerPlausibleOne >= std::ssize(plausibilities);
}
