#include "HandAnalysis/Tracking/DepthHistogram.h"

#include <algorithm>
#include <array>

#include "SensorUtilities/Reports/Log.h"

namespace {

constexpr int ShiftCount = 2048;
constexpr int MinPeak = 5;            // pixels; a block of depths has more of them at its peak
constexpr float GapShare = 0.25f;     // of the peak; where a block ends there are no more pixels than that
constexpr int SlabMm = 100;           // a hand has a slab of this thickness
constexpr int MinSlabAreaMm2 = 1000;  // with at least this area

// The depths in a box by their shift values, in which they are evenly fine.
struct ShiftHistogram {
  std::array<int, ShiftCount> pixels{};
  std::array<int, ShiftCount> area{};  // mm2 up to and including this shift
};

struct Peak {
  int shift = 0;
  int end = 0;  // where it is over
};

// Where the hand begins: towards the camera as long as there is enough of it.
int FindStart(const ShiftTables& tables, const ShiftHistogram& histogram, int first) {
  int tested = first;
  for (int shift = first; shift > 0; --shift) {
    if (tables.ShiftToDepth(shift) <= SlabMm) return shift;
    const int slab = tested - tables.DepthToShift(tables.ShiftToDepth(tested) - SlabMm);
    if (histogram.area[shift] - histogram.area[std::max(shift - slab, 0)] < MinSlabAreaMm2) return shift;
    tested = shift;
  }
  return 0;
}

Peak FindFirstPeak(const ShiftHistogram& histogram, int start, int last) {
  int highest = 0;
  int peak = 0;
  int low = 0;
  for (int shift = start; shift <= last; ++shift) {
    const int pixels = histogram.pixels[shift];
    if (pixels > highest) {
      highest = pixels;
      peak = shift;
      low = 0;
    }
    if (highest > MinPeak && static_cast<float>(pixels) <= GapShare * static_cast<float>(highest) && ++low > 1)
      return {peak, shift};
  }
  return highest > MinPeak ? Peak{peak, last} : Peak{};
}

Peak FindLastPeak(const ShiftHistogram& histogram, int start, int last) {
  int highest = 0;
  int peak = 0;
  int low = 0;
  for (int shift = last; shift >= start; --shift) {
    const int pixels = histogram.pixels[shift];
    if (pixels > highest) {
      highest = pixels;
      peak = shift;
    }
    const bool isGap = highest > MinPeak && static_cast<float>(pixels) <= GapShare * static_cast<float>(highest);
    low = isGap ? low + 1 : 0;
    if (low > 1) return {peak, shift};
  }
  return {};
}

}  // namespace

DepthRange FindHandDepths(const ZoDepthMapContainer& frame, const Array2D<int32_t>& probability, const Rect2D& box,
                          const DepthRange& depths) {
  const ShiftTables& tables = *frame.tables;
  const int first = std::min<int>(tables.DepthToShift(depths.min), ShiftCount - 1);
  const int last = std::min<int>(tables.DepthToShift(depths.max), ShiftCount - 1);

  ShiftHistogram histogram;
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x) {
      const int shift = frame.shift(x, y);
      if (shift != 0 && probability(x, y) != 0 && first <= shift && shift <= last) ++histogram.pixels[shift];
    }
  int area = 0;
  for (int shift = first; shift <= last; ++shift) {
    const float pixelArea = frame.converter->PixelArea(tables.ShiftToDepth(shift));
    area += static_cast<int>(static_cast<float>(histogram.pixels[shift]) * pixelArea);
    histogram.area[shift] = area;
  }

  const int start = FindStart(tables, histogram, first);
  const Peak nearest = FindFirstPeak(histogram, start, last);
  const Peak farthest = FindLastPeak(histogram, start, last);
  const int end = farthest.end - nearest.end > 1 ? (nearest.end + farthest.end) / 2 : last;
  LogLine log("HandTracker", XN_LOG_VERBOSE);
  log << "HandTracker - histogram printout: \n";
  for (int shift = start; shift <= end; ++shift)
    log << "Depth: " << shift << " Value: " << histogram.pixels[shift] << "\t\n";
  log << "\nHandTracker - nFirstPeak=" << nearest.shift << ", nFirstPeakEnd=" << nearest.end
      << ", nLastPeak=" << farthest.shift << ", nLastPeakEnd=" << farthest.end;
  return {tables.ShiftToDepth(start), tables.ShiftToDepth(end)};
}
