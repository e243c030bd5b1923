/*
 * Finds one more hand near those already followed. The reaches of all followed hands are joined
 * into one box in the world, the box is projected to a rectangle of pixels, and a mask there
 * leaves out the followed hands and the settled background. The detector turns the rest into
 * candidates, of which the one nearest to a followed hand wins.
 */
#include "HandAnalysis/Tracking/AdditionalHandSearch.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "HandAnalysis/Detection/ZorHandDetector.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

// How far the candidate is from the next followed hand. Nothing when it is part of one, or out of reach of all.
std::optional<float> SquaredDistanceToHands(const XnPoint3D& candidate, std::span<const XnPoint3D> hands,
                                            const Box3D<float>& offsets) {
  constexpr float MinDistanceMm = 100.0f;
  std::optional<float> nearest;
  for (const XnPoint3D& hand : hands) {
    const float distance = SquaredDistance3(candidate, hand);
    // Being this close to one hand rules a candidate out, even if another hand has it within
    // reach: at 90 mm, 8100 is below 10000.
    if (distance < MinDistanceMm * MinDistanceMm) return std::nullopt;
    // The joined box also covers places that no single hand reaches, so the offsets are tested
    // again for each hand.
    if (offsets.Contains(candidate - hand) && distance < nearest.value_or(std::numeric_limits<float>::max()))
      nearest = distance;
  }
  return nearest;
}

}  // namespace

std::optional<XnPoint3D> AdditionalHandSearch::Search(const ZoDepthMapContainer& frame,
                                                      const ZorHandBackgroundModel& background,
                                                      const HandMask& followed, std::span<const XnPoint3D> hands,
                                                      const Box3D<float>& offsets) {
  constexpr float MarginMm = 150.0f;
  Box3D<float> reach;
  for (const XnPoint3D& hand : hands) {
    reach.Add(hand.X + offsets.minX, hand.Y + offsets.minY, hand.Z + offsets.minZ);
    reach.Add(hand.X + offsets.maxX, hand.Y + offsets.maxY, hand.Z + offsets.maxZ);
  }
  // The margin shows the detector pixels beyond the reach. It does not widen the answer, as
  // SquaredDistanceToHands tests the bare offsets.
  const Box3D<float> region = reach.WidenedBy(MarginMm);
  const Rect2D pixels = ProjectBoxToImage(*frame.converter, region);

  m_searchMask.Resize(frame.Height(), frame.Width());
  // With a mask 640 wide and a frame 160 wide the scale is 4, and pixel (10, 5) is looked up at
  // (40, 20).
  const int scale = followed.Labels().Columns() / frame.Width();
  for (int y = pixels.minY; y <= pixels.maxY; ++y)
    for (int x = pixels.minX; x <= pixels.maxX; ++x)
      m_searchMask(x, y) = frame.depth(x, y) != 0 && !followed.Contains(x * scale, y * scale) &&
                           !background.IsSettled(x * scale, y * scale);
  ZorHandDetector::Instance().FindHandCandidates(frame, pixels, &m_searchMask, 1, true, m_candidates);

  std::optional<XnPoint3D> best;
  float bestDistance = std::numeric_limits<float>::max();
  for (int label = 1; label < m_candidates.Count(); ++label) {
    const ZoCandidate& candidate = m_candidates[label];
    if (!candidate.Exists() || !region.Contains(candidate.position)) continue;
    const std::optional<float> distance = SquaredDistanceToHands(candidate.position, hands, offsets);
    if (!distance || *distance >= bestDistance) continue;
    best = candidate.position;
    bestDistance = *distance;
  }
  return best;
}

Rect2D ProjectBoxToImage(const WorldPointConverter& converter, const Box3D<float>& box) {
  const float nearPixels = converter.LengthToPixels(std::max(box.minZ, 1.0f), 1);  // per mm
  const float farPixels = converter.LengthToPixels(std::max(box.maxZ, 1.0f), 1);
  // Every side is where the nearer or the farther end of the box reaches out more.
  const auto toPixel = [](float place, int size) {
    // A box wholly outside the image ends up as pixels on the border, not as an empty rectangle.
    return static_cast<int>(std::clamp(std::floor(place), 0.0f, static_cast<float>(size - 1)));
  };
  // With 0.5 pixels per mm at the near end and 0.25 at the far end, a left side at -200 mm lies
  // 100 pixels left of the center, but one at 200 mm only 50 pixels right of it.
  const auto low = [&](float center, float offset, int size) {
    return toPixel(center + offset * (offset < 0 ? nearPixels : farPixels), size);
  };
  const auto high = [&](float center, float offset, int size) {
    return toPixel(center + offset * (offset < 0 ? farPixels : nearPixels), size);
  };
  // World y grows upwards and rows grow downwards, so maxY gives the first row.
  return {
      low(converter.CenterX(), box.minX, converter.Width()), low(converter.CenterY(), -box.maxY, converter.Height()),
      high(converter.CenterX(), box.maxX, converter.Width()), high(converter.CenterY(), -box.minY, converter.Height())};
}
