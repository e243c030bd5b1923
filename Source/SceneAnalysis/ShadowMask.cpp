#include "SceneAnalysis/ShadowMask.h"

namespace {

// Follows a row to where the shadows fall, with "next" as the step from pixel to pixel.
void MarkRow(const uint16_t* shift, uint16_t* mask, int first, int next, int width) {
  const int step = ShiftsPerShadowPixel(width);
  const int longest = 2 * step + ShadowlessShift;
  bool isOnObject = false;
  int edge = 0;
  int budget = 0;
  int x = first, left = width;
  while (left > 0 && shift[x] == 0) {
    x += next;
    --left;
  }
  for (; left > 0; x += next, --left) {
    if (shift[x] != 0) {
      isOnObject = true;
      continue;
    }
    if (isOnObject) {
      isOnObject = false;
      edge = shift[x - next];
      budget = longest - edge;
    }
    budget -= step;
    if (budget >= 0) mask[x] = static_cast<uint16_t>(edge);
  }
}

}  // namespace

void ComputeShadowMask(ConstMap shift, bool isMirrored, Array2D<uint16_t>& mask) {
  mask.Assign(shift.Height(), shift.Width(), 0);
  for (int y = 0; y < shift.Height(); ++y) {
    if (isMirrored)
      MarkRow(shift.Row(y), mask.Row(y), 0, 1, shift.Width());
    else
      MarkRow(shift.Row(y), mask.Row(y), shift.Width() - 1, -1, shift.Width());
  }
}
