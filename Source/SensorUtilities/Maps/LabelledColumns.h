#pragma once

#include <cstdint>
#include <cstring>

// The columns of a row outside which all its labels are 0. Most of a label map is empty, and this passes over it eight
// pixels at a time.
struct LabelledColumns {
  LabelledColumns(const uint16_t* row, int width) : end(width) {
    constexpr int Step = 8;
    constexpr uint16_t Empty[Step] = {};
    while (begin + Step <= end && std::memcmp(row + begin, Empty, sizeof Empty) == 0)
      begin += Step;
    while (begin + Step <= end && std::memcmp(row + end - Step, Empty, sizeof Empty) == 0)
      end -= Step;
  }

  int begin = 0;
  int end;  // behind the last
};
