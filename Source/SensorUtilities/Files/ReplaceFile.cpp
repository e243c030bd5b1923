#include "SensorUtilities/Files/ReplaceFile.h"

#include <XnOS.h>
#include <sys/stat.h>
#include <unistd.h>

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

// Writes a new file beside the old one and renames it. Answers nothing where the folder does not allow that.
std::optional<XnStatus> WriteBeside(const fs::path& path, std::string_view bytes) {
  const fs::path newPath = path.string() + ".new";
  unlink(newPath.c_str());  // of a run that was killed, or a link to elsewhere
  std::ofstream file(newPath, std::ios::binary);
  if (!file) return std::nullopt;
  // The old permissions are right only with the old owner and group, which not everybody may set.
  struct stat old;
  if (stat(path.c_str(), &old) == 0 && chown(newPath.c_str(), old.st_uid, old.st_gid) == 0)
    chmod(newPath.c_str(), old.st_mode);

  const XnStatus status = Write(file, bytes);
  std::error_code error;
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
  const fs::file_type old = fs::status(path, error).type();
  if (old == fs::file_type::regular || old == fs::file_type::not_found)
    if (const std::optional<XnStatus> status = WriteBeside(FollowLinks(path), bytes)) return *status;
  std::ofstream file(path, std::ios::binary);
  return Write(file, bytes);
}
