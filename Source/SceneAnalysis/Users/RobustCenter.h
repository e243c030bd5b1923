#pragma once

#include <vector>

#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"

// How one user's pixels spread over the columns and over the depth. A depth bin is 2^binBits millimetres wide. The
// object is kept for its storage.
struct UserHistograms {
  int firstColumn = 0, firstBin = 0, binBits = 0;
  std::vector<int64_t> columnArea;    // mm2
  std::vector<int64_t> columnLength;  // mm, of all pixels of the column
  std::vector<int64_t> binArea;       // mm2
  int64_t total = 0;                  // mm2

  int LastColumn() const { return firstColumn + static_cast<int>(columnArea.size()) - 1; }
  int LastBin() const { return firstBin + static_cast<int>(binArea.size()) - 1; }

  void Build(const SegmentationFrame& frame, const SceneUser& user, int newBinBits);
};

// Gives every user the centre that tracking goes by. A user who has a narrow neck or a gap in depth is taken for two
// things, of which the one that goes on as predicted is the user. The labels are user ids by now.
void UpdateRobustCenters(const SegmentationFrame& frame, SceneUsers& users, UserHistograms& histograms);
