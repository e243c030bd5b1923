#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Limbs/ArmLines.h"

// Several methods that find an elbow. Each answers nothing when it finds none, or an implausible one.

// Whether an elbow can be at a place: it does not jump, nor float far beside the user.
bool CheckElbowCandidate(const ArmInput& input, const XnPoint3D& elbow);
// Whether the elbow of a tracked hand can be at a place. A hand that has only just been found may take it anywhere on
// the user.
bool CheckElbowOfTrackedHand(const ArmInput& input, const XnPoint3D& elbow);

// The place a forearm's length back from a tracked hand.
std::optional<XnPoint3D> ElbowFromHand(const ArmInput& input, const XnPoint3D& hand);
// The place where the elbow was, if the arm is still seen there.
std::optional<XnPoint3D> UnmovedElbow(const ArmInput& input);

// The corner of an arm that was bent by at least the angle with this cosine.
std::optional<XnPoint3D> TrackElbow(const ArmInput& input, float maxBendCosine);
// Takes a bent arm's elbow from the forearm's end, a straight arm's from the points at the right distance from the
// shoulder, and blends the two in between.
std::optional<XnPoint3D> EstimateElbowByBend(const ArmInput& input, const ArmLine& forearm);
// The place an upper arm's length from the shoulder, on the line of the upper arm or on that of the forearm.
std::optional<XnPoint3D> ElbowFromUpperArmLine(const ArmInput& input);
std::optional<XnPoint3D> ElbowFromForearmLine(const ArmInput& input, const ArmLine& forearm);
