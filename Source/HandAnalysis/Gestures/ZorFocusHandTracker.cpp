/*
 * Follows one hand candidate from frame to frame and drops it when it does not look like a free,
 * moving hand. CheckBounds narrows the searched depths, ComputeHandCenter draws the position
 * towards the near and upper pixels, and Validate judges what was found. All three work on the
 * same m_search, so the later steps see only the depths that the narrowing has left. The change
 * image and the head boxes belong to others and are only referred to.
 */
#include "HandAnalysis/Gestures/ZorFocusHandTracker.h"

#include <algorithm>
#include <array>

#include "HandAnalysis/Detection/ZoHeadDetector.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

using S = FocusHandTrackerSettings;
constexpr Setting<S> FocusTrackerSettings[] = {
    {"MinHandArea", &S::minHandArea},
    {"UseHistogramBasedHandCenter", &S::useHistogramBasedHandCenter},
    {"FactorY", &S::factorY},
    {"FactorZ", &S::factorZ},
};

HandTrackerBaseSettings BaseSettings() {
  HandTrackerBaseSettings settings;
  settings.lostTimeLimit = 0.1f;
  return settings;
}

}  // namespace

// Only a reference to the image is kept: it must outlive the tracker, and each validation reads
// what it holds at that time.
ZorFocusHandTracker::ZorFocusHandTracker(const Array2D<uint16_t>& changeImage)
    : ZorHandTrackerBase(BaseSettings()), m_changeImage(changeImage) {}

void ZorFocusHandTracker::ReadConfig(const std::string& configPath) {
  ZorHandTrackerBase::ReadConfig(configPath);
  ReadSettings(configPath, LogName(), FocusTrackerSettings, m_focusSettings);
}

bool ZorFocusHandTracker::Activate(const ZoDepthMapContainer& frame, const XnPoint3D& position) {
  // Detections counted for the hand followed before must not help to condemn the new one as a
  // head.
  m_nHeadDetections = 0;
  return ZorHandTrackerBase::Activate(frame, position);
}

void ZorFocusHandTracker::CheckBounds(const ZoDepthMapContainer& frame) {
  ZorHandTrackerBase::CheckBounds(frame);
  // The base class must have set the bounds first, since the histogram covers just these pixels
  // and depths. Empty bounds stay as they are.
  if (m_focusSettings.useHistogramBasedHandCenter != 0 && !m_search.depths.IsEmpty())
    m_search.depths.max = FindFarEnd(frame);
}

// Where, from the near end on, there is more than the area of a hand.
int ZorFocusHandTracker::FindFarEnd(const ZoDepthMapContainer& frame) const {
  constexpr int BinSize = 8;  // mm
  constexpr int BinCount = 1250;
  constexpr int MaxHandArea = 20000;  // mm2
  constexpr int MaxHandDepth = 4200;
  const Rect2D& box = m_search.pixels;
  // The histogram ends at 1250 * 8 = 10000 mm, so depths are capped at 9999, which falls into the
  // last bin, 1249.
  const DepthRange depths = {m_search.depths.min, std::min(m_search.depths.max, BinSize * BinCount - 1)};
  std::array<int, BinCount> histogram{};
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      if (const int depth = frame.depth(x, y); depths.Contains(depth)) ++histogram[depth / BinSize];

  const WorldPointConverter& converter = *frame.converter;
  int area = 0;
  // Sums the area from the near end on, with each bin's pixels counted at the size they have at
  // its near edge. If bin 187, depths 1496 to 1503, takes the sum above 20000 mm2, the far end
  // becomes 1504 and what lies behind is cut off.
  for (int bin = depths.min / BinSize; bin <= depths.max / BinSize; ++bin) {
    area += static_cast<int>(converter.PixelArea(converter.ClampDepth(bin * BinSize))) * histogram[bin];
    if (area > MaxHandArea) return (bin + 1) * BinSize;
  }
  return std::min(m_search.depths.max, MaxHandDepth);
}

