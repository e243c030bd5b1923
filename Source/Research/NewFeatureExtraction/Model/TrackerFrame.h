#pragma once

#include <XnTypes.h>

#include <cstdint>

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "Research/NewFeatureExtraction/Model/EdgeDistances.h"
#include "Research/NewFeatureExtraction/Model/UserInfo.h"
#include "SensorUtilities/Frames/LabelPyramid.h"
#include "SensorUtilities/Frames/MultiResContainer.h"

// The floor as the scene analysis sees it.
struct TrackerFloor {
  bool valid = false;
  XnPoint3D point{0, 0, 0};
  XnVector3D normal{1, 0, 0};  // up
};

// One frame as every stage of one user's tracker may read it. It holds for that frame only.
struct TrackerFrame {
  uint32_t id;
  uint64_t timestamp;  // microseconds
  int workLevel;       // the resolution of the scene's label map

  const MultiResContainer& levels;
  SensorDataStore& store;     // shift maps and the device's tables
  LabelPyramid& sceneLabels;  // also at the resolutions above the working level
  const EdgeDistances& edges;
  const TrackerFloor& floor;

  const UserInfo& user;
  const BodyParameters& body;
};
