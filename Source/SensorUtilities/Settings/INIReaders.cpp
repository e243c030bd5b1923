#include "SensorUtilities/Settings/INIReaders.h"

#include <algorithm>
#include <iostream>
#include <locale>
#include <sstream>

#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Settings/INIFileCache.h"

namespace {

// Takes the next value off the stream. A value that cannot be read, or does not fit, leaves the target alone.
template <class T>
bool Extract(std::istream& stream, T& target) {
  T value;
  if (!(stream >> value)) return false;
  target = value;
  return true;
}

template <class T>
void Parse(std::istream& stream, T& value) {
  Extract(stream, value);
}

template <class T>
void Parse(std::istream& stream, std::array<T, 3>& values) {
  for (T& value : values)
    if (!Extract(stream, value)) return;
}

void Parse(std::istream& stream, XnPoint3D& point) {
  for (float* value : {&point.X, &point.Y, &point.Z})
    if (!Extract(stream, *value)) return;
}

void Echo(const std::string& key, const auto& value) {
  std::cout << "Read '" << key << "'(obj) = " << value << std::endl;
}

template <class T>
void Echo(const std::string& key, const std::array<T, 3>& values) {
  std::cout << "Read '" << key << "'(obj) = " << values[0] << ' ' << values[1] << ' ' << values[2] << std::endl;
}

// Finds the key's text, lets parse read it from a stream into the value, and prints what the value is then.
template <class T>
bool Read(const std::string& path, std::string_view section, const std::string& key, T& value, bool verbose,
          auto&& parse) {
  const std::optional<std::string> text = INIFileCache::Instance().GetValue(path, section, key);
  if (!text || text->empty()) return false;
  std::istringstream stream(*text);
  stream.imbue(std::locale::classic());
  parse(stream, value);
  if (verbose) Echo(key, value);
  return true;
}

template <class T>
bool Read(const std::string& path, std::string_view section, const std::string& key, T& value, bool verbose) {
  return Read(path, section, key, value, verbose, [](std::istream& stream, T& target) { Parse(stream, target); });
}

char UpperCase(char c) {
  return 'a' <= c && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
}

}  // namespace

bool ReadINIFloat(const std::string& path, std::string_view section, const std::string& key, float& value,
                  bool verbose) {
  return Read(path, section, key, value, verbose);
}

bool ReadINIBool(const std::string& path, std::string_view section, const std::string& key, bool& value, bool verbose) {
  return Read(path, section, key, value, verbose);
}

bool ReadINIInt(const std::string& path, std::string_view section, const std::string& key, int32_t& value,
                bool verbose) {
  return Read(path, section, key, value, verbose);
}

bool ReadINIUInt(const std::string& path, std::string_view section, const std::string& key, uint32_t& value,
                 bool verbose) {
  return Read(path, section, key, value, verbose);
}

bool ReadINIInt3(const std::string& path, std::string_view section, const std::string& key,
                 std::array<int32_t, 3>& value, bool verbose) {
  return Read(path, section, key, value, verbose);
}

bool ReadINIPoint3D(const std::string& path, std::string_view section, const std::string& key, XnPoint3D& value,
                    bool verbose) {
  return Read(path, section, key, value, verbose);
}

bool ReadINIDouble(const std::string& path, std::string_view section, const std::string& key, double& value,
                   bool verbose) {
  return Read(path, section, key, value, verbose);
}

bool ReadINIDouble3(const std::string& path, std::string_view section, const std::string& key,
                    std::array<double, 3>& value, bool verbose) {
  return Read(path, section, key, value, verbose);
}

bool ReadINIString(const std::string& path, std::string_view section, const std::string& key, std::string& value,
                   bool verbose) {
  std::optional<std::string> text = INIFileCache::Instance().GetValue(path, section, key);
  if (!text) return false;
  value = std::move(*text);
  if (value.empty()) return false;
  if (verbose) Echo(key, value);
  return true;
}

bool ReadININame(const std::string& path, std::string_view section, const std::string& key,
                 std::span<const std::string_view> names, int32_t& index, bool verbose) {
  return Read(path, section, key, index, verbose, [names](std::istream& stream, int32_t& target) {
    std::string word;
    stream >> word;
    const auto found = std::ranges::find(names, ToUpper(word), ToUpper);
    if (found != names.end()) target = static_cast<int32_t>(found - names.begin());
  });
}

bool ReadINIResolution(const std::string& path, std::string_view section, const std::string& key, int32_t& resolution,
                       bool verbose) {
  return ReadININame(path, section, key, std::span(ResolutionNames).first<ResolutionCount>(), resolution, verbose);
}

bool ReadINIPath(const std::string& path, std::string_view section, const std::string& key,
                 const std::string& dataDirectory, std::string& value, bool verbose) {
  if (!ReadINIString(path, section, key, value, verbose)) return false;
  value = dataDirectory + "/" + value;
  return true;
}

std::string INIKeyFromExpression(std::string_view expression) {
  if (const std::size_t scope = expression.rfind("::"); scope != expression.npos) expression.remove_prefix(scope + 2);
  if (const std::size_t dot = expression.rfind('.'); dot != expression.npos) expression.remove_prefix(dot + 1);
  return std::string(expression);
}

std::string CapitalizeFirst(std::string_view text) {
  std::string result(text);
  if (!result.empty()) result[0] = UpperCase(result[0]);
  return result;
}

std::string ToUpper(std::string_view text) {
  std::string result(text);
  std::ranges::transform(result, result.begin(), UpperCase);
  return result;
}
