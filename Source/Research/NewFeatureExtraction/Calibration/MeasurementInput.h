#pragma once

#include "Research/NewFeatureExtraction/Model/Contours.h"
#include "SensorUtilities/Frames/ShiftTables.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"

// What the steps of the body's measurement read of one frame.
struct MeasurementInput {
  const Contours& contours;
  const WorldPointConverter& converter;  // of their resolution
  const ShiftTables& tables;

  XnPoint3D Center() const { return ToFloat(contours.center); }
  // The size of a pixel at the depth of the center.
  float PixelSizeMm() const { return converter.PixelSize(converter.ClampDepth(contours.center.Z)); }
  float PixelsPerMm() const { return converter.PixelsPerMm(converter.ClampDepth(contours.center.Z)); }
};
