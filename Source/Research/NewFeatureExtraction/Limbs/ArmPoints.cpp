/*
 * Sorts the user's arm pixels by side in one pass and sums the moments for the later line fits on
 * the way.
 */
#include "Research/NewFeatureExtraction/Limbs/ArmPoints.h"

void CollectArmPoints(const MultiResLevel& level, const BodyLabelMap& labels, int userId, PerSide<ArmPoints>& arms) {
  for (ArmPoints& arm : arms) {
    // Clearing keeps the vector's memory for the next frame.
    arm.pixels.clear();
    arm.upperArm.Reset();
    arm.forearm.Reset();
  }

  for (int y = labels.box.minY; y <= labels.box.maxY; ++y)
    for (int x = labels.box.minX; x <= labels.box.maxX; ++x) {
      const BodyLabel label = labels.map(x, y);
      // Both maps are read at the same x and y, so the level must have the resolution of the body
      // labels.
      if (!IsArmLabel(label) || level.labels(x, y) != userId) continue;
      const int depth = level.depth(x, y);
      if (depth == 0) continue;  // it would pull the lines towards the camera

      const int side = SideOfLabel(label);
      const ArmPixel pixel{x, y, level.converter->PixelToWorld(x, y, depth),
                           level.converter->PixelToWorldRounded(x, y, depth), label == LowerArmLabel(side)};
      ArmPoints& arm = arms[side];
      arm.pixels.push_back(pixel);
      (pixel.onForearm ? arm.forearm : arm.upperArm).AddPoint(ToFloat(pixel.rounded));
    }
}
