#pragma once

// Section "MotionModel": how fast joints may leave their predicted places, in millimetres or radians per second.
// The integer stages round these with ToFixedPoint(speed, 0).
struct MotionModelSettings {
  float maxHandDeviationSpeed = 6000;
  float maxElbowDeviationSpeed = 6000;
  float maxLowerArmAngularDeviationSpeedRad = 15.707964f;  // without effect
  float maxFootDeviationSpeed = 6000;
  float maxKneeDeviationSpeed = 6000;
  float MaxTorsoAngularSpeedRad = 26.179939f;  // 1500 degrees
};
