#pragma once

#include <array>
#include <cstdint>

#include "Box3D.h"

// An upright, person-sized object that the motion detector follows. It is confirmed once it is as tall as a person
// may be and both its sides have moved.
struct Suspect {
  static constexpr int HistoryLength = 100;

  // One frame of its past. Columns and rows are of the analysis resolution, everything else is in millimetres.
  struct Moment {
    float x = 0, z = 0;   // its centre seen from above
    Box3D<int> depthBox;  // columns, rows, depth
    int x10 = 0, x90 = 0;
    uint16_t depthStart = 0, depthEnd = 0;
  };

  std::array<Moment, HistoryLength> history;
  int current = 0;       // the newest entry of the history, which is a ring
  bool wrapped = false;  // all of its entries are filled
  bool confirmed = false;
  int area = 0;  // mm2

  const Moment& Now() const { return history[current]; }
};
