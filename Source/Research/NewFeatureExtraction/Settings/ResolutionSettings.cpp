#include "Research/NewFeatureExtraction/Settings/ResolutionSettings.h"

#include <algorithm>

void ResolutionSettings::LimitTo(int workingLevel) {
  for (int32_t* resolution : {&handFilterRes, &bodySegmentationRes, &bodySegmentationUpscaledRes, &legTrackerRes,
                              &torsoSegmentationRes, &dilatedRes, &distanceTransformRes})
    *resolution = std::min(*resolution, workingLevel);
  bodyPartDetectorRes = std::min(bodyPartDetectorRes, workingLevel + 1);
}
