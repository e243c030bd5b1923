/*
 * Stores a tracker's calibration as a fixed 180-byte header followed directly by the blob, and
 * takes it back only for the node that made it. Write fills the header from the node description
 * and passes header and blob to ReplaceFile as one string. Read checks markers, names and length
 * before it touches the caller's blob.
 */
#include "UlvBody/SkeletonCalibrationFile.h"

#include <XnOS.h>

#include <array>
#include <bit>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "SensorUtilities/Files/ReplaceFile.h"

namespace {

using Marker = std::array<char, 4>;
constexpr Marker BeginMarker = {'S', 'C', 'H', 'B'};
constexpr Marker EndMarker = {'S', 'C', 'H', 'E'};

// How the file begins, to the byte.
struct Header {
  Marker begin = BeginMarker;
  char vendor[XN_MAX_NAME_LENGTH] = {};
  char name[XN_MAX_NAME_LENGTH] = {};
  XnVersion version = {};
  uint32_t blobLength = 0;
  Marker end = EndMarker;
};
// The struct is written as raw bytes, so its layout is the file format: 4 + 80 + 80 + 8 + 4 + 4 =
// 180, with no padding.
static_assert(sizeof(Header) == 180 && std::endian::native == std::endian::little);

// The version is left out of the comparison on purpose of Read's contract. The bounded compare
// keeps a name without a terminator from being read past its field.
bool IsOf(const Header& header, const XnProductionNodeDescription& node) {
  return header.begin == BeginMarker && header.end == EndMarker &&
         std::strncmp(header.vendor, node.strVendor, sizeof header.vendor) == 0 &&
         std::strncmp(header.name, node.strName, sizeof header.name) == 0;
}

}  // namespace

XnStatus SkeletonCalibrationFile::Write(const std::string& path, const XnProductionNodeDescription& node,
                                        std::string_view blob) {
  Header header{.version = node.Version, .blobLength = static_cast<uint32_t>(blob.size())};
  std::strcpy(header.vendor, node.strVendor);
  std::strcpy(header.name, node.strName);
  return ReplaceFile(path, std::string(reinterpret_cast<const char*>(&header), sizeof header).append(blob));
}

XnStatus SkeletonCalibrationFile::Read(const std::string& path, const XnProductionNodeDescription& node,
                                       std::string& blob) {
  std::error_code error;
  const std::uintmax_t size = std::filesystem::file_size(path, error);
  if (error == std::errc::no_such_file_or_directory) return XN_STATUS_OS_FILE_NOT_FOUND;
  if (error) return XN_STATUS_OS_FILE_OPEN_FAILED;
  std::ifstream file(path, std::ios::binary);
  if (!file) return XN_STATUS_OS_FILE_OPEN_FAILED;

  Header header;
  // The length must fit the real file size before it sizes the buffer: a file of 1180 bytes admits
  // a blobLength of at most 1000.
  if (!file.read(reinterpret_cast<char*>(&header), sizeof header) || !IsOf(header, node) ||
      sizeof header + header.blobLength > size)
    return XN_STATUS_ERROR;
  blob.resize(header.blobLength);
  if (!file.read(blob.data(), header.blobLength)) return XN_STATUS_OS_FILE_READ_FAILED;
  return XN_STATUS_OK;
}
