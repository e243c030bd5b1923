#pragma once

#include "SensorUtilities/Geometry/Matrix3x3.h"

// A rotation, as a quaternion of length 1.
struct Quaternion {
  float w = 1;
  XnVector3D xyz{0, 0, 0};
};

// Axes are unit vectors, angles are in radians and follow the right hand.
Quaternion QuaternionFromAxisAngle(const XnVector3D& axis, float angle);
XnMatrix3X3 RotationAboutAxis(const XnVector3D& axis, float angle);
XnVector3D RotateAboutAxis(const XnVector3D& v, const XnVector3D& axis, float angle);

// The shortest turn of one unit vector onto another.
Quaternion RotationBetweenVectors(const XnVector3D& from, const XnVector3D& to);

XnVector3D QuaternionRotateVector(const Quaternion& q, const XnVector3D& v);

XnMatrix3X3 QuaternionToMatrix(const Quaternion& q);
// After a turn by 120 degrees or more, w may be negative.
Quaternion MatrixToQuaternion(const XnMatrix3X3& rotation);

// Spherical interpolation: the rotation at a fraction of the shorter path from one to the other.
Quaternion QuaternionSlerp(const Quaternion& from, const Quaternion& to, float fraction);
