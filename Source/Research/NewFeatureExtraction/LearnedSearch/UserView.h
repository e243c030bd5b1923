#pragma once

#include <cstdlib>
#include <optional>

#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

// The frame at one resolution, for looking at what the camera sees in the place of a joint. Pixels outside the picture
// have no depth and no label.
class UserView {
public:
  static constexpr int DepthJumpMm = 100;  // a larger step between neighbours parts two surfaces

  // The labels are those of 160x120; the resolution is that or a finer one.
  UserView(const TrackerFrame& frame, int resolution)
      : m_level(frame.levels[resolution]),
        m_labels(frame.sceneLabels.GetLevel(QQVGA)),
        m_nLabelShift(resolution - QQVGA),
        m_nUserId(frame.user.id) {}

  const WorldPointConverter& Converter() const { return *m_level.converter; }
  int Width() const { return Converter().Width(); }
  int Height() const { return Converter().Height(); }

  int Depth(Pixel pixel) const { return m_level.depth.ValueOrZero(pixel.x, pixel.y); }
  int Label(Pixel pixel) const { return m_labels.ValueOrZero(pixel.x >> m_nLabelShift, pixel.y >> m_nLabelShift); }
  bool ShowsUser(Pixel pixel) const { return Label(pixel) == m_nUserId; }

  // The depth of the surface on the line of sight through a point; 0 for none.
  int DepthAt(const XnPoint3D& point) const { return point.Z > 0 ? Depth(Converter().ProjectTruncated(point)) : 0; }
  XnPoint3D ToWorld(Pixel pixel, int depth) const { return Converter().PixelToWorld(pixel.x, pixel.y, depth); }
  // How many pixels a length covers at the depth of a point.
  float PixelsOf(float lengthMm, const XnPoint3D& point) const {
    return lengthMm * Converter().PixelsPerMm(Converter().ClampDepth(WholeDepth(point)));
  }

  // Walks over at most "count" pixels of a surface, passing holes, to the first without a label. Nothing when the
  // depth jumps before that.
  std::optional<XnPoint3D> FindLabelEdge(Pixel pixel, Pixel step, int count, int surfaceDepth) const {
    for (int i = 0; i < count; ++i, pixel = pixel + step) {
      const int depth = Depth(pixel);
      if (depth == 0) continue;
      if (std::abs(depth - surfaceDepth) > DepthJumpMm) break;
      if (Label(pixel) == 0) return ToWorld(pixel, surfaceDepth);
      surfaceDepth = depth;
    }
    return std::nullopt;
  }

  static int WholeDepth(const XnPoint3D& point) { return Truncate(point.Z + 0.5f); }

private:
  const MultiResLevel& m_level;
  ConstMap m_labels;
  int m_nLabelShift;
  int m_nUserId;
};

// Rounds halves up; what lies less than a pixel and a half outside the top or left edge falls on the edge.
inline Pixel NearestPixel(const WorldPointConverter& converter, const XnPoint3D& point) {
  return Truncate(converter.Project(point) + ImagePoint{0.5f, 0.5f});
}
