#pragma once

#include <vector>

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "Research/NewFeatureExtraction/Model/Joint.h"
#include "SensorUtilities/Frames/MultiResContainer.h"
#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Geometry/LineFit.h"

// A pixel that carries a label of an arm, and the point that it shows.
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

// Collects the user's pixels anew for each side. Those without depth are left out.
void CollectArmPoints(const MultiResLevel& level, const BodyLabelMap& labels, int userId, PerSide<ArmPoints>& arms);
