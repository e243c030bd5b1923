#pragma once

#include <fstream>

#include "SensorUtilities/Geometry/Vector3.h"

// What the stages of all trackers have to tell a developer. No setting opens the file; a test or a debugger does.
//
//   TrackerDebugLog::Line("head at ", head);
class TrackerDebugLog {
public:
  static void Open(const char* path);  // a debugger can make no std::string
  static std::ofstream& Stream();
  static bool IsGood() { return Stream().is_open() && Stream().good(); }

  // The parts one after the other and a line's end, while the log is good.
  template <class... Parts>
  static void Line(const Parts&... parts) {
    if (IsGood()) (Stream() << ... << parts) << std::endl;
  }
};
