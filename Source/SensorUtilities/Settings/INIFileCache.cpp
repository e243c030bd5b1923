#include "SensorUtilities/Settings/INIFileCache.h"

#include <algorithm>

#include "SensorUtilities/Files/ReadWholeFile.h"

INIFileCache& INIFileCache::Instance() {
  static INIFileCache cache;
  return cache;
}

std::optional<std::string> INIFileCache::GetValue(const std::string& path, std::string_view section,
                                                  std::string_view key) {
  const std::string* text = Load(path);
  return text ? FindINIValue(*text, section, key) : std::nullopt;
}

const std::string* INIFileCache::Load(const std::string& path) {
  if (const auto known = m_texts.find(path); known != m_texts.end()) return &known->second;
  std::optional<std::string> text = ReadWholeFile(path);
  return text ? &m_texts.emplace(path, std::move(*text)).first->second : nullptr;
}

std::optional<std::string> FindINIValue(std::string_view text, std::string_view section, std::string_view key) {
  constexpr std::size_t MaxLength = INIFileCache::MaxLength;
  text = text.substr(0, text.find('\0'));
  bool inSection = false;
  while (!text.empty()) {
    std::string_view line = text.substr(0, text.find_first_of("\r\n"));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
    if (line.empty() || line[0] == '#' || line[0] == ';') continue;

    if (line[0] == '[') {
      const std::size_t close = line.find(']');
      if (close == line.npos || close - 1 > MaxLength) continue;
      if (inSection) return std::nullopt;
      inSection = line.substr(1, close - 1) == section;
    } else if (inSection) {
      const std::size_t equals = line.find('=');
      if (equals == line.npos || equals > MaxLength || line.substr(0, equals) != key) continue;
      const std::string_view value = line.substr(equals + 1, MaxLength);
      // A value of nothing but blanks stays as it is.
      const std::size_t last = value.find_last_not_of(" \t");
      return std::string(last == value.npos ? value : value.substr(0, last + 1));
    }
  }
  return std::nullopt;
}
