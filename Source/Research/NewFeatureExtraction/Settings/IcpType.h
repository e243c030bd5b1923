#pragma once

#include <string_view>

#include "SensorUtilities/Settings/SettingsTable.h"

// How a torso fit may move the model, and the names of the kinds in a settings file.
enum class IcpType : int32_t { FullTransformation, FullRotation, BendOnly, TwistOnly, FreeTwist, FreeBend };

inline constexpr std::string_view IcpTypeNames[] = {"FULL_TRANSFORMATION", "FULL_ROTATION", "BEND_ONLY",
                                                    "TWIST_ONLY",          "FREE_TWIST",    "FREE_BEND"};

inline bool ReadINIIcpType(const std::string& path, std::string_view section, const std::string& key, IcpType& type,
                           bool verbose = false) {
  auto index = static_cast<int32_t>(type);
  const bool found = ReadININame(path, section, key, IcpTypeNames, index, verbose);
  type = static_cast<IcpType>(index);
  return found;
}

template <>
inline constexpr auto SettingReader<IcpType> = ReadINIIcpType;
