#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Settings/INIReaders.h"

// Settings as data: a struct with its defaults in the member initialisers, and one table from key to member.
//
//   struct FloorSettings { float maxSlope = 0.3f; int rows = 5; };
//   constexpr Setting<FloorSettings> FloorSettingsTable[] = {
//       {"MaxSlope", &FloorSettings::maxSlope, 0, 1}, {"Rows", &FloorSettings::rows}};
//   ReadSettings(path, "Floor", FloorSettingsTable, settings);
template <class S>
struct Setting {
  const char* key;
  std::variant<float S::*, bool S::*, int32_t S::*, uint32_t S::*, std::array<int32_t, 3> S::*, XnPoint3D S::*,
               double S::*, std::array<double, 3> S::*, std::string S::*, IcpType S::*>
      member;
  // A number outside these bounds, which are allowed themselves, keeps the default; so do three numbers with one
  // outside.
  double lowest = -std::numeric_limits<double>::infinity();
  double highest = std::numeric_limits<double>::infinity();
  std::span<const std::string_view> names = {};  // for an int that is given by name
};

namespace SettingsDetail {

inline bool Read(const std::string& p, std::string_view s, const char* k, float& v, bool verbose) {
  return ReadINIFloat(p, s, k, v, verbose);
}
inline bool Read(const std::string& p, std::string_view s, const char* k, bool& v, bool verbose) {
  return ReadINIBool(p, s, k, v, verbose);
}
inline bool Read(const std::string& p, std::string_view s, const char* k, int32_t& v, bool verbose) {
  return ReadINIInt(p, s, k, v, verbose);
}
inline bool Read(const std::string& p, std::string_view s, const char* k, uint32_t& v, bool verbose) {
  return ReadINIUInt(p, s, k, v, verbose);
}
inline bool Read(const std::string& p, std::string_view s, const char* k, std::array<int32_t, 3>& v, bool verbose) {
  return ReadINIInt3(p, s, k, v, verbose);
}
inline bool Read(const std::string& p, std::string_view s, const char* k, XnPoint3D& v, bool verbose) {
  return ReadINIPoint3D(p, s, k, v, verbose);
}
inline bool Read(const std::string& p, std::string_view s, const char* k, double& v, bool verbose) {
  return ReadINIDouble(p, s, k, v, verbose);
}
inline bool Read(const std::string& p, std::string_view s, const char* k, std::array<double, 3>& v, bool verbose) {
  return ReadINIDouble3(p, s, k, v, verbose);
}
inline bool Read(const std::string& p, std::string_view s, const char* k, std::string& v, bool verbose) {
  return ReadINIString(p, s, k, v, verbose);
}
inline bool Read(const std::string& p, std::string_view s, const char* k, IcpType& v, bool verbose) {
  return ReadINIIcpType(p, s, k, v, verbose);
}

template <class T>
bool IsWithin(const T& value, double lowest, double highest) {
  if constexpr (std::is_same_v<T, float>)  // 0.1 as a float lies above 0.1 as a double
    return static_cast<float>(lowest) <= value && value <= static_cast<float>(highest);
  else if constexpr (std::is_arithmetic_v<T>)
    return lowest <= value && value <= highest;
  else
    return true;
}
template <class T>
bool IsWithin(const std::array<T, 3>& values, double lowest, double highest) {
  return std::ranges::all_of(values, [=](T value) { return IsWithin(value, lowest, highest); });
}
inline bool IsWithin(const XnPoint3D& point, double lowest, double highest) {
  return IsWithin(std::array{point.X, point.Y, point.Z}, lowest, highest);
}

template <class S, class T>
bool ReadValue(const std::string& path, std::string_view section, const Setting<S>& setting, T& member, bool verbose) {
  T value = member;
  bool found;
  if constexpr (std::is_same_v<T, int32_t>) {
    found = setting.names.empty() ? Read(path, section, setting.key, value, verbose)
                                  : ReadININame(path, section, setting.key, setting.names, value, verbose);
  } else {
    found = Read(path, section, setting.key, value, verbose);
  }
  if (!found) return false;
  if (IsWithin(value, setting.lowest, setting.highest))
    member = value;
  else
    LogLine("Settings", XN_LOG_WARNING) << path << ", " << setting.key << ": out of range, the default stays";
  return true;
}

}  // namespace SettingsDetail

// Reads one setting; false when the file does not have it.
template <class S>
bool ReadSetting(const std::string& path, std::string_view section, const Setting<S>& setting, S& settings,
                 bool verbose = false) {
  return std::visit(
      [&](auto member) {
        // The struct cannot have a member that is larger than itself, and the compiler warns of code for one.
        if constexpr (sizeof(settings.*member) <= sizeof(S))
          return SettingsDetail::ReadValue(path, section, setting, settings.*member, verbose);
        else
          return false;
      },
      setting.member);
}

// Reads every setting that the file has; the others keep the value they have.
template <class S, std::size_t N>
void ReadSettings(const std::string& path, std::string_view section, const Setting<S> (&table)[N], S& settings,
                  bool verbose = false) {
  for (const Setting<S>& setting : table)
    ReadSetting(path, section, setting, settings, verbose);
}
