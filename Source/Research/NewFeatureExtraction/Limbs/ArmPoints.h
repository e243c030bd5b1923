#pragma once

#include <vector>

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "Research/NewFeatureExtraction/Model/Joint.h"
#include "SensorUtilities/Frames/MultiResContainer.h"
#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Geometry/LineFit.h"

struct ArmPixel {
  int x, y;
  XnPoint3D world;
  Vector3DFP rounded;  // in whole millimetres
  bool onForearm;
};

// The pixels of one arm in one frame.
struct ArmPoints {
  ArmPoints() { pixels.reserve(500); }

  std::vector<ArmPixel> pixels;  // row by row
  LineFitAccumulator upperArm;   // of the rounded points
  LineFitAccumulator forearm;
};

void CollectArmPoints(const MultiResLevel& level, const BodyLabelMap& labels, int userId, PerSide<ArmPoints>& arms);
