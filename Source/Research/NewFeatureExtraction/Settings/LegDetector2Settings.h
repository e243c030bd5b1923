#pragma once

#include <cstdint>

// Section "LegDetector2".
struct LegDetector2Settings {
  int32_t minSeparation = 100;          // mm between two detected legs
  bool addDuplicatesAsInvalid = false;  // without effect
};
