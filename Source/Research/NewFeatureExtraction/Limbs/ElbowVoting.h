#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Limbs/ArmLines.h"

// Finds the elbow of a tracked hand. Every point of the arm votes for itself, the more the better it fits both lengths
// and the forearm's direction. The forearm's points also vote for the places that they hide.
std::optional<XnPoint3D> SearchElbowByVoting(const ArmInput& input, const std::optional<ArmLine>& forearm,
                                             const XnPoint3D& hand);
