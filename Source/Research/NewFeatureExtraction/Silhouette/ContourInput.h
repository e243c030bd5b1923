#pragma once

#include "SensorUtilities/Frames/ShiftTables.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"
#include "SensorUtilities/Maps/MapView.h"

// One user in one picture. The maps, the boxes and the converter are of one resolution.
struct ContourInput {
  ConstMap depth;
  ConstMap shift;
  ConstMap labels;
  Rect2D validBox;  // where the frame has depth: a user who is cut off there has no outline
  const WorldPointConverter& converter;
  const ShiftTables& tables;

  Rect2D box;  // where to search
  int userId;
  int comDepth;  // mm; 0 when it is not known
};