// The part of the searched region that belongs to a head: x and y in pixels, z in mm.
std::optional<Box3D<float>> ZorFocusHandTracker::FindHeadRegion(const ZoDepthMapContainer& frame) const {
  const WorldPointConverter& converter = *frame.converter;
  const auto [nearDepth, farDepth] = m_search.depths;
  const float nearPixel = converter.PixelSize(converter.ClampDepth(nearDepth));
  const float farPixel = converter.PixelSize(converter.ClampDepth(farDepth));
  const auto right = [&](int x) { return static_cast<float>(x) - converter.CenterX(); };
  // Image rows count downwards and world y upwards, so the box's maxY becomes the lower bound of
  // the region.
  const auto up = [&](int y) { return converter.CenterY() - static_cast<float>(y); };
  const Rect2D& box = m_search.pixels;
  const Box3D<float> searched = {right(box.minX) * nearPixel, up(box.maxY) * nearPixel, static_cast<float>(nearDepth),
                                 right(box.maxX) * farPixel,  up(box.minY) * farPixel,  static_cast<float>(farDepth)};
  // The first head that overlaps is taken; further ones are not looked at.
  const auto head = std::ranges::find_if(m_headBoxes, [&](const Box3D<float>& b) { return b.Overlaps(searched); });
  if (head == m_headBoxes.end()) return {};

  const Box3D<float> shared = head->ClippedTo(searched);
  const float nearScale = converter.PixelsPerMm(converter.ClampDepth(static_cast<int>(shared.minZ)));
  const float farScale = converter.PixelsPerMm(converter.ClampDepth(static_cast<int>(shared.maxZ)));
  // No pixel lies outside the image, so these bounds need not end at its edges.
  return Box3D<float>{
      shared.minX * nearScale + converter.CenterX(), converter.CenterY() - shared.maxY * farScale,  shared.minZ,
      shared.maxX * farScale + converter.CenterX(),  converter.CenterY() - shared.minY * nearScale, shared.maxZ};
}

// Takes the weighted mean of the pixels in the region, without those of a head. With the default
// factors a pixel in the top row at the nearest depth weighs 9 + 4.5 = 13.5, and one in the bottom
// row at the farthest depth 1 + 0.5 = 1.5. Without usable pixels it returns false and leaves the
// position as it was.
bool ZorFocusHandTracker::ComputeHandCenter(const ZoDepthMapContainer& frame, XnPoint3D& position) {
  const Rect2D& box = m_search.pixels;
  const DepthRange& depths = m_search.depths;
  const std::optional<Box3D<float>> head = FindHeadRegion(frame);
  // Nearness and height grow from 0 to 1 through the region. A region without extent has none of either.
  const float nearness = depths.max > depths.min ? 1 / static_cast<float>(depths.max - depths.min) : 0;
  const float height = box.maxY > box.minY ? 1 / static_cast<float>(box.maxY - box.minY) : 0;
  const auto attraction = [](float share) { return (1 + 2 * share) * (1 + 2 * share); };

  XnPoint3D sum = {0, 0, 0};
  float weights = 0;
  for (int y = box.minY; y <= box.maxY; ++y) {
    const float rowWeight = m_focusSettings.factorY * attraction(static_cast<float>(box.maxY - y) * height);
    for (int x = box.minX; x <= box.maxX; ++x) {
      const int depth = frame.depth(x, y);
      if (!depths.Contains(depth)) continue;
      const XnPoint3D pixel = {static_cast<float>(x), static_cast<float>(y), static_cast<float>(depth)};
      if (head && head->Contains(pixel)) continue;
      const float weight =
          rowWeight + m_focusSettings.factorZ * attraction(static_cast<float>(depths.max - depth) * nearness);
      sum += pixel * weight;
      weights += weight;
    }
  }
  if (weights == 0) return false;
  const XnPoint3D mean = sum / weights;
  position = frame.converter->ProjectiveToRealWorld(mean.X, mean.Y, mean.Z);
  return true;
}

