/*
 * Samples a limb segment at five places from start to end and counts those that are covered. Both
 * versions project the segment into the image, turn its direction by a quarter circle and look at
 * one pixel on either side of each sample. They differ in what they know: the float version leaves
 * out pixels with the arm's own labels, the integer version goes by depth alone. The count then
 * goes to VisibilityOf.
 */
#include "Research/NewFeatureExtraction/Limbs/ArmVisibility.h"

#include "SensorUtilities/Frames/Projection.h"
#include "SensorUtilities/Geometry/FixedPointSegment.h"
#include "SensorUtilities/Geometry/LimbSegment.h"

namespace {

constexpr int SampleSpacingBits = 2;  // a quarter of the length
constexpr int SampleCount = (1 << SampleSpacingBits) + 1;
constexpr int ProbeOffsetMm = 30;
// Compared with >=, so in whole millimetres a gap of 100 does not hide and 101 does.
constexpr int MinHidingGapMm = 101;

// The depth of the segment's point that is closest to another.
int32_t DepthBeside(const FixedPointSegment& segment, const Vector3DFP& point) {
  // The share is clamped to 0..1 in Q14, so points beyond an end get that end's depth. With a
  // length of 400 and 100 mm along, it is 4096, a quarter; from Z 2000 to 2400 that gives 2100. A
  // length of 0 never reaches the division.
  constexpr int Bits = FixedPointSegment::DirectionBits;
  const int64_t along = RoundShift(Dot(point - segment.start, segment.directionQ14), Bits);
  const int64_t shareQ14 = along <= 0 ? 0 : along < segment.length ? (along << Bits) / segment.length : 1 << Bits;
  return segment.start.Z + RoundShift(shareQ14 * (segment.end.Z - segment.start.Z), Bits);
}

}  // namespace

LimbVisibility SegmentVisibility(const MultiResLevel& level, const BodyLabelMap& labels, LimbLabels arm,
                                 const XnPoint3D& start, const XnPoint3D& end) {
  const WorldPointConverter& converter = *level.converter;
  const float meanDepth = (start.Z + end.Z) / 2;
  if (meanDepth <= 0) return LimbVisibility::Hidden;
  const LimbSegment segment(start, end);
  const ImagePoint along = ProjectSegmentToImage(converter, segment.Ends()).GetDirection();
  const ImagePoint offset = ImagePoint{-along.y, along.x} * converter.LengthToPixels(meanDepth, ProbeOffsetMm);

  const auto hides = [&](ImagePoint probe, float sampleDepth) {
    const auto [x, y] = Truncate(probe);
    if (!level.depth.Contains(x, y)) return true;
    // Without a reading nothing is known to lie in front, so 0 must not count as a very near
    // surface.
    if (level.depth(x, y) == 0 || arm.Contains(labels.At(x, y))) return false;
    const XnPoint3D seen = converter.PixelToWorld(x, y, level.depth(x, y));
    // Both gaps are needed: on an arm that slopes in depth, the pixel may lie beside a nearer part
    // of the arm than the sample.
    return sampleDepth - seen.Z >= MinHidingGapMm && segment.ClosestPoint(seen).Z - seen.Z >= MinHidingGapMm;
  };

  int hidden = 0;
  for (int i = 0; i < SampleCount; ++i) {
    const XnPoint3D sample = start + (end - start) * (static_cast<float>(i) / (SampleCount - 1));
    const ImagePoint place = converter.Project(sample);
    // The || counts a sample once even if both sides are covered, which keeps the sum within
    // SampleCount.
    hidden += hides(place + offset, sample.Z) || hides(place - offset, sample.Z);
  }
  return VisibilityOf(hidden, SampleCount);
}

LimbVisibility SegmentVisibilityFP(const MultiResLevel& level, const Vector3DFP& start, const Vector3DFP& end) {
  const WorldPointConverter& converter = *level.converter;
  const int meanDepth = RoundShift(start.Z + end.Z, 1);
  // Must come before the division by the mean depth below.
  if (meanDepth <= 0) return LimbVisibility::Hidden;
  const FixedPointSegment segment(start, end);
  const Pixel projected = converter.ProjectFixedPoint(end) - converter.ProjectFixedPoint(start);
  // The Q15 unit vector times a length in pixels, shifted back by 15, leaves whole pixels.
  const Vector3DFP across = ScaleAndShift(UnitVector({-projected.y, projected.x, 0}, 15),
                                          converter.FocalLength() * ProbeOffsetMm / meanDepth, 15);
  const Pixel offset{across.X, across.Y};

  const auto hides = [&](Pixel probe, int sampleDepth) {
    if (!level.depth.Contains(probe.x, probe.y)) return true;
    const int depth = level.depth(probe.x, probe.y);
    return depth != 0 && sampleDepth - depth >= MinHidingGapMm &&
           DepthBeside(segment, converter.PixelToWorldFixedPoint(probe.x, probe.y, depth)) - depth >= MinHidingGapMm;
  };

  int hidden = 0;
  for (int i = 0; i < SampleCount; ++i) {
    // Dividing by a shift works because the steps number a power of two: i = 1 is a quarter of the
    // way, i = 4 the end.
    const Vector3DFP sample = start + ScaleAndShift(end - start, i, SampleSpacingBits);
    const Pixel place = converter.ProjectFixedPoint(sample);
    hidden += hides(place + offset, sample.Z) || hides(place - offset, sample.Z);
  }
  return VisibilityOf(hidden, SampleCount);
}
