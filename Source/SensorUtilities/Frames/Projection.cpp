/*
 * Maps lines, segments and boxes from world space to the image by projecting a few points and
 * joining or enclosing the results. The rectangles start empty, grow by each projected end or
 * corner and are clipped last.
 */
#include "SensorUtilities/Frames/Projection.h"

Line2D ProjectLineToImage(const WorldPointConverter& converter, const Line3D<float>& line) {
  const ImagePoint origin = converter.Project(line.origin);
  // The image direction depends on where the line is, so a second point, one direction vector
  // along the line, is projected too.
  return {origin, Normalized(converter.Project(line.origin + line.direction) - origin)};
}

Segment2D ProjectSegmentToImage(const WorldPointConverter& converter, const Segment3D& segment) {
  return {converter.Project(segment.start), converter.Project(segment.end)};
}

Rect2D SegmentImageBox(const WorldPointConverter& converter, const Segment3D& segment, float radiusMm) {
  Rect2D rect;
  for (const XnPoint3D& end : {segment.start, segment.end}) {
    const ImagePoint center = converter.Project(end);
    // The radius in pixels shrinks with distance, so each end gets its own; an end that is not in
    // front of the camera gets 0.
    const float radius = end.Z > 0 ? converter.LengthToPixels(end.Z, radiusMm) : 0;
    rect.Add({Truncate(center.x - radius), Truncate(center.y - radius), Truncate(center.x + radius),
              Truncate(center.y + radius)});
  }
  return rect.ClippedTo(Rect2D::Whole(converter.Width(), converter.Height()));
}

Rect2D ProjectBoxToImage(const WorldPointConverter& converter, const Frame3D& frame, const Box3D<float>& box) {
  Rect2D rect;
  for (const float x : {box.minX, box.maxX})
    for (const float y : {box.minY, box.maxY})
      for (const float z : {box.minZ, box.maxZ}) {
        const Pixel corner = converter.ProjectTruncated(frame.ToWorld({x, y, z}));
        rect.Add(corner.x, corner.y);
      }
  return rect.ClippedTo(Rect2D::Whole(converter.Width(), converter.Height()));
}
