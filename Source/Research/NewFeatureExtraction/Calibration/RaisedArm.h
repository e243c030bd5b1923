#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Calibration/LimbPair.h"
#include "Research/NewFeatureExtraction/Calibration/MeasurementInput.h"

// A limb with a tip that is taken for the forearm and hand of a bent arm.
struct RaisedArm {
  LimbTip tip;
  XnPoint3D tipPoint;
  XnPoint3D elbowCorner;
  float length;  // from the tip's point to the elbow
  float squaredWidth;
  XnVector3D direction;          // from the tip to the elbow
  XnVector3D upperArmDirection;  // of its top edge, which runs to the right; 0 when that was not looked for

  bool IsHandWellAboveElbow() const { return 2 * direction.Y < -std::abs(direction.X); }
};

// Both of these functions give the pair the arm's length when they find one.

// The elbow is in the corner between the forearm's inner edge and the top of the upper arm.
std::optional<RaisedArm> FindArmByCorner(const MeasurementInput& input, bool clampElbow, LimbPair& pair);
// The elbow is where the forearm's edges end.
std::optional<RaisedArm> FindArmByForearm(const MeasurementInput& input, LimbPair& pair);

// Whether two arms are alike enough to be the left and the right one of a body. The caller compares the heights of
// their tips.
bool AreOppositeArms(const RaisedArm& a, const RaisedArm& b, const MeasurementInput& input);

// A forearm with its hand is between these multiples of the upper arm.
inline constexpr float MinForearmRatio = 0.9129412f;
inline constexpr float MaxForearmRatio = 1.7505882f;
