#include "SensorUtilities/Reports/ReplaceFile.h"

#include <XnOS.h>

#include <filesystem>
#include <fstream>
#include <optional>

namespace fs = std::filesystem;

namespace {

// Where the links end, whether there is a file or not. The path must not lead round in a circle.
fs::path FollowLinks(fs::path path) {
  std::error_code error;
  while (fs::is_symlink(path, error))
    path = path.parent_path() / fs::read_symlink(path, error);
  return path;
}

XnStatus Write(std::ofstream& file, std::string_view bytes) {
  if (!file) return XN_STATUS_OS_FILE_OPEN_FAILED;
  file << bytes;
  file.close();
  if (!file) return XN_STATUS_OS_FILE_WRITE_FAILED;
  return XN_STATUS_OK;
}

// Nothing where the folder does not allow it.
std::optional<XnStatus> WriteBeside(const fs::path& path, const fs::file_status& old, std::string_view bytes) {
  const fs::path newPath = path.string() + ".new";
  std::ofstream file(newPath, std::ios::binary);
  if (!file) return std::nullopt;
  std::error_code error;
  if (fs::exists(old)) fs::permissions(newPath, old.permissions(), error);
  const XnStatus status = Write(file, bytes);
  if (status == XN_STATUS_OK) {
    fs::rename(newPath, path, error);
    if (!error) return XN_STATUS_OK;
  }
  fs::remove(newPath, error);
  if (status != XN_STATUS_OK) return status;
  return std::nullopt;
}

}  // namespace

XnStatus ReplaceFile(const std::string& path, std::string_view bytes) {
  std::error_code error;
  const fs::file_status old = fs::status(path, error);
  if (old.type() == fs::file_type::regular || old.type() == fs::file_type::not_found)
    if (const std::optional<XnStatus> status = WriteBeside(FollowLinks(path), old, bytes)) return *status;
  std::ofstream file(path, std::ios::binary);
  return Write(file, bytes);
}
