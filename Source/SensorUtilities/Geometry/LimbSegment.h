#pragma once

#include "SensorUtilities/Geometry/Line3D.h"
#include "SensorUtilities/Geometry/Segment3D.h"

// A segment that is asked for its direction and length often. To move an end, make a new one.
struct LimbSegment {
  XnPoint3D start{0, 0, 0};
  XnPoint3D end{0, 0, 0};
  XnVector3D direction{0, 0, 0};  // a unit vector, unless the length is 0
  float length = 0;

  LimbSegment() = default;
  LimbSegment(const XnPoint3D& from, const XnPoint3D& to) : start(from), end(to), length(Distance3(from, to)) {
    if (length > 0) direction = (to - from) * (1 / length);
  }

  Segment3D Ends() const { return {start, end}; }
  Line3D<float> Line() const { return {start, direction}; }

  // A point's place along the segment, measured from the start, and back. Neither stops at the ends.
  float Project(const XnPoint3D& p) const { return Dot(p - start, direction); }
  XnPoint3D GetPoint(float along) const { return start + direction * along; }

  XnPoint3D ClosestPoint(const XnPoint3D& p) const {
    const float along = Project(p);
    return along <= 0 ? start : along >= length ? end : GetPoint(along);
  }
  float DistanceSquaredToPoint(const XnPoint3D& p) const {
    const float along = Project(p);
    if (along <= 0) return SquaredDistance3(p, start);
    if (along >= length) return SquaredDistance3(p, end);
    return SquaredLength(Cross(direction, p - start));
  }
};
