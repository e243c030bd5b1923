#include "SceneAnalysis/ShadowMask.h"

namespace {

// Follows a row to the side to which the shadows fall: 1 for the right, -1 for the left.
void MarkRow(const uint16_t* shift, uint16_t* mask, int width, int direction) {
  const int shiftsPerPixel = ShiftsPerShadowPixel(width);
  const int longest = 2 * shiftsPerPixel + ShadowlessShift;
  bool isOnObject = false;
  int edge = 0;    // the shift at the edge that casts the shadow
  int budget = 0;  // shifts until the shadow ends
  const int end = direction > 0 ? width : -1;
  int x = direction > 0 ? 0 : width - 1;
  while (x != end && shift[x] == 0)
    x += direction;
  for (; x != end; x += direction) {
    if (shift[x] != 0) {
      isOnObject = true;
      continue;
    }
    if (isOnObject) {
      isOnObject = false;
      edge = shift[x - direction];
      budget = longest - edge;
    }
    budget -= shiftsPerPixel;
    if (budget >= 0) mask[x] = static_cast<uint16_t>(edge);
  }
}

}  // namespace

void ComputeShadowMask(ConstMap shift, bool isMirrored, Array2D<uint16_t>& mask) {
  mask.Assign(shift.Height(), shift.Width(), 0);
  for (int y = 0; y < shift.Height(); ++y)
    MarkRow(shift.Row(y), mask.Row(y), shift.Width(), isMirrored ? 1 : -1);
}
