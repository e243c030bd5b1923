// Built into two libraries, each with the sensor code in it as a module has it.
#include "SensorUtilities/Frames/SensorDataStore.h"
#include "SensorUtilities/Settings/INIFileCache.h"

#define EXPORT extern "C" __attribute__((visibility("default")))

EXPORT const void* FrameStore() {
  return &SensorDataStore::Instance();
}
EXPORT const void* FileCache() {
  return &INIFileCache::Instance();
}

inline int NextNumber() {
  static int number = 0;
  return ++number;
}
EXPORT int CountInlineCalls() {
  return NextNumber();
}
