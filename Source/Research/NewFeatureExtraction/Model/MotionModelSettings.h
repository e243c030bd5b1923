#pragma once

// Section "MotionModel": how fast parts of the body may leave their predicted places. A joint that would have to be
// faster is not taken for the same joint. The integer stages round these with ToFixedPoint(speed, 0).
struct MotionModelSettings {
  float maxHandDeviationSpeed = 6000;                      // mm/s
  float maxElbowDeviationSpeed = 6000;                     // mm/s
  float maxLowerArmAngularDeviationSpeedRad = 15.707964f;  // without effect
  float maxFootDeviationSpeed = 6000;                      // mm/s
  float maxKneeDeviationSpeed = 6000;                      // mm/s
  float MaxTorsoAngularSpeedRad = 26.179939f;              // how fast the torso may turn, in rad/s; 1500 degrees
};
