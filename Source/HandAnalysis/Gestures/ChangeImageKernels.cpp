/*
 * Updates a smoothed shift map and a map of ages in place, to show where a foreground has changed
 * lately. Each pixel depends only on its own values, so the loop suits vector instructions.
 */
#include "HandAnalysis/Gestures/ChangeImageKernels.h"

namespace KERNEL_PATH {

KERNEL void UpdateChangeImage(const uint16_t* __restrict shift, const uint16_t* __restrict foreground,
                              const uint16_t* __restrict held, uint16_t* __restrict smoothed,
                              uint16_t* __restrict changes, int count) {
  constexpr uint16_t Tolerance = 2;     // shifts
  constexpr uint16_t StillFrames = 15;  // until a pixel counts as unchanged
  for (int i = 0; i < count; ++i) {
    const uint16_t now = shift[i];
    const uint16_t before = smoothed[i];
    const uint16_t age = changes[i];
    const uint16_t distance = static_cast<uint16_t>(now > before ? now - before : before - now);
    const uint16_t mean = static_cast<uint16_t>((before + now + 1) / 2);
    const uint16_t limit = static_cast<uint16_t>((held[i] + 1) * StillFrames);

    const bool isForeground = foreground[i] != 0;
    const bool changed = distance > Tolerance;
    // A still pixel at 0 stays there. One that has reached 15 returns to 0, or 30 where held is 1.
    // At age 20 it ends at once when the hand leaves, as the limit drops to 15.
    const uint16_t older = age == 0 || age >= limit ? uint16_t{0} : static_cast<uint16_t>(age + 1);
    const uint16_t sinceChange = age == 0 ? uint16_t{1} : age;
    smoothed[i] = !isForeground ? uint16_t{0} : changed ? now : mean;
    changes[i] = !isForeground ? uint16_t{0} : changed ? sinceChange : older;
  }
}

}  // namespace KERNEL_PATH
