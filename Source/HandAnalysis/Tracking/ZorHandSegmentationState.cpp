/*
 * Builds a map of how well each pixel fits one tracked hand, by multiplying foreground probability
 * with shape and then removing what belongs elsewhere. After BeginFrame, the steps from Combine to
 * FilterOutSmallRegions change the current map in place, one working on the result of the other.
 * Smoothing raises the range from 1 million to 25 million, the scale on which the filter and
 * ProbableArea rely. Two maps are kept and swapped, so that the last frame's stays available.
 */
#include "HandAnalysis/Tracking/ZorHandSegmentationState.h"

#include <algorithm>
#include <utility>

#include "HandAnalysis/FrameLookup.h"

namespace {

// How much a pixel stands out in front of what is around it: free above, and on two of the other three sides. The arm
// may be on the third.
class ShapeRating {
public:
  // Keeps references, so both arguments must outlive the rating.
  ShapeRating(const ZoDepthMapContainer& frame, const ZorHandBackgroundModel& background)
      : m_frame(frame), m_background(background) {}

  // 0 to 1000.
  int operator()(int x, int y) const {
    constexpr int MaxDepthMm = 5000;
    constexpr float RadiusMm = 150.0f;
    constexpr int MinDifferenceMm = 40;
    constexpr int MaxDifferenceMm = 150;
    constexpr int Certain = 1000;

    const int depth = m_frame.depth(x, y);
    if (depth == 0 || depth > MaxDepthMm) return 0;
    const int radius = static_cast<int>(RadiusMm * m_frame.converter->PixelsPerMm(depth));
    const int left = Surroundings(x - radius, y);
    const int right = Surroundings(x + radius, y);
    const int down = Surroundings(x, y + radius);
    // The middle one of three depths, so a single near side does no harm. For a pixel at 1000 mm
    // with 1200 left, 1090 right and the arm at 1000 below, it is 1090. With 1500 above, the
    // difference is 90 and the result (90 - 40) * 1000 / 110 = 454.
    const int median = std::max(std::min(left, right), std::min(std::max(left, right), down));
    const int difference = std::min(Surroundings(x, y - radius), median) - depth;
    if (difference < MinDifferenceMm) return 0;
    if (difference > MaxDifferenceMm) return Certain;
    return static_cast<int>(static_cast<float>(difference - MinDifferenceMm) *
                            (static_cast<float>(Certain) / (MaxDifferenceMm - MinDifferenceMm)));
  }

private:
  // The depth of the background there, or else what is seen; far away when there is nothing.
  int Surroundings(int x, int y) const {
    // More than the depths that are rated, so a place outside the picture counts as free space.
    constexpr int Nothing = 65535;
    if (!m_frame.Bounds().Contains(x, y)) return Nothing;
    // The background comes first: where it is known, an arm or object that is now in front of it
    // does not lower the rating.
    int depth = m_frame.tables->ShiftToDepth(m_background.StableShift(x, y));
    if (depth == 0) depth = m_frame.depth(x, y);
    return depth != 0 ? depth : Nothing;
  }

  const ZoDepthMapContainer& m_frame;
  const ZorHandBackgroundModel& m_background;
};

}  // namespace

void ZorHandSegmentationState::BeginFrame() {
  // After the swap the current map is the older one. Its box bounds what is not 0, so clearing
  // that much is enough, and it has to happen before the box is reset.
  std::swap(m_current, m_previous);
  m_current.values.Fill(m_current.box, 0);
  m_current.box = Rect2D();
  m_current.time = NoTime;
}

const Array2D<int32_t>* ZorHandSegmentationState::MapOf(const ZoDepthMapContainer& frame) const {
  // The result points into a member, whose contents change with the next BeginFrame.
  for (const CombinedMap* map : {&m_current, &m_previous})
    if (map->time == frame.timestamp) return &map->values;
  return nullptr;
}

void ZorHandSegmentationState::Combine(const ZoDepthMapContainer& frame, const ZorHandBackgroundModel& background,
                                       const Array2D<uint16_t>& foreground, const Rect2D& box) {
  Array2D<int32_t>& combined = m_current.values;
  // Starts from zeros on first use or at another width. Otherwise just the box is written, and the
  // zeros around it come from BeginFrame.
  if (combined.Columns() != frame.Width()) combined.Assign(frame.Height(), frame.Width(), 0);
  m_current.box = box;
  m_current.time = frame.timestamp;
  const ShapeRating shape(frame, background);
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      combined(x, y) = foreground(x, y) == 0 ? 0 : foreground(x, y) * shape(x, y);
}

void ZorHandSegmentationState::KeepHand(const ZorHandPartition& partition, uint32_t handId, const Rect2D& box) {
  // Pixels on which the partition has not decided also stay, as MayBelongTo is true for them.
  if (!partition.IsActive()) return;
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      if (!partition.MayBelongTo(handId, x, y)) m_current.values(x, y) = 0;
}

