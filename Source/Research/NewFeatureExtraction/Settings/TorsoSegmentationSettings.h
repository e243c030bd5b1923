#pragma once

// Of section "FeatureExtractor": the map of the pixels that lie on the torso model.
struct TorsoSegmentationSettings {
  bool runTorsoSegmentation = false;
  float torsoSegmentationThreshold = 20;  // mm from the model's surface
};
