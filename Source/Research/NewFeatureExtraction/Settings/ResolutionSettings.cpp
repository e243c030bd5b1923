/*
 * Caps the stages' image sizes at a working level. Sizes are only ever lowered, so a later call
 * with a higher level restores nothing.
 */
#include "Research/NewFeatureExtraction/Settings/ResolutionSettings.h"

#include <algorithm>

void ResolutionSettings::LimitTo(int workLevel) {
  for (int32_t* resolution : {&handFilterRes, &bodySegmentationRes, &bodySegmentationUpscaledRes, &legTrackerRes,
                              &torsoSegmentationRes, &dilatedRes, &distanceTransformRes})
    *resolution = std::min(*resolution, workLevel);
  bodyPartDetectorRes = std::min(bodyPartDetectorRes, workLevel + 1);
}