void ZorHandSegmentationState::ExcludeBoxes(const ZoDepthMapContainer& frame, const Rect2D& box,
                                            const DepthRange& depths, const Box3D<float>& handBounds,
                                            std::span<const Box3D<float>> objects) {
  if (objects.empty() || depths.IsEmpty()) return;
  const WorldPointConverter& converter = *frame.converter;
  // Two opposite corners, one at the near and one at the far depth, span the part of the world in
  // which objects matter.
  const XnPoint3D topLeft = ToWorld(frame, box.minX, box.minY, depths.min);
  const XnPoint3D bottomRight = ToWorld(frame, box.maxX, box.maxY, depths.max);
  Box3D<float> region;
  region.Add(topLeft.X, topLeft.Y, topLeft.Z);
  region.Add(bottomRight.X, bottomRight.Y, bottomRight.Z);

  for (const Box3D<float>& object : objects) {
    const Box3D<float> shared = object.ClippedTo(region);
    if (shared.IsEmpty() || object.Overlaps(handBounds)) continue;
    // World Y points up while rows count down, so the lowest Y gives the last row and the highest
    // Y the first.
    const XnPoint3D bottomNear = converter.RealWorldToProjective({shared.minX, shared.minY, shared.minZ});
    const XnPoint3D topFar = converter.RealWorldToProjective({shared.maxX, shared.maxY, shared.maxZ});
    const Rect2D pixels = Rect2D{static_cast<int>(bottomNear.X), static_cast<int>(topFar.Y), static_cast<int>(topFar.X),
                                 static_cast<int>(bottomNear.Y)}
                              .ClippedTo(frame.Bounds());
    // Pixels in front of the object stay, such as a hand held before it. There is no limit behind:
    // what is seen in this rectangle at or beyond the near side is cleared.
    const int nearest = static_cast<int>(shared.minZ);
    for (int y = pixels.minY; y <= pixels.maxY; ++y)
      for (int x = pixels.minX; x <= pixels.maxX; ++x)
        if (frame.depth(x, y) >= nearest) m_current.values(x, y) = 0;
  }
}

// The sum over a square window, cut at the box.
void ZorHandSegmentationState::Smooth(const Rect2D& box) {
  constexpr int Radius = BoxFilterSize / 2;
  // Row sums need a map of their own, because the second pass still reads them after it has begun
  // to overwrite the values. Two passes of up to 5 additions replace one of 25.
  m_rowSums.Resize(m_current.values.Rows(), m_current.values.Columns());
  for (int y = box.minY; y <= box.maxY; ++y) {
    const int32_t* source = m_current.values.Row(y);
    int32_t* sums = m_rowSums.Row(y);
    for (int x = box.minX; x <= box.maxX; ++x) {
      int32_t sum = 0;
      for (int i = std::max(x - Radius, box.minX); i <= std::min(x + Radius, box.maxX); ++i)
        sum += source[i];
      sums[x] = sum;
    }
  }
  for (int y = box.minY; y <= box.maxY; ++y) {
    int32_t* target = m_current.values.Row(y);
    std::fill_n(target + box.minX, box.Width(), 0);
    for (int i = std::max(y - Radius, box.minY); i <= std::min(y + Radius, box.maxY); ++i) {
      const int32_t* sums = m_rowSums.Row(i);
      for (int x = box.minX; x <= box.maxX; ++x)
        target[x] += sums[x];
    }
  }
}

void ZorHandSegmentationState::FilterOutSmallRegions(const ZoDepthMapContainer& frame, const Rect2D& box,
                                                     float handDepth) {
  // Of 25 pixels in a window, 13 certain ones reach this value and 12 do not. In a corner of the
  // box the window holds just 9, so no pixel there can pass.
  constexpr int Strong = static_cast<int>(0.49 * MaxCombined);
  constexpr int DepthStepMm = 50;
  constexpr float MinAreaMm2 = 2000.0f;
  if (box.IsEmpty()) return;

  m_strongDepth.Resize(frame.Height(), frame.Width());
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      m_strongDepth(x, y) = m_current.values(x, y) >= Strong ? frame.depth(x, y) : uint16_t{0};
  m_regionDetector.Run(m_strongDepth.Data(), frame.Width(), frame.Height(), box, m_regions, DepthStepMm);

  const ConstMap regions = m_regions;
  m_regionPixels.assign(m_regionDetector.LabelCount(), 0);
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      ++m_regionPixels[regions(x, y)];

  const WorldPointConverter& converter = *frame.converter;
  // At 4 mm2 per pixel this asks for 500 pixels. The pixel size is taken at the hand's depth, not
  // at that of the region.
  const int minPixels = static_cast<int>(
      MinAreaMm2 / converter.PixelArea(converter.ClampDepth(std::max(1, static_cast<int>(handDepth)))));
  // Label 0 needs its own test, since the background can have more pixels than the limit.
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      if (regions(x, y) == 0 || m_regionPixels[regions(x, y)] < minPixels) m_current.values(x, y) = 0;
}

float ZorHandSegmentationState::ProbableArea(const ZoDepthMapContainer& frame, const Rect2D& box,
                                             const DepthRange& depths, float handDepth) const {
  // An int32_t would overflow at 86 pixels of full value (86 * 25 million).
  double sum = 0;
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      if (depths.Contains(frame.depth(x, y))) sum += m_current.values(x, y);
  const float pixelMm = frame.converter->PixelSizeFactor() * handDepth;
  // Dividing by the full value gives a number of certain pixels: 100 pixels at half of it count as
  // 50, or 200 mm2 when a pixel is 2 mm wide.
  return static_cast<float>(sum / MaxCombined) * pixelMm * pixelMm;
}
