#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"

std::ofstream& TrackerDebugLog::Stream() {
  static std::ofstream stream;
  return stream;
}
