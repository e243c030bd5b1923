#include "Tracking/MultipleTracking.h"

#include "Geometry/Vector3.h"
#include "Reports/Log.h"
#include "Tracking/ZorHandTracker.h"

using namespace MultipleTracking;

Choice MultipleTracking::Choose(const std::array<RoundTrip, Scales.size()>& trips) {
  constexpr float GoodErrorMm = 5.0f;
  constexpr float MaxErrorMm = 50.0f;
  constexpr float MaxMoveMm = 100.0f;
  int good = 0;
  std::size_t smallestGood = 0;
  std::size_t best = 0;
  for (std::size_t i = 0; i < trips.size(); ++i) {
    if (trips[i].backError < trips[best].backError) best = i;
    if (trips[i].backError < GoodErrorMm) {
      ++good;
      smallestGood = i;
    }
  }
  if (good >= 2) return {Scales[smallestGood], TrackerState::Active};
  if (trips[best].backError <= MaxErrorMm) return {Scales[best], TrackerState::Active};
  if (trips[best].backError == std::numeric_limits<float>::infinity()) return {1.0f, TrackerState::Lost};
  return {Scales[best], trips[best].move > MaxMoveMm ? TrackerState::Lost : TrackerState::Active};
}

void ZorHandTracker::ApplyMultipleTracking(const ZoDepthMapContainer& frame) {
  constexpr float MaxFrameSeconds = 0.034f;  // the frame before must be just that
  const ZoDepthMapContainer& previous = m_scene.frames.Previous();
  const Array2D<int32_t>* map = Maps().MapOf(frame);
  const Array2D<int32_t>* previousMap = Maps().MapOf(previous);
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
    HandSearch hand = CurrentSearch();
    if (!converge(frame, *map, hand)) continue;
    const float move = Distance3(hand.position, m_position);
    if (!converge(previous, *previousMap, hand)) continue;
    trips[i] = {Distance3(hand.position, m_previousPosition) / Scales[i], move};
  }
  const Choice choice = Choose(trips);
  m_fSearchScale = choice.scale;
  m_previousState = m_state = choice.state;
  timer.Step(" MultipleTracking: ", XN_LOG_VERBOSE);
}
