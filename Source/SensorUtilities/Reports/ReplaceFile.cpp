#include "SensorUtilities/Reports/ReplaceFile.h"

#include <XnOS.h>

#include <cstdio>
#include <fstream>

XnStatus ReplaceFile(const std::string& path, std::string_view bytes) {
  const std::string newPath = path + ".new";
  std::ofstream file(newPath, std::ios::binary);
  if (!file) return XN_STATUS_OS_FILE_OPEN_FAILED;
  file << bytes;
  file.close();
  if (file && std::rename(newPath.c_str(), path.c_str()) == 0) return XN_STATUS_OK;
  std::remove(newPath.c_str());
  return XN_STATUS_OS_FILE_WRITE_FAILED;
}
