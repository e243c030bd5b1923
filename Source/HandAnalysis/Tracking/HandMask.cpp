#include "HandAnalysis/Tracking/HandMask.h"

#include <cmath>

#include "HandAnalysis/FrameLookup.h"
#include "SensorUtilities/Geometry/Vector3.h"

void HandMask::SetResolution(int resolution) {
  m_labels.Assign(ResolutionHeights[resolution], ResolutionWidths[resolution], 0);
  m_nLabel = 1;
}

void HandMask::Clear() {
  if (m_nLabel < 65535) {
    ++m_nLabel;
  } else {
    m_labels.Fill(0);
    m_nLabel = 1;
  }
}

Rect2D HandMask::Add(const ZoDepthMapContainer& frame, const XnPoint3D& position, const XnVector3D& direction) {
  constexpr float HandMm = 200.0f;  // to every side
  constexpr float ForearmMm = 400.0f;
  constexpr float ForearmHalfWidthMm = 100.0f;
  constexpr float TowardsCamera = -0.7f;
  if (!(position.Z > 0)) return Rect2D();

  const float pixelMm = frame.converter->PixelSizeFactor() * position.Z;
  const ImagePoint center = ToImage(frame, position);
  const Rect2D hand = SquareAround(center, HandMm / pixelMm).ClippedTo(frame.Bounds());
  const int farthest = static_cast<int>(position.Z + HandMm);
  for (int y = hand.minY; y <= hand.maxY; ++y)
    for (int x = hand.minX; x <= hand.maxX; ++x)
      if (frame.depth(x, y) != 0 && frame.depth(x, y) <= farthest) m_labels(x, y) = m_nLabel;
  if (direction.Z <= TowardsCamera || direction == XnVector3D{0, 0, 0}) return hand;

  // The forearm as a strip in the image, away from the hand. Image rows grow downwards.
  const XnVector3D along = Normalize3({direction.X, direction.Y, 0});
  const float length = ForearmMm / pixelMm;
  const float halfWidth = ForearmHalfWidthMm / pixelMm;
  const int nearest = static_cast<int>(position.Z - HandMm);
  Rect2D forearm;
  forearm.Add(static_cast<int>(center.x), static_cast<int>(center.y));
  forearm.Add(static_cast<int>(center.x - length * along.X), static_cast<int>(center.y + length * along.Y));
  Rect2D both = forearm.ClippedTo(frame.Bounds());
  if (!hand.IsEmpty()) both.Add(hand);
  for (int y = both.minY; y <= both.maxY; ++y)
    for (int x = both.minX; x <= both.maxX; ++x) {
      const int depth = frame.depth(x, y);
      if (depth == 0 || depth < nearest || depth > farthest || hand.Contains(x, y)) continue;
      const float dx = static_cast<float>(x) - center.x;
      const float dy = static_cast<float>(y) - center.y;
      const float fromHand = -along.X * dx + along.Y * dy;
      const float aside = along.X * dy + along.Y * dx;
      if (0 <= fromHand && fromHand <= length && std::abs(aside) <= halfWidth) m_labels(x, y) = m_nLabel;
    }
  return both;
}
