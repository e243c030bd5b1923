/*
 * Measures steps between neighbouring pixels, merges two strength maps and marks places that may
 * be peaks. The loops have no branches: conditions become masks of all ones or zeros, so that
 * several pixels can be worked on at once.
 */
#include "Research/NewFeatureExtraction/Silhouette/EdgeKernels.h"

#include <algorithm>

#include "SensorUtilities/Maps/LaneMask.h"

namespace KERNEL_PATH {

KERNEL void MeasureSteps(const uint16_t* __restrict values, const uint16_t* __restrict labels, int step, int count,
                         EdgeTest test, uint16_t* __restrict own, uint16_t* __restrict ofPrevious) {
  for (int i = 0; i < count; ++i) {
    const uint16_t value = values[i], before = values[i - step], after = values[i + step];
    const uint16_t userBefore = MaskIf(labels[i - step] == test.userId);
    const uint16_t userAfter = MaskIf(labels[i + step] == test.userId);
    const uint16_t behindBefore = Excess(value, before), inFrontOfBefore = Excess(before, value);

    // Where something else stands in front of the user, his outline is that thing's and not his.
    const uint16_t endsBefore = ~userBefore & (MaskIf(before == 0) | MaskIf(behindBefore < test.edgeThreshold));
    const uint16_t endsAfter = ~userAfter & (MaskIf(after == 0) | MaskIf(Excess(value, after) < test.edgeThreshold));
    const uint16_t ends = endsBefore | endsAfter;

    const uint16_t user = MaskIf(labels[i] == test.userId);
    // A silhouette outweighs a step. Between two of the user's pixels at 1500 and, before it,
    // 1540, own gets 40; the other way round own gets 0 and ofPrevious 40, which the caller moves
    // one step back with RaiseTo.
    own[i] = user & Select(ends, SilhouetteStrength, inFrontOfBefore & MaskIf(inFrontOfBefore >= test.jumpThreshold));
    ofPrevious[i] = user & ~ends & userBefore & behindBefore & MaskIf(behindBefore >= test.jumpThreshold);
  }
}

KERNEL void RaiseTo(uint16_t* __restrict strengths, const uint16_t* __restrict others, int count) {
  for (int i = 0; i < count; ++i)
    strengths[i] = std::max(strengths[i], others[i]);
}

KERNEL void MarkPossiblePeaks(const uint16_t* __restrict horizontal, const uint16_t* __restrict vertical, int width,
                              int count, uint8_t* __restrict marks) {
  for (int i = 0; i < count; ++i) {
    const uint16_t h = horizontal[i], v = vertical[i];
    // Strictly less behind but not before, so of equal strengths the last is marked: 0 40 40 0
    // marks the second 40. A strength of 0 is not marked, as nothing is less. Whether the
    // strengths rose before equal ones is left to EdgeMaps::IsPeak.
    const uint16_t inRow = MaskIf(h >= v) & MaskIf(horizontal[i + 1] < h) & MaskIf(horizontal[i - 1] <= h);
    const uint16_t inColumn = MaskIf(v >= h) & MaskIf(vertical[i + width] < v) & MaskIf(vertical[i - width] <= v);
    marks[i] = static_cast<uint8_t>((inRow | inColumn) & 1);
  }
}

}  // namespace KERNEL_PATH
