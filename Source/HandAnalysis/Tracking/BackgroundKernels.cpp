/*
 * Learns for each pixel how far away the background is, and rates what stands in front of it.
 * LearnBackground updates three maps, SelectStableBackground copies out the pixels that have
 * agreed often enough, and RateForeground compares a frame with a background. A frame has to be
 * rated before it is learnt: learning sets the missing count of a pixel with depth outside the
 * hands to 0 and takes its background to the new shift or towards it.
 */
#include "HandAnalysis/Tracking/BackgroundKernels.h"

namespace KERNEL_PATH {

KERNEL void LearnBackground(const uint16_t* __restrict shift, const uint16_t* __restrict handMask, uint16_t label,
                            uint16_t* __restrict background, uint16_t* __restrict stability,
                            uint16_t* __restrict missing, int count) {
  constexpr uint16_t Tolerance = 3;      // shifts
  constexpr uint16_t MissingLimit = 10;  // frames after which a pixel without depth has no background any more
  constexpr uint16_t MaxCount = 0xffff;
  for (int i = 0; i < count; ++i) {
    const uint16_t now = shift[i];
    const uint16_t before = background[i];
    const uint16_t stable = stability[i];
    const uint16_t gone = missing[i];
    // Both counts stop at 65535, since wrapping to 0 would make the steadiest pixel look new.
    const uint16_t oneMoreGone = static_cast<uint16_t>(gone + (gone != MaxCount));
    const uint16_t oneMoreStable = static_cast<uint16_t>(stable + (stable != MaxCount));
    const uint16_t distance = static_cast<uint16_t>(now > before ? now - before : before - now);
    // Rounded up: 100 and 103 agree and give 102, while 104 would replace 100 and set the
    // stability to 0.
    const uint16_t mean = static_cast<uint16_t>((now + before + 1) / 2);

    // True from a count of 11 on, and applied to hand pixels without depth as well.
    const bool forgotten = oneMoreGone > MissingLimit;
    const bool agrees = distance <= Tolerance;
    const bool isHand = handMask[i] == label;

    const uint16_t learntBackground = isHand ? before : agrees ? mean : now;
    const uint16_t learntStability = isHand ? stable : agrees ? oneMoreStable : uint16_t{0};
    const uint16_t learntGone = isHand ? gone : uint16_t{0};
    background[i] = now != 0 ? learntBackground : forgotten ? NoBackgroundShift : before;
    stability[i] = now != 0 ? learntStability : forgotten ? uint16_t{0} : stable;
    missing[i] = now != 0 ? learntGone : oneMoreGone;
  }
}

KERNEL void SelectStableBackground(const uint16_t* __restrict background, const uint16_t* __restrict stability,
                                   uint16_t minStability, uint16_t* __restrict target, int count) {
  for (int i = 0; i < count; ++i)
    target[i] = stability[i] >= minStability ? background[i] : NoBackgroundShift;
}

KERNEL void RateForeground(const uint16_t* __restrict shift, const uint16_t* __restrict background,
                           const uint16_t* __restrict missing, uint16_t* __restrict probability, int count) {
  constexpr int RampStart = 2;  // shifts in front of the background
  constexpr int RampEnd = 4;
  constexpr int Certain = 1000;
  constexpr uint16_t Undecided = 500;
  constexpr uint16_t MissingLimit = 10;  // frames without depth that say: the background is too far to be seen
  for (int i = 0; i < count; ++i) {
    const int distance = background[i] - shift[i];
    // A larger shift is farther away. A pixel 2 shifts in front gets 0, 3 give 500 and 4 give
    // 1000; one behind the background comes out negative and is cut to 0.
    const int ramp = (distance - RampStart) * (Certain / (RampEnd - RampStart));
    const int known = ramp < 0 ? 0 : ramp > Certain ? Certain : ramp;
    const int unknown = missing[i] < MissingLimit ? Undecided : Certain;
    probability[i] = static_cast<uint16_t>(shift[i] == 0 ? 0 : background[i] == NoBackgroundShift ? unknown : known);
  }
}

}  // namespace KERNEL_PATH
