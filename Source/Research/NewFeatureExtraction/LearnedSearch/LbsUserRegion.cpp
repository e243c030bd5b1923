/*
 * Goes once over the user's pixels to find the columns he takes up in each row, the picture edges
 * he touches and the row that splits him. The rows run on below the box to the bottom of the
 * picture. The shared random mask chooses the samples for his middle row.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsUserRegion.h"

namespace {

// With so many samples, this many random numbers are skipped. All later choices depend on it.
constexpr int ManySamples = 20;
constexpr int DrawsAfterManySamples = 200;

}  // namespace

bool LbsUserRegion::Measure(const LbsInput& input, LbsRandom& random) {
  const int width = input.labels.Width(), height = input.labels.Height();
  rows.assign(height, {});
  Rect2D seen;
  int samples = 0;
  int rowSum = 0;
  int maskPlace = 0;
  for (int y = input.box.minY; y < height; ++y) {
    Rect2D row;
    for (int x = input.box.minX; x <= input.box.maxX; ++x) {
      if (input.labels(x, y) != input.userId) continue;
      row.Add(x, y);
      // The mask moves on for pixels without depth too.
      const bool isSample = random.Picks(maskPlace++) & (input.depth(x, y) != 0);
      samples += isSample;
      rowSum += isSample * y;
    }
    // Leaves room for a whole row: at 160 columns it restarts beyond 1851.
    if (maskPlace > LbsRandom::MaskSize - width) maskPlace = random.NextMaskStart();
    if (!row.IsEmpty()) rows[y] = {row.minX, row.maxX};
    seen.Add(row);
  }
  if (samples == 0) return false;

  firstRow = seen.minY;
  lastRow = seen.maxY;
  topClear = seen.minY > 0;
  bottomClear = seen.maxY < height - 1;
  leftClear = seen.minX > 0;
  rightClear = seen.maxX < width - 1;
  const int middleRow = rowSum / samples;
  // With the middle at row 50 and the last at 100, this is 75.
  splitRow = middleRow + (lastRow - middleRow) / 2;
  if (samples >= ManySamples) random.Discard(DrawsAfterManySamples);
  return true;
}
