#pragma once

#include <cstdint>

// Section "LegDetector2".
struct LegDetector2Settings {
  int32_t minSeparation = 100;          // mm; a wider gap in the lowest pixels always makes two feet
  bool addDuplicatesAsInvalid = false;  // without effect
};
