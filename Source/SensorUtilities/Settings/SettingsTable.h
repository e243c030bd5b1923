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
//
// A kind of value that only one table has, such as an enumeration, is named there and teaches how it is read:
//
//   template <>
//   inline constexpr auto SettingReader<FloorKind> = ReadINIFloorKind;
//   constexpr Setting<FloorSettings, FloorKind> FloorSettingsTable[] = ...

// What reads a value of this type from an INI file.
template <class T>
inline constexpr auto SettingReader = nullptr;
template <>
inline constexpr auto SettingReader<float> = ReadINIFloat;
template <>
inline constexpr auto SettingReader<double> = ReadINIDouble;
template <>
inline constexpr auto SettingReader<bool> = ReadINIBool;
template <>
inline constexpr auto SettingReader<int32_t> = ReadINIInt;
template <>
inline constexpr auto SettingReader<uint32_t> = ReadINIUInt;
template <>
inline constexpr auto SettingReader<std::array<int32_t, 3>> = ReadINIInt3;
template <>
inline constexpr auto SettingReader<std::array<double, 3>> = ReadINIDouble3;
template <>
inline constexpr auto SettingReader<XnPoint3D> = ReadINIPoint3D;
template <>
inline constexpr auto SettingReader<std::string> = ReadINIString;

// One row of such a table: a key of the file, and the member of the struct that takes its value.
template <class Settings, class... OwnKinds>
struct Setting {
  const char* key;
  std::variant<float Settings::*, bool Settings::*, int32_t Settings::*, uint32_t Settings::*,
               std::array<int32_t, 3> Settings::*, XnPoint3D Settings::*, double Settings::*,
               std::array<double, 3> Settings::*, std::string Settings::*, OwnKinds Settings::*...>
      member;
  // A number outside these bounds, which are allowed themselves, keeps the default; so do three numbers with one
  // outside.
  double lowest = -std::numeric_limits<double>::infinity();
  double highest = std::numeric_limits<double>::infinity();
  std::span<const std::string_view> names = {};  // for an int that is given by name
};

namespace SettingsDetail {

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

template <class T>
bool ReadValue(const std::string& path, std::string_view section, const auto& setting, T& member, bool verbose) {
  T value = member;
  bool found;
  if constexpr (std::is_same_v<T, int32_t>) {
    found = setting.names.empty() ? ReadINIInt(path, section, setting.key, value, verbose)
                                  : ReadININame(path, section, setting.key, setting.names, value, verbose);
  } else {
    found = SettingReader<T>(path, section, setting.key, value, verbose);
  }
  if (!found) return false;
  if (IsWithin(value, setting.lowest, setting.highest))
    member = value;
  else
    LogLine("Settings", XN_LOG_WARNING) << path << ", " << setting.key << ": out of range, the default stays";
  return true;
}

}  // namespace SettingsDetail

// Reads one setting; false when the file does not have it. With verbose its value is printed.
template <class Settings, class... OwnKinds>
bool ReadSetting(const std::string& path, std::string_view section, const Setting<Settings, OwnKinds...>& setting,
                 Settings& settings, bool verbose = false) {
  return std::visit(
      [&](auto member) {
        // The struct cannot have a member that is larger than itself, and the compiler warns of code for one.
        if constexpr (sizeof(settings.*member) <= sizeof(Settings))
          return SettingsDetail::ReadValue(path, section, setting, settings.*member, verbose);
        else
          return false;
      },
      setting.member);
}

// Reads every setting that the file has; the others keep the value they have.
template <class Settings, std::size_t Count, class... OwnKinds>
void ReadSettings(const std::string& path, std::string_view section,
                  const Setting<Settings, OwnKinds...> (&table)[Count], Settings& settings, bool verbose = false) {
  for (const Setting<Settings, OwnKinds...>& setting : table)
    ReadSetting(path, section, setting, settings, verbose);
}
