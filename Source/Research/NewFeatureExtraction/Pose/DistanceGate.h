#pragma once

// Whether a user is far enough from the camera for his skeleton to be believed.
class DistanceGate {
public:
  static constexpr float OpenBeyondMm = 1200;
  static constexpr float CloseBelowMm = 900;

  // Whether the gate is open with the torso at this depth.
  bool Update(float torsoDepthMm) {
    return m_bOpen = m_bOpen ? torsoDepthMm >= CloseBelowMm : torsoDepthMm > OpenBeyondMm;
  }

private:
  bool m_bOpen = false;
};
