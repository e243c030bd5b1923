/*
 * Looks for the hand at the end of the forearm, starting from the previous pose of the arm and the
 * current forearm pixels. A weighted mean is tried first if the settings ask for it; otherwise, or
 * if it fails, the forearm is cut into slices to get a rough place, which is then refined
 * repeatedly. Whichever way the place was found, it counts only if it is unoccluded and touches
 * hardly anything else. The slices are a buffer kept between calls, which must be filled anew
 * before the hand's slice is read from it.
 */
#include "Research/NewFeatureExtraction/Limbs/ArmHandSearch.h"

#include <algorithm>
#include <limits>

#include "SensorUtilities/Frames/Projection.h"

namespace {

constexpr int WeightedMeanFirst = 1;  // of "handTrackingMethod"

constexpr float HandRadiusMm = 120;
constexpr int ContactGapMm = 40;
constexpr int MaxContactsOfFreeHand = 2;

std::optional<XnPoint3D> TrackHandByWeightedMean(const ArmInput& input) {
  const PreviousLimb& previous = input.arm.previous;
  return FindOutermostPoint(input, input.motion.end.segment, previous.end, previous.lowerLine.direction);
}

// Whether the neighbour of a forearm's pixel is the picture's border, or something else that does not lie behind it.
bool IsContact(const ArmInput& input, int x, int y, int forearmDepth) {
  // This has to come first, since the lookups below need a pixel inside the picture.
  if (!input.level.depth.Contains(x, y)) return true;
  const int depth = input.level.depth(x, y);
  // A neighbour without depth is no contact, nor is one more than 40 mm behind: beside a forearm
  // at 2000 mm, 2040 can still touch and 2041 cannot.
  if (depth == 0 || depth > forearmDepth + ContactGapMm) return false;
  if (input.level.labels(x, y) != input.userId) return true;
  const BodyLabel label = input.labels.At(x, y);
  // The user's own body touches too, but neither the labels of this arm nor those from Unknown on
  // do.
  return label < BodyLabel::Unknown && !input.ownLabels.Contains(label);
}

// Counts pairs of a forearm pixel and a neighbour, so one foreign pixel can count up to four
// times. A single pixel in the picture's corner has two contacts and passes; three pixels along
// the border already fail.
bool IsHandFree(const ArmInput& input, const XnPoint3D& hand) {
  const Rect2D window = SegmentImageBox(*input.level.converter, {hand, hand}, HandRadiusMm);
  const int nearest = Truncate(hand.Z - HandRadiusMm), farthest = Truncate(hand.Z + HandRadiusMm);

  int contacts = 0;
  for (const ArmPixel& pixel : input.points.pixels) {
    const int depth = pixel.rounded.Z;
    // The depth range keeps out forearm pixels that appear beside the hand but lie more than 120
    // mm nearer or farther.
    if (!pixel.onForearm || !window.Contains(pixel.x, pixel.y) || depth < nearest || depth > farthest) continue;
    for (const Pixel step : {Pixel{-1, 0}, Pixel{1, 0}, Pixel{0, -1}, Pixel{0, 1}})
      contacts += IsContact(input, pixel.x + step.x, pixel.y + step.y, depth);
  }
  return contacts <= MaxContactsOfFreeHand;
}

// Nothing for a forearm without points or length.
std::optional<ForearmExtent> MeasureForearm(const ArmPoints& points, const Line3D<float>& axis) {
  constexpr float MinLengthMm = 1e-8f;
  // Starting with the limits crossed lets the check after the loop recognize a forearm without
  // points.
  float lowest = std::numeric_limits<float>::max(), highest = -lowest;
  for (const ArmPixel& pixel : points.pixels) {
    if (!pixel.onForearm) continue;
    const float place = axis.Project(ToFloat(pixel.rounded));
    lowest = std::min(lowest, place);
    highest = std::max(highest, place);
  }
  if (highest < lowest || highest - lowest < MinLengthMm) return std::nullopt;
  return ForearmExtent{lowest, highest};
}

}  // namespace

