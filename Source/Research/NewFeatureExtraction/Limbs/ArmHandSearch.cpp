#include "Research/NewFeatureExtraction/Limbs/ArmHandSearch.h"

#include <algorithm>
#include <limits>
#include <ranges>

#include "SensorUtilities/Frames/Projection.h"

namespace {

constexpr int WeightedMeanFirst = 1;  // of "handTrackingMethod"

constexpr float HandRadiusMm = 120;
constexpr int ContactGapMm = 40;
constexpr int MaxContactsOfFreeHand = 2;

std::optional<XnPoint3D> TrackHandByWeightedMean(const ArmSearch& search) {
  const PreviousLimb& previous = search.arm.previous;
  return FindOutermostPoint(search, search.motion.end.segment, previous.end, previous.lowerLine.direction);
}

// Whether the neighbour of a forearm's pixel is the picture's border, or something else that does not lie behind it.
bool IsContact(const ArmSearch& search, int x, int y, int forearmDepth) {
  if (!search.level.depth.Contains(x, y)) return true;
  const int depth = search.level.depth(x, y);
  if (depth == 0 || depth > forearmDepth + ContactGapMm) return false;
  if (search.level.labels(x, y) != search.userId) return true;
  const BodyLabel label = search.labels.At(x, y);
  return label < BodyLabel::Unknown && !search.ownLabels.Contains(label);
}

bool IsHandFree(const ArmSearch& search, const XnPoint3D& hand) {
  const Rect2D window = SegmentImageBox(*search.level.converter, {hand, hand}, HandRadiusMm);
  const int nearest = Truncate(hand.Z - HandRadiusMm), farthest = Truncate(hand.Z + HandRadiusMm);

  int contacts = 0;
  for (const ArmPixel& pixel : search.points.pixels) {
    const int depth = pixel.rounded.Z;
    if (!pixel.onForearm || !window.Contains(pixel.x, pixel.y) || depth < nearest || depth > farthest) continue;
    for (const Pixel step : {Pixel{-1, 0}, Pixel{1, 0}, Pixel{0, -1}, Pixel{0, 1}})
      contacts += IsContact(search, pixel.x + step.x, pixel.y + step.y, depth);
  }
  return contacts <= MaxContactsOfFreeHand;
}

}  // namespace

std::optional<XnPoint3D> ArmHandSearch::TrackHand(const ArmSearch& search) {
  std::optional<XnPoint3D> hand;
  if (search.settings.handTrackingMethod == WeightedMeanFirst) hand = TrackHandByWeightedMean(search);
  if (!hand) hand = TrackHandByMeanShift(search);

  const OcclusionProbes ahead{.pattern = OcclusionProbes::Ahead,
                              .direction = search.arm.previous.lowerLine.direction,
                              .testOffUser = search.arm.endFromTracking};
  return hand && search.IsUnoccluded(*hand, ahead) && IsHandFree(search, *hand) ? hand : std::nullopt;
}

std::optional<XnPoint3D> ArmHandSearch::TrackHandByMeanShift(const ArmSearch& search) {
  std::optional<XnPoint3D> hand = ApproximateHand(search);
  for (int i = 0; hand && i < search.settings.handTrackingMaxIterations; ++i)
    hand = FindOutermostPoint(search, {*hand, *hand}, *hand, search.arm.previous.lowerLine.direction);
  return hand;
}

// Cuts the forearm into slices and takes the middle of the one from which on there is a hand's area up to the tip.
std::optional<XnPoint3D> ArmHandSearch::ApproximateHand(const ArmSearch& search) {
  const Line3D<float> axis{search.arm.previous.end, search.arm.previous.lowerLine.direction};
  auto forearm = search.points.pixels | std::views::filter(&ArmPixel::onForearm);

  float lowest = std::numeric_limits<float>::max(), highest = -lowest;
  for (const ArmPixel& pixel : forearm) {
    const float place = axis.Project(ToFloat(pixel.rounded));
    lowest = std::min(lowest, place), highest = std::max(highest, place);
  }
  if (highest < lowest || highest - lowest < 1e-8f) return std::nullopt;

  const float binSize = search.settings.approximateHandBinSize;
  const int binCount = std::max(1, Truncate(std::ceil((highest - lowest) / binSize)));
  const float start = lowest - (binSize * static_cast<float>(binCount) - (highest - lowest)) / 2;
  m_bins.assign(binCount, {});
  for (const ArmPixel& pixel : forearm) {
    const XnPoint3D point = ToFloat(pixel.rounded);
    Bin& bin = m_bins[std::clamp(Truncate((axis.Project(point) - start) / binSize), 0, binCount - 1)];
    bin.sum += point, ++bin.count;
  }

  const float pixelSize = search.level.converter->PixelSizeFactor() * axis.GetPoint(highest).Z;
  if (pixelSize == 0) return std::nullopt;
  const float minCount = search.settings.approximateHandMinAreaRW / (pixelSize * pixelSize);
  float count = 0;
  for (const Bin& bin : m_bins | std::views::reverse) {
    count += bin.count;
    if (count >= minCount) return bin.count > 0 ? std::optional(bin.sum / bin.count) : std::nullopt;
  }
  return std::nullopt;
}
