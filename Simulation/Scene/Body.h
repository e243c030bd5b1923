#pragma once

#include <array>
#include <vector>

#include "Simulation/Scene/SyntheticScene.h"

namespace Simulation {

// A ball that moved from one point to the other, and all that it touched; in mm.
struct Capsule {
  XnPoint3D from;
  XnPoint3D to;
  float radius;
};

// The measures of a person, in mm.
struct Proportions {
  explicit Proportions(float height);

  float headHeight;
  float neck;
  float shoulders;  // height above the hips
  float shoulderWidth;
  float hipWidth;
  float upperArm;
  float forearm;  // to the wrist
  float palm;     // from the wrist to its middle
  float thigh;
  float shin;
  float ankle;  // height above the floor
  float foot;
};

// A person in a stance: the shape and the joints (by XnSkeletonJoint), both in the room.
struct Body {
  Body(const Person& person, const Stance& stance);

  std::vector<Capsule> shape;
  std::array<XnPoint3D, 25> joints = {};
};

}  // namespace Simulation
