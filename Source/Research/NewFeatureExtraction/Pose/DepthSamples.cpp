/*
 * Collects the points that a pose is measured against: first the given tips, then the user's
 * pixels on a coarse grid. The settings switch each source on or off, and the vector is emptied
 * first, so nothing carries over between calls.
 */
#include "Research/NewFeatureExtraction/Pose/DepthSamples.h"

#include <algorithm>

namespace {

constexpr std::size_t MaxGridSamples = 40 * 30;

int RoundUpToMultiple(int value, int step) {
  // For values from 0 up: 5 with a step of 4 becomes 8, and 8 stays 8.
  return (value + step - 1) / step * step;
}

void AddGridSamples(const TrackerFrame& frame, bool aboveCenterOnly, std::vector<Vector3DFP>& samples) {
  const int resolution = std::min(frame.workLevel, QQVGA);
  // Step 2 on 80x60 and step 4 on 160x120 both make a grid of 40x30.
  const int step = resolution == QQQVGA ? 2 : 4;
  const MultiResLevel& level = frame.levels[resolution];
  const Rect2D& box = frame.user.boundsPix[resolution];
  if (box.IsEmpty()) return;

  // Starting at multiples of the step ties the grid to the image, so it does not shift when the
  // user's box moves.
  for (int y = RoundUpToMultiple(box.minY, step); y <= box.maxY; y += step) {
    for (int x = RoundUpToMultiple(box.minX, step); x <= box.maxX; x += step) {
      if (level.labels.ValueOrZero(x, y) != frame.user.id) continue;
      const Vector3DFP point = level.converter->PixelToWorldRounded(x, y, level.depth(x, y));
      // World y points up; a point exactly at the center's height is kept.
      if (aboveCenterOnly && frame.user.com.Y > static_cast<float>(point.Y)) continue;
      samples.push_back(point);
    }
  }
}

}  // namespace

void BuildDepthMapPointSamples(const TrackerFrame& frame, std::span<const XnPoint3D> tips,
                               const PoseChoiceSettings& settings, std::vector<Vector3DFP>& samples) {
  samples.clear();
  samples.reserve(MaxGridSamples);
  if (settings.addExtremePointsToDepthMapPointSamples)
    for (const XnPoint3D& tip : tips)
      samples.push_back(ToFixedPoint(tip, 0));
  if (settings.addDownsampledDepthToDepthMapPointSamples > 0)
    AddGridSamples(frame, settings.depthMapPointSamplesAboveCOMOnly, samples);
}