ZorFocusHandTracker::PixelCounts ZorFocusHandTracker::CountFreePixels(const ZoDepthMapContainer& frame) const {
  constexpr float ReachMm = 150.0f;
  constexpr int MinJump = 80;  // mm; what has no depth is that far behind, too
  const int reach = static_cast<int>(frame.converter->LengthToPixels(m_position.Z, ReachMm));
  const Rect2D& box = m_search.pixels;
  const int lastColumn = frame.Width() - 1;
  PixelCounts counts;
  for (int y = box.minY; y <= box.maxY; ++y) {
    const uint16_t* row = frame.depth.Row(y);
    const uint16_t* above = frame.depth.Row(y < reach ? 1 : y - reach);
    for (int x = box.minX; x <= box.maxX; ++x) {
      const int depth = row[x];
      if (!m_search.depths.Contains(depth)) continue;
      ++counts.total;
      // For a pixel at 1500 mm, a neighbour at 1579 still counts as the same body, while 1580 or
      // no depth is behind it. The side below is not tested, as the forearm joins a raised hand
      // there.
      const auto isBehind = [depth](int other) { return other == 0 || other - depth >= MinJump; };
      if (!isBehind(row[x < reach ? 1 : x - reach]) || !isBehind(above[x]) ||
          !isBehind(row[std::min(x + reach, lastColumn)]))
        continue;
      ++counts.free;
      counts.moved += m_changeImage(x, y) != 0;
    }
  }
  return counts;
}

bool ZorFocusHandTracker::IsHead(const ZoDepthMapContainer& frame) {
  constexpr int DetectionsOfAHead = 2;
  ZoHeadDetector::Blob blob;
  blob.pixelBox = m_search.pixels;
  blob.position = m_position;
  blob.depths = m_search.depths;
  // One miss starts the count again, so a single false detection does not end the tracking. This
  // works only with one call per validated frame.
  m_nHeadDetections = ZoHeadDetector::Detect(frame, blob) ? m_nHeadDetections + 1 : 0;
  return m_nHeadDetections >= DetectionsOfAHead;
}

void ZorFocusHandTracker::Validate(const ZoDepthMapContainer& frame) {
  constexpr float MinMovedShare = 0.3f;
  const PixelCounts counts = CountFreePixels(frame);
  // At 5 mm a side, a pixel covers 25 mm2, so the default minimum of 1500 mm2 takes 60 free
  // pixels.
  const float pixelSize = frame.converter->PixelSizeFactor() * m_position.Z;  // mm
  const float area = pixelSize * pixelSize * static_cast<float>(counts.free);
  // Failing does not end the method: the later checks still run, IsHead keeps its count, the
  // extents are measured, and more than one reason can be logged.
  const auto fail = [&](const char* reason) {
    LogLine(LogName(), XN_LOG_VERBOSE) << "Frame ID " << frame.frameId << ", Tracker ID " << m_nId
                                       << "Validation failed (" << reason << "), area= " << area
                                       << " Num pixels passing filter=" << counts.free
                                       << " Total pixels in hand=" << counts.total
                                       << " Num validated pixels= " << counts.moved << " Pos " << m_position << '\n';
    m_nState = TrackerState::Inactive;
  };
  if (static_cast<float>(m_focusSettings.minHandArea) > area) fail("too small area");
  // The first condition avoids a division by zero. With 100 free pixels, 29 moved ones are too
  // few.
  if (counts.free > 0 && static_cast<float>(counts.moved) / static_cast<float>(counts.free) < MinMovedShare)
    fail("too few pixels passed validation");
  if (IsHead(frame)) fail("head detected");
  m_handExtents = MeasureHandSize(frame, m_position, m_search.pixels);
}
