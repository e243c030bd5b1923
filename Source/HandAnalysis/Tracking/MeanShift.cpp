/*
 * Moves a hand's position step by step to the weighted center of the probable pixels around it.
 * Each round of Converge computes the search region anew from the current position, narrows its
 * depths if asked, and takes the result of ComputeWeightedCenter as the next position. HandSearch
 * carries the state from round to round and back to the caller.
 */
#include "HandAnalysis/Tracking/MeanShift.h"

#include <algorithm>
#include <optional>

#include "HandAnalysis/Tracking/DepthHistogram.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

Box3D<float> Scaled(const Box3D<float>& box, float scale) {
  return {box.minX * scale, box.minY * scale, box.minZ * scale, box.maxX * scale, box.maxY * scale, box.maxZ * scale};
}

std::optional<XnPoint3D> ComputeWeightedCenter(const ZoDepthMapContainer& frame, const Array2D<int32_t>& probability,
                                               const Rect2D& box, const DepthRange& depths, const XnPoint3D& position,
                                               const XnVector3D& direction) {
  constexpr float TipRangeMm = 300.0f;  // over this length, weights fall from 1 at the tip to 0
  const WorldPointConverter& converter = *frame.converter;
  const XnVector3D slope = direction / TipRangeMm;
  double weights = 0;
  double sumX = 0, sumY = 0, sumDepth = 0;
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x) {
      const int depth = frame.depth(x, y);
      if (probability(x, y) == 0 || !depths.Contains(depth)) continue;
      const float pixelMm = converter.PixelSize(depth);
      const float dx = (static_cast<float>(x) - converter.CenterX()) * pixelMm - position.X;
      const float dy = (converter.CenterY() - static_cast<float>(y)) * pixelMm - position.Y;
      const float dz = static_cast<float>(depth) - position.Z;
      // The weight is 0.5 at the position itself: for a direction of +X, a pixel 150 mm to the
      // right gets 1 and one 150 mm to the left 0. A direction straight at the camera makes this
      // 0.5 everywhere, so that only the depth term draws.
      const float inImage = std::clamp(dx * slope.X + dy * slope.Y + 0.5f, 0.0f, 1.0f);
      const float inDepth = std::clamp(dz * slope.Z + 0.5f, 0.0f, 1.0f);
      const double weight = static_cast<double>(probability(x, y)) * inDepth * inImage * inImage;
      weights += weight;
      sumX += weight * x;
      sumY += weight * y;
      sumDepth += weight * depth;
    }
  // No probable pixel lies within the depths, or all of them are so far behind the tip that they
  // weigh 0; the divisions below need a sum above 0.
  if (weights == 0) return std::nullopt;
  return converter.ProjectiveToRealWorld(static_cast<float>(sumX / weights), static_cast<float>(sumY / weights),
                                         static_cast<float>(sumDepth / weights));
}

}  // namespace

MeanShiftSettings MeanShiftSettings::Scaled(float scale) const {
  MeanShiftSettings scaled = *this;
  // The global qualifier is needed, as this member hides the free function of the same name.
  scaled.search = {::Scaled(search.size, scale), ::Scaled(search.limit, scale)};
  return scaled;
}

int Converge(const ZoDepthMapContainer& frame, const Array2D<int32_t>& probability, const MeanShiftSettings& settings,
             float uncertainty, const XnPoint3D& lastSeen, const XnVector3D& direction, HandSearch& hand) {
  int iterations = 0;
  while (iterations < settings.maxIterations) {
    const SearchRegion region = ComputeSearchRegion(frame, hand.position, uncertainty, lastSeen, settings.search);
    // Only offsets and depths follow the position; the pixels stay those of the frame's start, and
    // the hand's bounds are taken from them.
    hand.region.offsets = region.offsets;
    hand.region.depths = region.depths;
    if (region.IsEmpty()) return -1;
    const Rect2D box = region.pixels.ClippedTo(hand.mapBox);
    if (settings.adjustDepths) hand.region.depths = FindHandDepths(frame, probability, box, region.depths);

    const std::optional<XnPoint3D> center =
        ComputeWeightedCenter(frame, probability, box, hand.region.depths, hand.position, direction);
    ++iterations;
    if (!center) return -1;
    const float moved = SquaredDistance3(*center, hand.position);
    hand.position = *center;
    if (moved <= settings.convergenceDistance * settings.convergenceDistance) break;
  }
  // Also reached without any iteration; the bounds then rest on the region that the caller passed
  // in.
  hand.handBounds = ToWorldBounds(frame, hand.region.pixels, hand.region.depths);
  return iterations;
}
