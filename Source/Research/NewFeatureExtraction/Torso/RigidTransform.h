#pragma once

#include <optional>
#include <span>

#include "SensorUtilities/Geometry/Frame3D.h"

// The motion that brings points of a model closest to their partners, by weighted least squares: the Kabsch algorithm,
// and forms of it that turn about one axis. A motion is a Frame3D whose ToWorld takes a model point to its partner.
// There is none for pairs without weight.

// A point that was seen and the point of the model to which it belongs, both in the model's coordinates, in mm.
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

// The best motion of any rotation and any translation.
std::optional<Frame3D> ComputeRigidTransformFromMoments(const CorrespondenceMoments& moments);

enum class AxisMotion { TurnOnly, TurnAndSlide };  // it slides at right angles to the axis

// The best rotation about a unit axis through the center.
Frame3D ComputeAxisConstrainedTransform(const CorrespondenceMoments& moments, const XnVector3D& axis,
                                        AxisMotion motion);
// The best rotation about the y axis through the center, for which half of the moments are enough.
std::optional<Frame3D> ComputeTwistTransform(std::span<const PointCorrespondence> pairs, const Vector3DFP& center,
                                             AxisMotion motion);

// Takes out what rounding has added to a product of many rotations. The first axis keeps its direction.
[[nodiscard]] XnMatrix3X3 OrthonormalizeFrameAxes(const XnMatrix3X3& orientation);
