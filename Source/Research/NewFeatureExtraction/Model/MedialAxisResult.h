#pragma once

#include <XnTypes.h>

#include <vector>

// The end of a center line that is as straight, long and thin as a lower leg.
struct MedialAxisFootCandidate {
  XnPoint3D foot{0, 0, 0};   // mm
  XnVector3D axis{0, 0, 0};  // of the lower leg: a unit vector towards the foot
};

// What the center lines of a user's silhouette tell about his limbs.
struct MedialAxisResult {
  std::vector<XnPoint3D> extremePoints;  // the ends of limbs and head, in mm
  std::vector<MedialAxisFootCandidate> feet;
};
