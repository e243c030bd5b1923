#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <map>

#include "SensorUtilities/Containers/CyclicHistory.h"

// Keeps reported hands still while they only tremble: a reported position follows the mean of the last three at a
// distance.
class HandSmoothing {
public:
  // Between 0 (off) and 1 (a distance of 100 mm).
  void SetFactor(float factor);

  XnPoint3D Smooth(uint32_t handId, const XnPoint3D& position);
  void Forget(uint32_t handId) { m_hands.erase(handId); }

private:
  // A hand that has been reported before.
  struct Hand {
    CyclicHistory<XnPoint3D, 3> positions;  // as they came in
    XnPoint3D smoothed;                     // the last one that was reported
  };

  float m_fDistance = 0;  // mm; off unless above 0
  std::map<uint32_t, Hand> m_hands;
};
