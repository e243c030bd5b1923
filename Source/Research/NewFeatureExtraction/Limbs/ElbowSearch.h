#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Limbs/ArmLines.h"

// The ways to an elbow. Each answers nothing when it finds none, or an implausible one.

// The elbow cannot jump, nor float far beside the user.
bool CheckElbowCandidate(const ArmInput& input, const XnPoint3D& elbow);
// The same, but a hand that has only just been found may take it anywhere.
bool CheckElbowOfTrackedHand(const ArmInput& input, const XnPoint3D& elbow);

// With a tracked hand: a forearm's length back along the forearm.
std::optional<XnPoint3D> ElbowFromHand(const ArmInput& input, const XnPoint3D& hand);
// Where it was, if the arm is still seen there.
std::optional<XnPoint3D> UnmovedElbow(const ArmInput& input);

// The corner of an arm that was bent by at least the angle with this cosine.
std::optional<XnPoint3D> TrackElbow(const ArmInput& input, float maxBendCosine);
// Of a bent arm the forearm's end, of a straight one the points at the right distance from the shoulder, or a blend.
std::optional<XnPoint3D> EstimateElbowByBend(const ArmInput& input, const ArmLine& forearm);
// An upper arm's length from the shoulder, on the line of the one or the other half of the arm.
std::optional<XnPoint3D> ElbowFromUpperArmLine(const ArmInput& input);
std::optional<XnPoint3D> ElbowFromForearmLine(const ArmInput& input, const ArmLine& forearm);
