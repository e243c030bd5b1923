#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Limbs/ArmLines.h"

// With a tracked hand: every point of the arm votes for itself as the elbow, the more the better it fits both lengths
// and the forearm's direction. The forearm's points also vote for the places that they hide.
std::optional<XnPoint3D> SearchElbowByVoting(const ArmInput& input, const std::optional<ArmLine>& forearm,
                                             const XnPoint3D& hand);
