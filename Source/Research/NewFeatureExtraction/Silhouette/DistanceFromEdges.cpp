/*
 * Counts, for the tracked users' pixels, how many pixels lie between them and the nearest edge to
 * the left, right, top and bottom. Each count builds on that of the neighbour in its direction, so
 * the picture is swept once forwards and once backwards. Pixels that get no count stay Unknown.
 */
#include "Research/NewFeatureExtraction/Silhouette/DistanceFromEdges.h"

namespace {

// Counts on from a pixel's neighbour; both are given by their places in the maps.
struct EdgeCounter {
  const MultiResLevel& level;
  const DistanceFromEdgesSettings& settings;

  void Count(Array2D<int32_t>& map, int pixel, int neighbour) const {
    // Positive when the pixel is behind its neighbour. A pixel well in front of it starts again at
    // 0, and one well behind it stays Unknown, as do those that follow until a new edge, because
    // the surface's true edge is hidden there.
    const int step = level.depth[pixel] - level.depth[neighbour];
    if (level.labels[neighbour] == 0 || -step > settings.depthEdgeStartThreshold)
      map[pixel] = 0;
    else if (map[neighbour] != EdgeDistances::Unknown && step <= settings.depthEdgeEndThreshold &&
             level.labels[pixel] == level.labels[neighbour])
      map[pixel] = map[neighbour] + 1;
  }
};

}  // namespace

void ComputeDistanceFromEdges(const MultiResContainer& levels, int resolution, const Rect2D& trackedBox,
                              const DistanceFromEdgesSettings& settings, EdgeDistances& distances) {
  const MultiResLevel& level = levels[resolution];
  const int width = level.mask.Columns();
  distances.resolution = resolution;
  for (auto* map : {&distances.leftDistance, &distances.rightDistance, &distances.upDistance, &distances.downDistance})
    map->Assign(level.mask.Rows(), width, EdgeDistances::Unknown);

  const EdgeCounter counter{level, settings};
  const Rect2D& region = level.region;
  const Rect2D box = trackedBox.ClippedTo(region);
  if (box.IsEmpty()) return;
  // Left and upper neighbours must have their counts before the pixel itself, hence the rising
  // order; the second sweep falls for the same reason.
  for (int y = box.minY; y <= box.maxY; ++y) {
    for (int x = box.minX, i = y * width + x; x <= box.maxX; ++x, ++i) {
      if (level.mask[i] == 0) continue;
      // At the region's border there is no neighbour to ask, so the distance stays Unknown.
      if (x > region.minX) counter.Count(distances.leftDistance, i, i - 1);
      if (y > region.minY) counter.Count(distances.upDistance, i, i - width);
    }
  }
  for (int y = box.maxY; y >= box.minY; --y) {
    for (int x = box.maxX, i = y * width + x; x >= box.minX; --x, --i) {
      if (level.mask[i] == 0) continue;
      if (x < region.maxX) counter.Count(distances.rightDistance, i, i + 1);
      if (y < region.maxY) counter.Count(distances.downDistance, i, i + width);
    }
  }
}
