#pragma once

#include <cstdint>

#include "SensorUtilities/Frames/Resolution.h"

// Of section "FeatureExtractor": the image sizes at which the stages work.
struct ResolutionSettings {
  // Labels exist only up to the working level. The body part detector may look one level further.
  void LimitTo(int workLevel);

  int32_t handFilterRes = QQVGA;  // the medial axis and the torso stages use this one too
  int32_t bodySegmentationRes = QQQVGA;
  int32_t bodySegmentationUpscaledRes = QQVGA;
  int32_t bodyPartDetectorRes = QVGA;
  int32_t legTrackerRes = QQVGA;
  int32_t torsoSegmentationRes = QQVGA;
  int32_t dilatedRes = QQVGA;             // of the dilated depth map, on which poses are scored
  int32_t distanceTransformRes = QQQVGA;  // of the map of distances to the users
};
