#pragma once

#include "Simulation/Scene/RayCaster.h"

namespace Simulation {

// What the device makes of an ideal picture: fills the frame's depth, and its labels where there is depth.
void Sense(RayCaster& picture, const Sensor& sensor, Frame& frame);

}  // namespace Simulation
