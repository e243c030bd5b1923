#pragma once

#include <vector>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsInput.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsRandom.h"

// Where a user's pixels lie in the picture.
struct LbsUserRegion {
  // Of the user's pixels in one row; the last is before the first when there are none.
  struct Columns {
    int first = 0;
    int last = -1;
  };

  // Of a box inside the maps. False when a sample of a fifth of his pixels has no depth at all.
  bool Measure(const LbsInput& input, LbsRandom& random);
  bool IsAllClear() const { return topClear && bottomClear && leftClear && rightClear; }

  std::vector<Columns> rows;  // all of the picture's
  int firstRow = 0;
  int lastRow = -1;
  int splitRow = 0;  // the last of the upper part: halfway from his middle to his lowest row

  // He keeps clear of this edge of the picture.
  bool topClear = true;
  bool bottomClear = true;
  bool leftClear = true;
  bool rightClear = true;
};
