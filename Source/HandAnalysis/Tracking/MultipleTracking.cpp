/*
 * Judges the round trips by how near each one led back, and looks at the distance moved only when
 * even the best is poor.
 */
#include "HandAnalysis/Tracking/MultipleTracking.h"

namespace MultipleTracking {

Choice Choose(const std::array<RoundTrip, Scales.size()>& trips) {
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
      // Scales go from large to small, so the last good index is the smallest size.
      smallestGood = i;
    }
  }
  if (good >= 2) return {Scales[smallestGood], TrackerState::Active};
  if (trips[best].backError <= MaxErrorMm) return {Scales[best], TrackerState::Active};
  if (trips[best].backError == std::numeric_limits<float>::infinity()) return {1.0f, TrackerState::Lost};
  // A back error above 50 mm is forgiven while the hand moved at most 100 mm.
  return {Scales[best], trips[best].move > MaxMoveMm ? TrackerState::Lost : TrackerState::Active};
}

}  // namespace MultipleTracking
