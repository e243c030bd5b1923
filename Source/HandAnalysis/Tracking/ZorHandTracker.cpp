/*
 * Follows one hand by searching maps of how probable the hand is at each pixel. BeginFrame clears
 * what belongs to the last frame, the prediction sets the search region and the wider map box, and
 * the base's Update then runs the overrides here, which make the maps, move the position, validate
 * it and settle the state. The partition and the extreme points come from the shared scene and
 * must be current before Update.
 */
#include "HandAnalysis/Tracking/ZorHandTracker.h"

#include <algorithm>

#include "HandAnalysis/Detection/ZoHeadDetector.h"
#include "HandAnalysis/Tracking/HandBoundaryCheck.h"
#include "HandAnalysis/Tracking/MultipleTracking.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

using S = HandTrackerSettings;
constexpr Setting<S> TrackerSettings[] = {
    {"CheckHandBoundary", &S::checkHandBoundary},
    {"CheckHeadDetector", &S::checkHeadDetector},
    {"AdjustDepthBoundsByHistogram", &S::adjustDepthBoundsByHistogram},
    {"MuitipleTracking", &S::multipleTracking},
};

// Tighter than the defaults of the base: 45 instead of 75 mm, and 120 instead of 200 mm, to each
// side.
HandTrackerBaseSettings BaseSettings() {
  HandTrackerBaseSettings settings;
  settings.search = {{-45, -45, -45, 45, 45, 45}, {-120, -120, -120, 120, 120, 120}};
  return settings;
}

}  // namespace

ZorHandTracker::ZorHandTracker(HandTrackingScene& scene) : ZorHandTrackerBase(BaseSettings()), m_scene(scene) {}

void ZorHandTracker::ReadConfig(const std::string& configPath) {
  ZorHandTrackerBase::ReadConfig(configPath);
  ReadSettings(configPath, LogName(), TrackerSettings, m_trackerSettings);
}

// A position out of view leaves the tracker as it was. An elbow is recognized after the start, so
// the tracker must be stopped again.
bool ZorHandTracker::StartTracking(const ZoDepthMapContainer& frame, const XnPoint3D& position) {
  if (!IsInView(frame, position)) return false;
  if (StartInView(frame, position)) return true;
  Stop();
  return false;
}

bool ZorHandTracker::IsInView(const ZoDepthMapContainer& frame, const XnPoint3D& position) {
  // The negated comparison also turns away a NaN, and the cap at 1e6 keeps the conversion to int
  // defined for huge depths.
  if (!(position.Z > 0) || static_cast<int>(std::min(position.Z, 1e6f)) > frame.MaxDepth()) return false;
  const XnPoint3D pixel = frame.converter->RealWorldToProjective(position);
  return pixel.X > -1 && pixel.X < static_cast<float>(frame.Width()) && pixel.Y > -1 &&
         pixel.Y < static_cast<float>(frame.Height());
}

bool ZorHandTracker::StartInView(const ZoDepthMapContainer& frame, const XnPoint3D& position) {
  // Comes first because the prediction below does nothing for an inactive tracker. The same
  // tracker serves one hand after another, so segmenter, counter, maps and history are all cleared
  // of the last one.
  Activate(frame, position);
  m_segmenter = {};
  const bool isElbow = m_segmenter.Track(frame, nullptr, position, m_nId).has_value();
  m_nHeadCounter = 0;
  m_maps.Forget();
  m_boundaryHistory.Clear();
  ComputePredictionAndBounds(frame);
  m_handBounds = ToWorldBounds(frame, m_search.pixels, m_search.depths);
  return !isElbow;
}

void ZorHandTracker::BeginFrame() {
  m_maps.BeginFrame();
  m_bForegroundPrepared = false;
  m_bHeadFound = false;
  m_fSearchScale = 1.0f;
}

void ZorHandTracker::CheckBounds(const ZoDepthMapContainer& frame) {
  constexpr float MapMarginMm = 100.0f;
  ZorHandTrackerBase::CheckBounds(frame);
  m_mapBox = Rect2D();
  if (!(m_position.Z > 0)) return;
  const int margin = static_cast<int>(frame.converter->LengthToPixels(m_position.Z, MapMarginMm));
  m_mapBox = m_search.pixels.WidenedBy(margin).ClippedTo(frame.Bounds());
}

