#include "SceneAnalysis/Floor/FloorDetector.h"

#include <algorithm>
#include <utility>

namespace {

constexpr float NoScore = -10'000'000;
constexpr int MaxShift = 2047;  // that a plane is followed to

// What the background says about a plane.
constexpr float FloorWeight = 0.2f;       // of a pixel on the plane, against one below it
constexpr float MinFloorPixels = 0.005f;  // on the plane, of all in the picture

// No step is timed: a row of the profile is so many zeros and the result.
constexpr int SkippedByImproving = 10;
constexpr int SkippedBySearch = 9;
constexpr int SkippedByNewSearch = 8;   // after a floor that was lost
constexpr int SkippedWithoutPlane = 2;  // in addition, when a search finds no plane

// A plane with PlaneBits fraction bits, for whole shifts at whole pixels.
struct FixedPlane {
  explicit FixedPlane(const ShiftPlane& plane)
      : a(RoundHalvesOut(plane.a * One)), b(RoundHalvesOut(plane.b * One)), c(RoundHalvesOut(plane.c * One)) {}

  // Of a plane that can be a floor no shift in or near the picture needs more bits.
  PlaneRow Row(int y) const { return {static_cast<int32_t>(c + y * b), static_cast<int32_t>(a)}; }

  static constexpr int One = 1 << PlaneBits;
  int64_t a, b, c;

private:
  // To the nearest, halves away from zero.
  static int64_t RoundHalvesOut(float value) { return static_cast<int64_t>(value > 0 ? value + 0.5f : value - 0.5f); }
};

// A floor rises towards the camera's horizon and is no wall.
bool CanBeFloor(const ShiftPlane& plane) {
  constexpr float Limit = (1 << 21) - 1;  // which has room for PlaneBits in 32 bits
  return plane.b < 0 && plane.c > 0 && std::abs(plane.a) < Limit && plane.b > -Limit && plane.c < Limit;
}

// A bed that fills the picture may score better than the floor, but the floor shows below it.
bool Replaces(const FloorPlane& higher, const FloorPlane& lower) {
  return higher.score > lower.score && 2 * higher.counts.below < lower.counts.onFloor;
}

}  // namespace

void FloorDetector::Init(const ShiftTables& tables, const WorldPointConverter& converter,
                         const WorldPointConverter& gridConverter, bool useSSE) {
  m_bUseSSE = useSSE;
  m_geometry = FloorGeometry(tables, converter);
  m_search.Init(tables, gridConverter, useSSE);
  for (FloorPlane* floor : {&m_floor, &m_candidate, &m_refit}) {
    *floor = FloorPlane();
    floor->mask.Assign(converter.Height(), converter.Width(), 0);
  }
  m_bValid = false;
  m_fBestScore = NoScore;
}

void FloorDetector::OpenProfile(const std::string& path) {
  m_profile.Open(path,
                 "DebugToShift,  ExhaustiveA,  RandomA,  MarkFloorA,  OptimizeA,  SignA,  MarkFloor1,  ExhaustiveB,  "
                 "RandomB,  MarkFloorB,  OptimizeB,  SignB,  CalcFloor,  MarkFloor2,  Swap+Sign,  Total,  ---");
}

void FloorDetector::Update(ConstMap background, ConstMap shift, bool backgroundReset, const ScenePoints& points) {
  m_region.Set(points, m_geometry.Width(), m_geometry.Height());
  const bool hadFloor = m_bValid;
  if (hadFloor) MarkFloor(background, m_floor);
  if (!hadFloor || (backgroundReset && !m_floor.valid)) {
    const bool foundPlane = FullSearch(background);
    m_profile.Skip((hadFloor ? SkippedByNewSearch : SkippedBySearch) + (foundPlane ? 0 : SkippedWithoutPlane));
  } else {
    Improve(background);
    m_profile.Skip(SkippedByImproving);
  }
  if (m_bValid)
    MarkFrame(shift);
  else
    m_floor.mask.Fill(0);
  m_profile.EndRow(m_bValid);
}

