#pragma once

#include "Research/NewFeatureExtraction/Model/BodyPartCandidates.h"
#include "SensorUtilities/Frames/Resolution.h"

// What the head tracker offers in this frame: the head it followed, or else a guess with confidence 0.
struct TrackedHead {
  static constexpr int Resolution = QVGA;  // the one of the candidate's ellipse and radius

  bool valid = false;
  HeadCandidate candidate;  // its position lies on the visible surface
};
