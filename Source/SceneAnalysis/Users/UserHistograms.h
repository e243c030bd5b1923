#pragma once

#include <cstdint>
#include <vector>

#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUser.h"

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

  // The labels of the frame are user ids by now.
  void Build(const SegmentationFrame& frame, const SceneUser& user);
};

// Calls visit(column, row, depth) for each of the user's pixels, with the depth along the level floor in mm.
template <class Visit>
void ForEachUserPixel(const SegmentationFrame& frame, const SceneUser& user, Visit visit) {
  for (int y = user.box.minY; y <= user.box.maxY; ++y) {
    const uint16_t* labels = frame.labels.Row(y);
    for (int x = user.box.minX; x <= user.box.maxX; ++x)
      if (labels[x] == user.id) visit(x, y, frame.RoomDepth(x, y));
  }
}
