#pragma once

#include <array>
#include <limits>

#include "HandAnalysis/Tracking/ZorHandTrackerBase.h"

// A hand is searched in boxes of several sizes, and from there back in the frame before. The size that leads back
// to where the hand was is the right one for this frame.
namespace MultipleTracking {

inline constexpr std::array<float, 3> Scales = {1.0f, 0.8f, 0.64f};

// What a search of one scale found. By default it has lost the hand.
struct RoundTrip {
  float backError = std::numeric_limits<float>::infinity();  // mm from where the hand was, in units of the scale
  float move = std::numeric_limits<float>::infinity();       // mm to where it is now
};

// The size to search this frame's hand with, and whether there is one.
struct Choice {
  float scale;
  TrackerState state;
};

Choice Choose(const std::array<RoundTrip, Scales.size()>& trips);

}  // namespace MultipleTracking