std::optional<XnPoint3D> ArmHandSearch::TrackHand(const ArmInput& input) {
  std::optional<XnPoint3D> hand;
  if (input.settings.handTrackingMethod == WeightedMeanFirst) hand = TrackHandByWeightedMean(input);
  if (!hand) hand = TrackHandByMeanShift(input);

  const OcclusionProbes ahead{.pattern = OcclusionProbes::Ahead,
                              .direction = input.arm.previous.lowerLine.direction,
                              .testOffUser = input.arm.endFromTracking};
  // A hand from the weighted mean that fails here is dropped, without another attempt by mean
  // shift.
  return hand && input.IsUnoccluded(*hand, ahead) && IsHandFree(input, *hand) ? hand : std::nullopt;
}

std::optional<XnPoint3D> ArmHandSearch::TrackHandByMeanShift(const ArmInput& input) {
  std::optional<XnPoint3D> hand = ApproximateHand(input);
  // There is no test for rest: all rounds are run unless one finds nothing, and then the hand is
  // lost. With no rounds the rough place is the answer.
  for (int i = 0; hand && i < input.settings.handTrackingMaxIterations; ++i)
    hand = FindOutermostPoint(input, {*hand, *hand}, *hand, input.arm.previous.lowerLine.direction);
  return hand;
}

// The middle of the slice of the forearm from which on there is a hand's area up to the tip.
std::optional<XnPoint3D> ArmHandSearch::ApproximateHand(const ArmInput& input) {
  const Line3D<float> axis{input.arm.previous.end, input.arm.previous.lowerLine.direction};
  const std::optional<ForearmExtent> extent = MeasureForearm(input.points, axis);
  if (!extent) return std::nullopt;
  CutIntoSlices(input.points, axis, *extent, input.settings.approximateHandBinSize);

  // The size of a pixel at the depth of the forearm's tip turns the least area into a number of
  // pixels: an area of 3200 with pixels of size 4 takes 3200 / 16 = 200.
  const float pixelSize = input.level.converter->PixelSizeFactor() * axis.GetPoint(extent->highest).Z;
  if (pixelSize == 0) return std::nullopt;
  return MeanOfHandSlice(input.settings.approximateHandMinAreaRW / (pixelSize * pixelSize));
}

// The slices reach equally far beyond both ends of the forearm.
void ArmHandSearch::CutIntoSlices(const ArmPoints& points, const Line3D<float>& axis, const ForearmExtent& extent,
                                  float sliceSize) {
  const float length = extent.highest - extent.lowest;
  const int count = std::max(1, Truncate(std::ceil(length / sliceSize)));
  // A length of 250 with slices of 20 takes 13 slices, 260 in all, so the first begins 5 before
  // the lowest point.
  const float start = extent.lowest - (sliceSize * static_cast<float>(count) - length) / 2;
  m_slices.assign(count, {});
  for (const ArmPixel& pixel : points.pixels) {
    if (!pixel.onForearm) continue;
    const XnPoint3D point = ToFloat(pixel.rounded);
    // With a length of exactly 240 the highest point would get index 12 of 12 slices; the clamp
    // puts it into the last one.
    Slice& slice = m_slices[std::clamp(Truncate((axis.Project(point) - start) / sliceSize), 0, count - 1)];
    slice.sum += point;
    ++slice.count;
  }
}

// Adds up pixels from the tip backwards. With 40, 70 and 60 pixels and a least count of 125, the
// sums 40, 110 and 170 select the third slice, and the mean is taken of that slice alone.
std::optional<XnPoint3D> ArmHandSearch::MeanOfHandSlice(float minCount) const {
  float count = 0;
  for (auto slice = m_slices.rbegin(); slice != m_slices.rend(); ++slice) {
    count += slice->count;
    if (count >= minCount) return slice->count > 0 ? std::optional(slice->sum / slice->count) : std::nullopt;
  }
  // The whole forearm has fewer pixels than a hand should cover.
  return std::nullopt;
}
