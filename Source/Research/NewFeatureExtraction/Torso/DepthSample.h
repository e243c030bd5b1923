#pragma once

#include <vector>

#include "SensorUtilities/Geometry/Vector2.h"

// A pixel to which the torso's model is fitted.
struct DepthSample {
  static constexpr int32_t PlainWeight = 32;

  Pixel pixel;       // at the fitting's resolution
  Vector3DFP world;  // mm
  int32_t weight = PlainWeight;
  Vector3DFP normalQ12 = {};  // of the surface, towards the camera; zero where it is not known
};

// The samples of one step of the fit.
using DepthSampleArray = std::vector<DepthSample>;

// Enough for every pixel of a torso close to the camera.
inline constexpr int ReservedSampleCount = 10000;
