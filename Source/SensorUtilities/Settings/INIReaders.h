#pragma once

#include <XnTypes.h>

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Typed values of an INI file. Each reader answers whether the key has a value. The target is left alone when the key
// is missing, or when its text does not begin with such a value. With verbose, each value read is printed:
// "Read 'Key'(obj) = value".

bool ReadINIFloat(const std::string& path, std::string_view section, const std::string& key, float& value,
                  bool verbose = false);
bool ReadINIBool(const std::string& path, std::string_view section, const std::string& key, bool& value,
                 bool verbose = false);
bool ReadINIInt(const std::string& path, std::string_view section, const std::string& key, int32_t& value,
                bool verbose = false);
bool ReadINIUInt(const std::string& path, std::string_view section, const std::string& key, uint32_t& value,
                 bool verbose = false);
bool ReadINIInt3(const std::string& path, std::string_view section, const std::string& key,
                 std::array<int32_t, 3>& value, bool verbose = false);
bool ReadINIPoint3D(const std::string& path, std::string_view section, const std::string& key, XnPoint3D& value,
                    bool verbose = false);
bool ReadINIDouble(const std::string& path, std::string_view section, const std::string& key, double& value,
                   bool verbose = false);
bool ReadINIDouble3(const std::string& path, std::string_view section, const std::string& key,
                    std::array<double, 3>& value, bool verbose = false);

// The whole text. A key without one empties the target, and counts as having no value.
bool ReadINIString(const std::string& path, std::string_view section, const std::string& key, std::string& value,
                   bool verbose = false);

// Values given by name, whatever the case of its letters.
bool ReadININame(const std::string& path, std::string_view section, const std::string& key,
                 std::span<const std::string_view> names, int32_t& index, bool verbose = false);
bool ReadINIResolution(const std::string& path, std::string_view section, const std::string& key, int32_t& resolution,
                       bool verbose = false);

// A path, always put behind the data directory.
bool ReadINIPath(const std::string& path, std::string_view section, const std::string& key,
                 const std::string& dataDirectory, std::string& value, bool verbose = false);

// The key under which a member's setting stands: the text after the last "::" and then after the last ".".
std::string INIKeyFromExpression(std::string_view expression);
std::string CapitalizeFirst(std::string_view text);
std::string ToUpper(std::string_view text);
