#pragma once

#include "Research/NewFeatureExtraction/Settings/TorsoFittingSettings.h"
#include "Research/NewFeatureExtraction/Torso/DepthSample.h"
#include "Research/NewFeatureExtraction/Torso/TorsoFittingInput.h"

// The ways to pick the pixels to which the torso is fitted. Each replaces what its arrays held; normals come later.

// Where the torso is expected.
struct TorsoSampleArea {
  const TorsoFittingInput& input;
  int resolution;
  Frame3D torso;   // from which the fit starts
  XnPoint3D head;  // its center

  const MultiResLevel& Level() const { return input.frame.levels[resolution]; }
  const Rect2D& UserBox() const { return input.frame.user.boundsPix[resolution]; }
  const BodyParameters& Body() const { return input.frame.body; }

  // Around the head's center, in millimetres: what is still head, and what still belongs to the shoulders.
  float HeadRadius() const { return Body().headHeight * 0.75f; }
  float ShoulderRadius() const;
};

// To be used with a head: samples the whole torso for one step of the fit and its upper part for the other. They are
// told by their distance from the head or, when it is cut off or lost, by their height, and then the higher ones weigh
// more.
void ComputeDepthMapPointSamples(const TorsoSampleArea& area, const TorsoFittingSettings& settings,
                                 DepthSampleArray& whole, DepthSampleArray& upper);

// To be used without a head: takes every pixel that is left when the parts that the settings name are taken away.
void ComputeMaskedDepthSamples(const TorsoSampleArea& area, const TorsoFittingSettings& settings,
                               DepthSampleArray& samples);