// Looks for a floor of which nothing is known. The lowest plane need not be it: patches across the foot of a wall look
// like one below it. The background tells which it is. False when there is no plane at all.
bool FloorDetector::FullSearch(ConstMap background) {
  m_floor.valid = false;
  m_search.Start(background, m_geometry, m_region);
  bool foundPlane = false;
  while (m_search.FindPlane(m_geometry, m_candidate)) {
    foundPlane = true;
    MarkFloor(background, m_candidate);
    SecondFit(background);
    if (m_candidate.valid && (!m_floor.valid || Replaces(m_candidate, m_floor))) std::swap(m_floor, m_candidate);
  }
  m_bValid = m_floor.valid;
  m_fBestScore = m_bValid ? m_floor.score : NoScore;
  return foundPlane;
}

// The plane through everything that the candidate explains takes its place if it explains more. If that one is not
// level, the candidate was no floor.
void FloorDetector::SecondFit(ConstMap background) {
  RefitPlane(background, m_candidate, m_refit);
  MarkFloor(background, m_refit);
  if (m_refit.score <= m_candidate.score) return;
  if (m_refit.IsLevel())
    std::swap(m_candidate, m_refit);
  else
    m_candidate.valid = false;
}

// Fits the current floor to this background. Whatever is better than all before takes its place; if that is not level,
// the floor is lost.
void FloorDetector::Improve(ConstMap background) {
  RefitPlane(background, m_floor, m_refit);
  MarkFloor(background, m_refit);
  if (m_refit.score <= m_fBestScore) return;
  if (m_refit.IsLevel()) {
    m_fBestScore = m_refit.score;
    std::swap(m_floor, m_refit);
  } else {
    m_fBestScore = NoScore;
    m_bValid = m_floor.valid = false;
  }
}

// Scores the plane by the background in the lower third of the picture: pixels on it speak for it, pixels below it
// against it.
void FloorDetector::MarkFloor(ConstMap background, FloorPlane& floor) const {
  floor.valid = false;
  floor.counts = {};
  floor.score = 0;
  floor.mask.Fill(0);
  if (!CanBeFloor(floor.plane)) return;
  const FixedPlane plane(floor.plane);
  if (plane.b == 0) return;

  // A row counts when the plane has shifts from 1 to the largest all along it.
  const int width = m_geometry.Width(), height = m_geometry.Height();
  const auto rowOf = [&](int64_t shift, int column) {
    return (shift * FixedPlane::One - plane.c - plane.a * column) / plane.b;
  };
  const int64_t firstRow = std::max<int64_t>(2 * height / 3, std::max(rowOf(MaxShift, width), rowOf(MaxShift, 0)) + 1);
  const int64_t endRow = std::min<int64_t>(height, std::min(rowOf(1, width), rowOf(1, 0)) - 1);

  FloorCounts& counts = floor.counts;
  for (int y = static_cast<int>(std::min<int64_t>(firstRow, height)); y < endRow; ++y) {
    const FloorCounts row = KERNEL_CALL(m_bUseSSE, MarkFloorRow(background.Row(y), m_region.Row(y), width, plane.Row(y),
                                                                m_geometry.FarthestShift(), floor.mask.Row(y)));
    counts.onFloor += row.onFloor;
    counts.below += row.below;
  }
  floor.score = FloorWeight * static_cast<float>(counts.onFloor) - static_cast<float>(counts.below);
  floor.valid = static_cast<float>(counts.onFloor) >= MinFloorPixels * static_cast<float>(width * height) &&
                static_cast<float>(counts.below) <= FloorWeight * static_cast<float>(counts.onFloor);
}

// Fits a plane to all that another one marked.
void FloorDetector::RefitPlane(ConstMap background, const FloorPlane& from, FloorPlane& floor) const {
  floor.plane = {};
  PlaneFit fit;
  for (int y = 0; y < from.mask.Rows(); ++y)
    fit.Add(y, KERNEL_CALL(m_bUseSSE,
                           SumMarkedRow(background.Row(y), m_region.Row(y), from.mask.Row(y), from.mask.Columns())));
  if (fit.Count() < 3) return;
  if (const std::optional<ShiftPlane> plane = fit.Solve()) {
    floor.plane = *plane;
    m_geometry.CalcFloor(floor);
  }
}

// The result of a frame: what of it lies on the floor or, because depth is coarse, seems to lie below.
void FloorDetector::MarkFrame(ConstMap shift) {
  const FixedPlane plane(m_floor.plane);
  for (int y = 0; y < shift.Height(); ++y)
    KERNEL_CALL(m_bUseSSE, MarkFrameRow(shift.Row(y), shift.Width(), plane.Row(y), m_floor.mask.Row(y)));
}
