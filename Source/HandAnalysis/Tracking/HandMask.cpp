/*
 * Marks the pixels of hands and forearms in a map of labels. Add marks what is near enough in a
 * square around the hand and then, unless the forearm is hidden, a strip that leads away from it.
 * Only the current label counts as marked, so Clear can usually move on to a new label and leave
 * the old ones in the map.
 */
#include "HandAnalysis/Tracking/HandMask.h"

#include <cmath>

#include "HandAnalysis/FrameLookup.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr float HandMm = 200.0f;  // to every side, and in depth
constexpr float ForearmMm = 400.0f;
constexpr float ForearmHalfWidthMm = 100.0f;

// A hand that points at the camera hides its forearm. Without a direction nobody knows where that is.
bool IsForearmHidden(const XnVector3D& direction) {
  // For a unit vector this means within about 46 degrees of the depth axis.
  constexpr float TowardsCamera = -0.7f;
  return direction.Z <= TowardsCamera || direction == XnVector3D{0, 0, 0};
}

}  // namespace

void HandMask::SetResolution(int resolution) {
  m_labels.Assign(ResolutionHeights[resolution], ResolutionWidths[resolution], 0);
  m_nLabel = 1;
}

void HandMask::Clear() {
  if (m_nLabel < 65535) {
    ++m_nLabel;
  } else {
    // The labels start over here, so old marks have to go or they would count again.
    m_labels.Fill(0);
    m_nLabel = 1;
  }
}

Rect2D HandMask::Add(const ZoDepthMapContainer& frame, const XnPoint3D& position, const XnVector3D& direction) {
  // Written this way round, the test turns away NaN as well.
  if (!(position.Z > 0)) return Rect2D();
  const Rect2D hand = AddHand(frame, position);
  return IsForearmHidden(direction) ? hand : AddForearm(frame, position, direction, hand);
}

Rect2D HandMask::AddHand(const ZoDepthMapContainer& frame, const XnPoint3D& position) {
  const float size = frame.converter->LengthToPixels(position.Z, HandMm);
  const Rect2D hand = SquareAround(ToImage(frame, position), size).ClippedTo(frame.Bounds());
  const int farthest = static_cast<int>(position.Z + HandMm);
  // There is no nearer limit, so whatever is in front of the hand in this square is marked too.
  for (int y = hand.minY; y <= hand.maxY; ++y)
    for (int x = hand.minX; x <= hand.maxX; ++x)
      if (frame.depth(x, y) != 0 && frame.depth(x, y) <= farthest) m_labels(x, y) = m_nLabel;
  return hand;
}

// The forearm is a strip in the image that leads away from the hand.
Rect2D HandMask::AddForearm(const ZoDepthMapContainer& frame, const XnPoint3D& position, const XnVector3D& direction,
                            const Rect2D& hand) {
  const ImagePoint center = ToImage(frame, position);
  const XnVector3D along = Normalize3({direction.X, direction.Y, 0});  // y grows upwards, unlike image rows
  const float length = frame.converter->LengthToPixels(position.Z, ForearmMm);
  const float halfWidth = frame.converter->LengthToPixels(position.Z, ForearmHalfWidthMm);
  const int nearest = static_cast<int>(position.Z - HandMm);
  const int farthest = static_cast<int>(position.Z + HandMm);

  Rect2D forearm;
  forearm.Add(static_cast<int>(center.x), static_cast<int>(center.y));
  // The direction points from the arm to the hand, so the forearm lies the opposite way.
  forearm.Add(static_cast<int>(center.x - length * along.X), static_cast<int>(center.y + length * along.Y));
  Rect2D both = forearm.ClippedTo(frame.Bounds());
  // A level forearm spans a single row so far. The hand's 200 mm to every side make room for the
  // strip's 100.
  if (!hand.IsEmpty()) both.Add(hand);
  for (int y = both.minY; y <= both.maxY; ++y)
    for (int x = both.minX; x <= both.maxX; ++x) {
      const int depth = frame.depth(x, y);
      if (depth == 0 || depth < nearest || depth > farthest || hand.Contains(x, y)) continue;
      const float dx = static_cast<float>(x) - center.x;
      const float dy = static_cast<float>(y) - center.y;
      // With direction (1, 0, 0), a pixel 30 to the left of the center has 30 along the forearm
      // and 0 aside, while one 30 to the right has -30 and stays unmarked.
      const float fromHand = -along.X * dx + along.Y * dy;
      const float aside = along.X * dy + along.Y * dx;
      if (0 <= fromHand && fromHand <= length && std::abs(aside) <= halfWidth) m_labels(x, y) = m_nLabel;
    }
  return both;
}
