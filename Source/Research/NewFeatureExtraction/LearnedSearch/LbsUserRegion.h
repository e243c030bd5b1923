#pragma once

#include <vector>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsInput.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsRandom.h"

// Where a user's pixels lie in the picture.
struct LbsUserRegion {
  // The first and the last column of the user's pixels in a row; the last is before the first when there are none.
  struct Columns {
    int first = 0;
    int last = -1;
  };

  // The input's box must lie inside the maps. False when a sample of a fifth of his pixels has no depth at all.
  bool Measure(const LbsInput& input, LbsRandom& random);
  bool IsAllClear() const { return topClear && bottomClear && leftClear && rightClear; }

  std::vector<Columns> rows;  // one for each row of the picture
  int firstRow = 0;
  int lastRow = -1;
  int splitRow = 0;  // the last of the upper part: halfway from his middle to his lowest row

  // Whether the user keeps clear of these edges of the picture.
  bool topClear = true;
  bool bottomClear = true;
  bool leftClear = true;
  bool rightClear = true;
};
