#pragma once

#include <XnTypes.h>

#include <cstdint>
#include <vector>

#include "SensorUtilities/Maps/Array2D.h"

// Where a silhouette is as thin as a limb, and where its limbs end: what the hand filter finds.
struct HandFilterResult {
  // At the hand filter's resolution: 1 where the silhouette is narrow across or up and down, else 0. Outside the
  // user's box it may be an earlier frame's.
  Array2D<uint8_t> mask;

  // The ends of hands, feet and heads in the whole picture, in mm. Only the filter's full mode finds any.
  std::vector<XnPoint3D> tips;
};
