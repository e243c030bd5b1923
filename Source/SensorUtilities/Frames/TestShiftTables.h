#pragma once

#include "SensorUtilities/Frames/ShiftTables.h"
#include "Simulation/Scene/DeviceModel.h"

// For tests and benchmarks: those of the synthetic camera, without a node.
inline ShiftTables TestShiftTables() {
  namespace Device = Simulation::Device;
  return {Device::DepthToShift(), Device::ShiftToDepth(), Device::ZeroPlanePixelSize, Device::ZeroPlaneDistance,
          Device::EmitterDistance};
}
