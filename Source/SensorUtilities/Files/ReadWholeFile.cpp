/*
 * Takes the size first and then reads exactly that many bytes, so a file that shrinks in between
 * gives none.
 */
#include "SensorUtilities/Files/ReadWholeFile.h"

#include <filesystem>
#include <fstream>

std::optional<std::string> ReadWholeFile(const std::string& path) {
  std::error_code error;
  const std::uintmax_t size = std::filesystem::file_size(path, error);
  if (error) return {};
  std::string bytes(size, '\0');
  if (!std::ifstream(path, std::ios::binary).read(bytes.data(), std::ssize(bytes))) return {};
  return bytes;
}
