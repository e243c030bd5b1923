/*
 * Keeps the one stream that all log lines share.
 */
#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"

void TrackerDebugLog::Open(const char* path) {
  // Opening fails on a stream that still has a file open.
  Stream().close();
  Stream().open(path);
}

std::ofstream& TrackerDebugLog::Stream() {
  static std::ofstream stream;
  return stream;
}