// The steps build on each other: the probabilities are combined, cut down to this hand, smoothed
// and cut down again, and the area check judges the finished map. Multiple tracking is skipped
// when that check has just lost the hand.
void ZorHandTracker::PrepareForSteps(const ZoDepthMapContainer& frame) {
  StageTimer timer("ZorTiming", "HandTrackerManager");
  const auto run = [&](std::string_view text, const auto& step) { timer.Run(text, step, XN_LOG_VERBOSE); };
  run(" - ZorHandTracker::ComputeForegroundProbabilityMap time: ", [&] {
    if (!m_bForegroundPrepared) m_scene.background.ComputeForegroundProbabilityMap(frame, m_mapBox, m_scene.foreground);
  });
  run(" - ZorHandTracker::ComputeProbabilityMap time: ",
      [&] { m_maps.Combine(frame, m_scene.background, m_scene.foreground, m_mapBox); });
  run(" - ZorHandTracker::m_combinedProb time: ", [&] {
    m_maps.KeepHand(m_scene.partition, m_nId, m_mapBox);
    m_maps.ExcludeBoxes(frame, m_mapBox, m_search.depths, m_handBounds, m_scene.extremePoints);
  });
  run(" - ZorHandTracker::BoxFilter time: ", [&] { m_maps.Smooth(m_mapBox); });
  run(" - ZorHandTracker::FilterOutSmallRegionsFromCombinedProbabilityMap time: ", [&] {
    // Smoothing has carried something over to the other hands.
    m_maps.KeepHand(m_scene.partition, m_nId, m_mapBox);
    // A search for a lost hand could otherwise settle on a speck.
    if (m_nPreviousState == TrackerState::Lost) m_maps.FilterOutSmallRegions(frame, m_mapBox, m_position.Z);
  });
  run(" - ZorHandTracker::PrepareForSteps time: ", [&] { CheckProbableArea(frame); });

  if (m_nPreviousState == TrackerState::Active && m_nState == TrackerState::Active) ApplyMultipleTracking(frame);
}

void ZorHandTracker::CheckProbableArea(const ZoDepthMapContainer& frame) {
  constexpr float MinProbableAreaMm2 = 1000.0f;
  if (!(m_maps.ProbableArea(frame, m_mapBox, m_search.depths, m_position.Z) < MinProbableAreaMm2)) return;
  m_nState = TrackerState::Lost;
  LogLine("HandTracker", XN_LOG_VERBOSE) << "Tracker ID " << m_nId << " low probability area";
}

// At each scale the search runs in this frame, then from its result back in the frame before. A
// fitting size should return to where the hand was, so the distance left to m_previousPosition,
// divided by the scale, is the error: 20 mm at a scale of 2 count as 10.
void ZorHandTracker::ApplyMultipleTracking(const ZoDepthMapContainer& frame) {
  using namespace MultipleTracking;
  constexpr float MaxFrameSeconds = 0.034f;  // the frame before must be just that
  const ZoDepthMapContainer& previous = m_scene.frames.Previous();
  const Array2D<int32_t>* map = Maps().MapOf(frame);
  const Array2D<int32_t>* previousMap = Maps().MapOf(previous);
  // The way back needs a map of the same width from the frame directly before: a gap of 33 ms
  // passes, one of 67 ms does not.
  if (m_trackerSettings.multipleTracking == 0 || previousMap == nullptr || previous.Width() != frame.Width() ||
      static_cast<float>(frame.timestamp - previous.timestamp) * 1e-6f > MaxFrameSeconds)
    return;

  StageTimer timer("ZorTiming", "HandTrackerManager");
  std::array<RoundTrip, Scales.size()> trips;
  for (std::size_t i = 0; i < Scales.size(); ++i) {
    const MeanShiftSettings settings = SearchSettings().Scaled(Scales[i]);
    const auto converge = [&](const ZoDepthMapContainer& where, const Array2D<int32_t>& probability, HandSearch& hand) {
      return Converge(where, probability, settings, m_fPredictionRadius * Scales[i], m_predictor.Last().position,
                      m_segmenter.Direction(), hand) >= 1;
    };
    // A copy, so that the trials leave the tracker's own position and region alone. A scale that
    // fails on either way keeps its default RoundTrip.
    HandSearch hand = CurrentSearch();
    if (!converge(frame, *map, hand)) continue;
    const float move = Distance3(hand.position, m_position);
    if (!converge(previous, *previousMap, hand)) continue;
    trips[i] = {Distance3(hand.position, m_previousPosition) / Scales[i], move};
  }
  const Choice choice = Choose(trips);
  m_fSearchScale = choice.scale;
  m_nPreviousState = m_nState = choice.state;
  timer.Step(" MultipleTracking: ", XN_LOG_VERBOSE);
}

MeanShiftSettings ZorHandTracker::SearchSettings() const {
  return {m_settings.maxIterations, m_settings.convergenceDistance, m_settings.search,
          m_trackerSettings.adjustDepthBoundsByHistogram != 0};
}

