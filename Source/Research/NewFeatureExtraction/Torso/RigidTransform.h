#pragma once

#include <optional>
#include <span>

#include "SensorUtilities/Geometry/Frame3D.h"

// The motion that brings points of a model closest to their partners, by weighted least squares. A motion is a
// Frame3D whose ToWorld takes a model point to its partner. There is none for pairs without weight.

// Both points are in the model's coordinates, in millimetres.
struct PointCorrespondence {
  Vector3DFP data;
  Vector3DFP model;
  int32_t weight = 0;  // counts in eighths, rounded: below 4 it is nothing
};

// Weighted sums over the pairs, whose points are taken from a center.
struct CorrespondenceMoments {
  static constexpr float TotalWeight = 100;  // all sums are scaled to it

  XnVector3D data;
  XnVector3D model;
  XnMatrix3X3 products;  // rows go with the data's coordinates, columns with the model's
};

std::optional<CorrespondenceMoments> ComputeCorrespondenceMoments(std::span<const PointCorrespondence> pairs,
                                                                  const Vector3DFP& center);

// The best rotation about the point from which the products were taken. Never a reflection.
std::optional<XnMatrix3X3> ComputeRotationUsingSVD(const XnMatrix3X3& products);

// Any rotation and any translation.
std::optional<Frame3D> ComputeRigidTransformFromMoments(const CorrespondenceMoments& moments);

enum class AxisMotion { TurnOnly, TurnAndSlide };  // it slides at right angles to the axis

// A rotation about a unit axis through the center.
Frame3D ComputeAxisConstrainedTransform(const CorrespondenceMoments& moments, const XnVector3D& axis,
                                        AxisMotion motion);
// The same about the y axis, which needs only half of the moments.
std::optional<Frame3D> ComputeTwistTransform(std::span<const PointCorrespondence> pairs, const Vector3DFP& center,
                                             AxisMotion motion);

// Takes out what rounding has added to a product of many rotations. The first axis keeps its direction.
[[nodiscard]] XnMatrix3X3 OrthonormalizeFrameAxes(const XnMatrix3X3& orientation);
