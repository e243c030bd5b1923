/*
 * Redraws a user as if he stood at the camera's target depth and had a standard size, so that
 * silhouettes can be compared whatever the distance. Update first sets scale and depth offset,
 * then warps the user's pixels in two halves, chooses from their common box a shift that brings
 * them into the picture, and paints them. Warp applies the same mapping and shift to single
 * points, so it fits the painted picture only after an Update that returned true.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/SilhouetteWarp.h"

#include <algorithm>

namespace {

// The part of the warped picture that is painted begins this far from the top and the left, and ends this far before
// the height and the width.
constexpr int LeadingMargin = 3;
constexpr int TrailingMargin = 2;
// Keeps warped depths within 16 bits, as the picture's pixels are stored.
constexpr float MaxWarpedDepthMm = INT16_MAX;

// Whether a user is neither too small in the picture nor fills nearly all of it.
bool IsUsableArea(int userPixels, int picturePixels) {
  // At 320x240 this accepts from 801 to 57599 pixels.
  return picturePixels / 96 < userPixels && userPixels < 3 * picturePixels / 4;
}

}  // namespace

SilhouetteWarp::SilhouetteWarp(const LbsCamera& camera) : m_camera(camera), m_columns(camera.Width(), camera.Height()) {
  m_pixels.reserve(m_columns.Count());
}

bool SilhouetteWarp::Update(const LbsInput& input, const LbsUserRegion& region, float bodyScale) {
  const auto userDepth = static_cast<float>(Truncate(input.center.Z));
  const auto targetDepth = static_cast<float>(m_camera.targetDepth);
  m_warp.scale = bodyScale;
  // Puts the user's center exactly at the target depth: with scale 1, a center at 3000 mm and a
  // target of 2000 mm, the offset is -1000.
  m_warp.depthOffset = targetDepth - bodyScale * userDepth;

  m_pixels.clear();
  m_nRealPixels = 0;
  m_fMagnificationSum = 0;
  const Rect2D upper = WarpRows(input, region, region.firstRow, region.splitRow);
  const Rect2D lower = WarpRows(input, region, region.splitRow + 1, region.lastRow);
  // Past this line there is at least one pixel, so the mean can be divided and the two halves are
  // not both empty. On false, the shift, the extents and the picture are still those of an earlier
  // call.
  if (!IsUsableArea(m_nRealPixels, m_columns.Count())) return false;
  m_fMeanMagnification = m_fMagnificationSum / static_cast<float>(m_nRealPixels);

  Rect2D whole = upper;
  whole.Add(lower);
  ChooseShift(whole);
  // A half without pixels borrows the other's extent.
  m_upperExtent = ShiftedExtent(upper.IsEmpty() ? lower : upper);
  m_lowerExtent = ShiftedExtent(lower.IsEmpty() ? upper : lower);
  const float centerY = m_camera.converter.CenterY();
  // The first row below the split is mapped as if it lay at the center's depth, where the
  // magnification is bodyScale * userDepth / targetDepth. With a center row of 120, a split at 99
  // and a factor of 1.5, it comes to 120 - 1.5 * 20 = 90, before the shift.
  const float splitHeight = centerY - static_cast<float>(region.splitRow) - 1;
  m_nSplitRow = Truncate(centerY - userDepth / targetDepth * bodyScale * splitHeight) + m_shift.y;
  Paint();
  return true;
}

std::optional<SilhouetteWarp::WarpedPixel> SilhouetteWarp::Warp(float x, float y, int depth) const {
  const std::optional<Magnified> warped = Magnify(x, y, depth);
  if (!warped) return {};
  return WarpedPixel{warped->pixel.x + m_shift.x, warped->pixel.y + m_shift.y, warped->pixel.depth};
}

std::optional<SilhouetteWarp::Magnified> SilhouetteWarp::Magnify(float x, float y, int depth) const {
  const float scaledDepth = m_warp.scale * static_cast<float>(depth);
  const float warpedDepth = scaledDepth + m_warp.depthOffset;
  // Nothing may land at or behind the camera, where the division below would fail or mirror the
  // point. Warped depths are thus at least 1, which leaves 0 to mean unpainted.
  if (depth == 0 || !(warpedDepth >= 1)) return {};
  // Size in the picture goes with real size over depth: a pixel moved from 3000 to 2000 mm at
  // scale 1 lies 1.5 times as far from the center.
  const float factor = scaledDepth / warpedDepth;
  const float centerX = m_camera.converter.CenterX(), centerY = m_camera.converter.CenterY();
  return Magnified{
      {Truncate((x - centerX) * factor + centerX + 0.5f), Truncate(centerY - (centerY - y) * factor + 0.5f),
       Truncate(std::min(warpedDepth, MaxWarpedDepthMm))},
      factor};
}

// Returns the box of the warped pixels.
Rect2D SilhouetteWarp::WarpRows(const LbsInput& input, const LbsUserRegion& region, int firstRow, int lastRow) {
  Rect2D box;
  for (int y = firstRow; y <= lastRow; ++y) {
    const int lastColumn = std::min(region.rows[y].last, m_camera.Width() - 2);
    for (int x = region.rows[y].first; x <= lastColumn; ++x) {
      if (input.labels(x, y) != input.userId) continue;
      const std::optional<Magnified> warped = Magnify(static_cast<float>(x), static_cast<float>(y), input.depth(x, y));
      if (!warped) continue;
      // Counted before repeats are dropped, so that the area test and the mean magnification go by
      // real pixels.
      ++m_nRealPixels;
      m_fMagnificationSum += warped->factor;
      const WarpedPixel& pixel = warped->pixel;
      // When the user is shrunk, neighbours fall on one pixel; the first of such a run is kept.
      if (!m_pixels.empty() && m_pixels.back().x == pixel.x && m_pixels.back().y == pixel.y) continue;
      m_pixels.push_back(pixel);
      box.Add(pixel.x, pixel.y);
    }
  }
  return box;
}

// When a silhouette is too large for the picture, its top and its right side stay in it.
void SilhouetteWarp::ChooseShift(const Rect2D& box) {
  const int width = m_camera.Width(), height = m_camera.Height();
  const int toTop = LeadingMargin - box.minY, toBottom = height - TrailingMargin - box.maxY;
  const int toLeft = LeadingMargin - box.minX, toRight = width - TrailingMargin - box.maxX;
  // With a height of 240, a box from row 20 to 250 moves up by 12. One down to 260 would need 22,
  // but moves only 17, which brings its top to row 3. A box that fits is not moved.
  m_shift.y = std::clamp(std::max(toTop, std::min(toBottom, 0)), 1 - height, height - 1);
  m_shift.x = std::clamp(toRight < 0 ? toRight : std::max(toLeft, 0), 1 - width, width - 1);

  const float pixelFactor = m_camera.converter.PixelSizeFactor();
  m_warp.shear = {static_cast<float>(m_shift.x) * pixelFactor, -static_cast<float>(m_shift.y) * pixelFactor};
}

SilhouetteWarp::Extent SilhouetteWarp::ShiftedExtent(const Rect2D& box) const {
  // The last column is kept above the first because PatchDescriptor divides by their difference.
  return {box.minX + m_shift.x, std::max(box.maxX, box.minX + 1) + m_shift.x};
}

void SilhouetteWarp::Paint() {
  const Rect2D canvas{LeadingMargin, LeadingMargin, m_camera.Width() - TrailingMargin,
                      m_camera.Height() - TrailingMargin};
  m_columns.Fill(0);
  m_paintedBox = {};
  // Depths of up to 32767 over 76800 pixels would overflow 32 bits.
  int64_t sumX = 0, sumY = 0, sumDepth = 0, count = 0;
  for (const WarpedPixel& pixel : m_pixels) {
    const int x = pixel.x + m_shift.x, y = pixel.y + m_shift.y;
    if (!canvas.Contains(x, y)) continue;
    // Where several pixels meet, the last one painted stays, not the nearest. Each paints a single
    // place, so magnifying leaves gaps of 0.
    m_columns(y, x) = static_cast<uint16_t>(pixel.depth);
    m_paintedBox.Add(x, y);
    sumX += x;
    sumY += y;
    sumDepth += pixel.depth;
    ++count;
  }
  // When nothing falls on the canvas, the former centroid stays.
  if (count > 0)
    m_centroid = {static_cast<int>(sumX / count), static_cast<int>(sumY / count), static_cast<int>(sumDepth / count)};
}
