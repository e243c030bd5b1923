#pragma once

#include "SensorUtilities/Frames/ShiftTables.h"
#include "Simulation/Scene/DeviceModel.h"

// The tables of the synthetic camera, for tests and benchmarks that have no depth node.
inline ShiftTables TestShiftTables() {
  namespace Device = Simulation::Device;
  return {Device::DepthToShift(), Device::ShiftToDepth(), Device::ZeroPlanePixelSize, Device::ZeroPlaneDistance,
          Device::EmitterDistance};
}
