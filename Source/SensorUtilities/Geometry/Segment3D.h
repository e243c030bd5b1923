#pragma once

#include "SensorUtilities/Geometry/Vector3.h"

// The straight piece between two points.
struct Segment3D {
  XnPoint3D start;
  XnPoint3D end;

  XnPoint3D ClosestPoint(const XnPoint3D& p) const {
    const XnVector3D along = end - start;
    const float squaredLength = SquaredLength(along);
    const float projection = Dot(along, p - start);
    if (projection <= 0) return start;
    if (projection >= squaredLength) return end;
    return start + along * (projection / squaredLength);
  }

  float DistanceSquaredToPoint(const XnPoint3D& p) const {
    const XnVector3D along = end - start;
    const float squaredLength = SquaredLength(along);
    const float projection = Dot(along, p - start);
    if (projection <= 0) return SquaredDistance3(p, start);
    if (projection >= squaredLength) return SquaredDistance3(p, end);
    return SquaredLength(Cross(along, p - start)) * (1 / squaredLength);
  }
};

// The distance of the two nearest points. For segments on parallel lines that do not overlap it is the distance of the
// lines plus the gap along them.
float SegmentToSegmentDistance(const Segment3D& a, const Segment3D& b);