// Starts at the predicted position. The result is stored even when the search fails, as
// UpdateTrackerState then puts the position back to where the hand was last seen.
void ZorHandTracker::StepToConvergence(const ZoDepthMapContainer& frame) {
  HandSearch hand = CurrentSearch();
  const int iterations =
      Converge(frame, *Maps().MapOf(frame), SearchSettings().Scaled(m_fSearchScale),
               m_fPredictionRadius * m_fSearchScale, m_predictor.Last().position, m_segmenter.Direction(), hand);
  m_position = hand.position;
  m_search = hand.region;
  m_handBounds = hand.handBounds;
  if (iterations < 0) m_nState = TrackerState::Lost;
}

// A hand that is being followed may look like a head for a few frames; the fifth in a row frees
// the tracker. For a hand that was lost, a single one is enough to keep it lost.
void ZorHandTracker::Validate(const ZoDepthMapContainer& frame) {
  constexpr int HeadCounterLimit = 5;
  if (m_nState != TrackerState::Active) return;

  m_bHeadFound = m_trackerSettings.checkHeadDetector != 0 && ZoHeadDetector::DetectAtPosition(frame, m_position, true);
  if (m_bHeadFound && m_nPreviousState == TrackerState::Lost) {
    LogLine("HandTracker", XN_LOG_VERBOSE) << "Tracker ID " << m_nId << " head detected in lost state";
    m_nState = TrackerState::Lost;
    return;
  }
  if (m_bHeadFound) {
    ++m_nHeadCounter;
    LogLine("HandTracker", XN_LOG_VERBOSE)
        << "Tracker ID " << m_nId << " head detected: counter=" << m_nHeadCounter << '/' << HeadCounterLimit;
    if (m_nHeadCounter >= HeadCounterLimit) {
      m_nPreviousState = m_nState = TrackerState::Inactive;
      return;
    }
  }

  if (m_trackerSettings.checkHandBoundary == 0) return;
  const bool isEnclosed = IsHandEnclosed(frame, m_scene.partition, m_position, m_nId);
  // The manager reads this history before it starts a satellite, so successes are recorded as well
  // as failures.
  m_boundaryHistory.Push(isEnclosed ? 0 : 1);
  if (!isEnclosed) {
    LogLine("HandTracker", XN_LOG_VERBOSE) << "Tracker ID " << m_nId << " failed boundary check";
    m_nState = TrackerState::Lost;
  }
}

void ZorHandTracker::UpdateTrackerState(const ZoDepthMapContainer& frame) {
  ZorHandTrackerBase::UpdateTrackerState(frame);
  // A frame without a head breaks the row that Validate counts.
  if (!m_bHeadFound) m_nHeadCounter = 0;
  if (m_nState != TrackerState::Active) return;
  if (const std::optional<XnPoint3D> moved = m_segmenter.Track(frame, &m_scene.partition, m_position, m_nId)) {
    m_position = *moved;
    // The jump to the corrected position is no motion of the hand, so the predictor starts anew.
    m_predictor.Reset(m_position, frame.timestamp);
  }
}

// Called after Update, when both states are settled, so both must be set. The ID, the maps and the
// segmenter stay this tracker's own.
void ZorHandTracker::TakeOver(const ZorHandTracker& finder) {
  m_nPreviousState = m_nState = TrackerState::Active;
  m_position = finder.m_position;
  m_previousPosition = finder.m_previousPosition;
  m_predictor.ReplaceLast(finder.m_predictor.Last());
  m_fPredictionRadius = finder.m_fPredictionRadius;
  m_search = finder.m_search;
  m_handBounds = finder.m_handBounds;
}

ImageEdge ZorHandTracker::FindFieldOfViewEdge() const {
  constexpr int Margin = 2;  // pixels
  const Array2D<int32_t>* map = m_maps.MapOf(m_scene.frames.Current());
  if (map == nullptr) return ImageEdge::None;
  const Array2D<int32_t>& hand = *map;
  const Rect2D& box = m_search.pixels;
  // Rows are scanned from the top, and the first hand pixel near an edge decides; in a corner,
  // left and right go before top and bottom. With 160 columns, x up to 2 is left and x from 157 is
  // right.
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x) {
      if (hand(x, y) == 0) continue;
      if (x <= Margin) return ImageEdge::Left;
      if (x >= hand.Columns() - 1 - Margin) return ImageEdge::Right;
      if (y <= Margin) return ImageEdge::Top;
      if (y >= hand.Rows() - 1 - Margin) return ImageEdge::Bottom;
    }
  return ImageEdge::None;
}
