/*
 * Sets the tracing limits of one resolution from a shared base, to which the two kinds of search
 * add their own windows and pool sizes. The base also finds the depth up to which thresholds in
 * millimetres are used, by asking the shift tables where a strong edge becomes too few shifts. The
 * depth of the body's centre later selects the unit and the smoothing window.
 */
#include "Research/NewFeatureExtraction/Silhouette/ContourParameters.h"

#include <limits>

#include "SensorUtilities/Frames/Resolution.h"

namespace {

constexpr int ScannedDepthsMm = 10000;
constexpr int BodyInFrontOfCenterMm = 200;
constexpr int MiddleDepthMm = 2000;
constexpr int FarDepthMm = 3000;
constexpr int NearHalfWindow = 4;

int FindShiftDepthLimit(const ShiftTables& tables, int depthStep, int shiftStep) {
  for (int depth = 0; depth < ScannedDepthsMm; ++depth) {
    const int shift = tables.DepthToShift(depth);
    // Depths with shift 0 are passed over, as a difference from 0 says nothing about a step. With
    // 40 mm and 4 shifts, the scan ends where 40 mm more add fewer than 4 shifts, and the farther
    // depth is returned.
    if (shift != 0 && tables.DepthToShift(depth + depthStep) - shift < shiftStep) return depth + depthStep;
  }
  // No 16-bit depth is beyond this, so UsesShift then stays false for them.
  return std::numeric_limits<uint16_t>::max();
}

// The shift threshold is that of the fine resolutions.
ContourParameters ForResolution(int resolution, const ShiftTables& tables, int fineShiftThreshold) {
  const bool isCoarse = resolution <= QQVGA;
  ContourParameters parameters{};
  parameters.depthThresholds = {.edge = isCoarse ? 60 : 40, .jump = 20};
  parameters.shiftThresholds = {.edge = isCoarse ? 6 : fineShiftThreshold, .jump = 2};
  parameters.shiftDepthLimit =
      FindShiftDepthLimit(tables, parameters.depthThresholds.edge, parameters.shiftThresholds.edge);
  parameters.matchRadius = isCoarse ? 2 : 3;
  parameters.maxEnds = 6000;
  return parameters;
}

}  // namespace

ContourParameters ContourParameters::ForSegmentGraph(int resolution, const ShiftTables& tables) {
  ContourParameters parameters = ForResolution(resolution, tables, 4);
  parameters.middleHalfWindow = 3;
  parameters.farHalfWindow = 2;
  parameters.maxPoints = 4000;
  parameters.maxContours = 2999;
  return parameters;
}

ContourParameters ContourParameters::ForLearnedSearch(int resolution, const ShiftTables& tables) {
  ContourParameters parameters = ForResolution(resolution, tables, 3);
  parameters.middleHalfWindow = 4;
  parameters.farHalfWindow = 3;
  parameters.maxPoints = 15000;
  parameters.maxContours = 5999;
  return parameters;
}

bool ContourParameters::UsesShift(int comDepth) const {
  // With a limit of 1800, a centre at 2000 mm is still searched in depth and one at 2001 mm in
  // shifts.
  return comDepth > shiftDepthLimit + BodyInFrontOfCenterMm;
}

int ContourParameters::HalfWindow(int comDepth) const {
  return comDepth > FarDepthMm ? farHalfWindow : comDepth > MiddleDepthMm ? middleHalfWindow : NearHalfWindow;
}
