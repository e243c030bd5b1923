#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Limbs/ArmInput.h"

// The line through the points of an upper arm or a forearm. It points towards the hand.
struct ArmLine {
  Line3D<float> line;
  float variance = 0;  // of the points along it
  float start = 0;     // the places on it between which they lie
  float end = 0;
};

// Nothing unless the points form something long and thin.
std::optional<ArmLine> FitUpperArmLine(const ArmInput& input);
// Little is seen of a forearm that points at the camera: its line counts only if it leads up to the tracked hand.
std::optional<ArmLine> FitForearmLine(const ArmInput& input, const std::optional<XnPoint3D>& trackedHand,
                                      int32_t facingSensorCosineQ15);

// The direction of the best line that runs through a joint and along the points, less than a right angle from another.
XnVector3D DirectionThrough(const LineFitAccumulator& points, const XnPoint3D& joint, const XnVector3D& roughly);
