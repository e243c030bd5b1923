/*
 * Transforms a grid in place, one line at a time along the chosen axis. Every finite cell of a
 * line becomes a parabola; a forward sweep keeps those that are lowest somewhere, and a backward
 * sweep writes their heights.
 */
#include "Research/NewFeatureExtraction/Torso/DistanceTransform3D.h"

void DistanceTransform3D::RunPass(int axis, const Vector3DFP& counts, std::span<int32_t> grid) {
  const int length = axis == 0 ? counts.X : axis == 1 ? counts.Y : counts.Z;
  const int stride = axis == 0 ? counts.Y * counts.Z : axis == 1 ? counts.Z : 1;
  for (int block = 0; block < std::ssize(grid); block += length * stride)
    for (int line = 0; line < stride; ++line)
      TransformLine(&grid[block + line], length, stride);
}

void DistanceTransform3D::TransformLine(int32_t* line, int length, int stride) {
  m_envelope.clear();
  for (int cell = 0; cell < length; ++cell) {
    Parabola next{cell, line[cell * stride]};
    if (next.height == Infinity) continue;
    // If the new parabola is lower even where the last one begins, the last is lowest nowhere.
    while (!m_envelope.empty() &&
           m_envelope.back().At(m_envelope.back().lowestFrom) > next.At(m_envelope.back().lowestFrom))
      m_envelope.pop_back();
    if (!m_envelope.empty()) {
      const Parabola& last = m_envelope.back();
      // The first cell after the crossing: for heights of 0 at cells 0 and 4 it is 1 + 16 / 8 = 3,
      // and the tie at cell 2 stays with the earlier one.
      next.lowestFrom = 1 + (next.At(0) - last.At(0)) / (2 * (cell - last.position));
    }
    if (next.lowestFrom < length) m_envelope.push_back(next);
  }

  // The first parabola kept starts at cell 0, so the envelope empties exactly there. A line
  // without seeds is left at Infinity.
  for (int cell = length - 1; !m_envelope.empty(); --cell) {
    line[cell * stride] = m_envelope.back().At(cell);
    if (cell == m_envelope.back().lowestFrom) m_envelope.pop_back();
  }
}
