/*
 * Works out once what DistanceSquared needs for every point, so that no query has to divide by the
 * length.
 */
#include "SensorUtilities/Geometry/FixedPointSegment.h"

#include "SensorUtilities/Geometry/Vector3.h"

FixedPointSegment::FixedPointSegment(const Vector3DFP& from, const Vector3DFP& to, int fractionBits)
    : start(from), end(to), shift(fractionBits), m_nSquaredLength(SquaredDistance3(from, to)) {
  // Direction, length and inverse stay zero, and nothing is divided by zero.
  if (m_nSquaredLength == 0) return;
  m_fInverseSquaredLength = 1 / static_cast<double>(m_nSquaredLength);
  const XnVector3D delta = ToFloat(to - from);
  const float exactLength = Length(delta);
  directionQ14 = ToFixedPoint(delta / exactLength, DirectionBits);
  length = ToFixedPoint(exactLength, 0);
}
