#pragma once

#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Geometry/Vector3.h"

// A line through a point, in float or in fixed-point coordinates.
template <class T>
struct Line3D;

template <>
struct Line3D<float> {
  XnPoint3D origin{0, 0, 0};
  XnVector3D direction{1, 0, 0};  // a unit vector

  float ProjectOnDirection(const XnVector3D& v) const { return Dot(v, direction); }
  XnVector3D ScaledDirection(float t) const { return direction * t; }

  // A point's place on the line, measured from the origin, and back.
  float Project(const XnPoint3D& p) const { return ProjectOnDirection(p - origin); }
  XnPoint3D GetPoint(float t) const { return origin + ScaledDirection(t); }

  XnPoint3D ClosestPoint(const XnPoint3D& p) const { return GetPoint(Project(p)); }
  float DistanceToPoint(const XnPoint3D& p) const { return Length(Cross(p - origin, direction)); }
};

template <>
struct Line3D<int32_t> {
  Vector3DFP origin;
  Vector3DFP direction{1, 0, 0};  // a unit vector with shift fraction bits
  int shift = 0;

  int32_t ProjectOnDirection(const Vector3DFP& v) const { return RoundShift(Dot(v, direction), shift); }
  Vector3DFP ScaledDirection(int32_t t) const { return ScaleAndShift(direction, t, shift); }
  int32_t Project(const Vector3DFP& p) const { return ProjectOnDirection(p - origin); }
  Vector3DFP GetPoint(int32_t t) const { return origin + ScaledDirection(t); }
  Vector3DFP ClosestPoint(const Vector3DFP& p) const { return GetPoint(Project(p)); }
  int32_t DistanceToPoint(const Vector3DFP& p) const;
};

using Line3DFP = Line3D<int32_t>;
