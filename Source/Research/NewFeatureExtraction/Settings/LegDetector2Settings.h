#pragma once

#include <cstdint>

// Section "LegDetector2": straight legs from the hips to the lowest pixels.
struct LegDetector2Settings {
  int32_t minSeparation = 100;          // mm; a wider gap in the lowest pixels always makes two feet
  bool addDuplicatesAsInvalid = false;  // without effect
};
