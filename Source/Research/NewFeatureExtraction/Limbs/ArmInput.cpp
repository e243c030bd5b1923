/*
 * Averages the arm's points near a joint's path with weights that favour those sticking out, and
 * tests whether a joint can have got to a place since the last frame.
 */
#include "Research/NewFeatureExtraction/Limbs/ArmInput.h"

#include "SensorUtilities/Frames/Projection.h"

namespace {

constexpr float SearchRadiusMm = 100;

}  // namespace

std::optional<XnPoint3D> FindOutermostPoint(const ArmInput& input, const LimbSegment& path, const XnPoint3D& joint,
                                            const XnVector3D& outwards) {
  // The box in the image is a cheap first sieve; the distance to the path decides below.
  const Rect2D box = SegmentImageBox(*input.level.converter, path.Ends(), SearchRadiusMm);
  const Line3D<float> line{joint - SearchRadiusMm * outwards, outwards};

  WeightedMean mean;
  for (const ArmPixel& pixel : input.points.pixels) {
    if (!box.Contains(pixel.x, pixel.y)) continue;
    // A point level with the joint has height 100 and weight 10000; one 50 mm further out has 150
    // and 22500.
    const float height = line.Project(pixel.world);
    if (height >= 0 && path.DistanceSquaredToPoint(pixel.world) <= SearchRadiusMm * SearchRadiusMm)
      mean.Add(pixel.world, height * height);
  }
  return mean.Get();
}

bool IsReachable(const JointMotion& motion, float maxDeviationSpeed, const XnPoint3D& place) {
  // Without an interval no distance can be derived from the speed, so any place counts as
  // reachable.
  if (motion.dt == NoInterval) return true;
  const float maxDeviation = maxDeviationSpeed * motion.dt;
  return motion.segment.DistanceSquaredToPoint(place) <= maxDeviation * maxDeviation;
}
