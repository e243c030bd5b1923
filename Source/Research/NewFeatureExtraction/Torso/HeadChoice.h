#pragma once

#include "Research/NewFeatureExtraction/Torso/TorsoFittingInput.h"

// The head by which the torso's fit goes.
struct HeadChoice {
  // How sure it is that the head is there.
  enum class Evidence { None, Uncertain, Certain };

  XnPoint3D center;
  Evidence evidence;
};

// The learned search's head, or the better of the tracked and the detected one, or the place above this torso.
HeadChoice ChooseBestHead(const TorsoFittingInput& input, const Frame3D& torso, float minHandDistanceSquared);
