#include "UlvBody/ScenePointsFile.h"

#include <XnOS.h>

#include <algorithm>
#include <sstream>

#include "SensorUtilities/Files/ReplaceFile.h"

namespace {

constexpr XnUInt32 MaxSections = 1000;  // the count in a file may be anything

}  // namespace

XnStatus ReadScenePointsFile(const std::string& path, ScenePoints& points) {
  const auto read = [&](const std::string& section, const char* key, XnUInt32& value) {
    return xnOSReadIntFromINI(path.c_str(), section.c_str(), key, &value);
  };
  XnUInt32 count;
  if (const XnStatus status = read("General", "Users", count); status != XN_STATUS_OK) return status;
  for (XnUInt32 i = 0; i < std::min(count, MaxSections); ++i) {
    const std::string section = std::to_string(i);
    XnUInt32 x, y, z;
    if (read(section, "X", x) == XN_STATUS_OK && read(section, "Y", y) == XN_STATUS_OK &&
        read(section, "Z", z) == XN_STATUS_OK)
      points.push_back({static_cast<int>(x), static_cast<int>(y)});
  }
  return XN_STATUS_OK;
}

XnStatus WriteScenePointsFile(const std::string& path, const ScenePoints& points) {
  std::ostringstream file;
  int section = 1;
  for (const ScenePoint& point : points)
    file << '[' << section++ << "]\nX=" << point.x << "\nY=" << point.y << "\nZ=0\n";
  file << "[General]\nUsers=" << section << '\n';
  return ReplaceFile(path, file.str());
}
