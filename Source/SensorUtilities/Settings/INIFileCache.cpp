#include "SensorUtilities/Settings/INIFileCache.h"

#include <algorithm>

#include "SensorUtilities/Files/ReadWholeFile.h"

namespace {

constexpr std::size_t MaxLength = INIFileCache::MaxLength;

// Takes the next line off the text. It comes without the blanks before its first character.
std::string_view TakeLine(std::string_view& text) {
  std::string_view line = text.substr(0, text.find_first_of("\r\n"));
  text.remove_prefix(std::min(line.size() + 1, text.size()));
  line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
  return line;
}

bool IsComment(std::string_view line) {
  return line.starts_with('#') || line.starts_with(';');
}

// The name in a line that begins with "["; none when it is no header, for want of a "]" or for its length.
std::optional<std::string_view> SectionOfHeader(std::string_view line) {
  const std::size_t close = line.find(']');
  if (close == line.npos || close - 1 > MaxLength) return std::nullopt;
  return line.substr(1, close - 1);
}

// What the line sets the key to; none when it is not about this key.
std::optional<std::string> ValueOfKey(std::string_view line, std::string_view key) {
  const std::size_t equals = line.find('=');
  if (equals == line.npos || equals > MaxLength || line.substr(0, equals) != key) return std::nullopt;
  const std::string_view value = line.substr(equals + 1, MaxLength);
  // Blanks at the end go, but a value of nothing but blanks stays as it is.
  const std::size_t last = value.find_last_not_of(" \t");
  return std::string(last == value.npos ? value : value.substr(0, last + 1));
}

}  // namespace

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
  text = text.substr(0, text.find('\0'));
  bool inSection = false;
  while (!text.empty()) {
    const std::string_view line = TakeLine(text);
    if (IsComment(line)) continue;
    if (line.starts_with('[')) {
      const std::optional<std::string_view> name = SectionOfHeader(line);
      if (!name) continue;
      if (inSection) return std::nullopt;
      inSection = name == section;
    } else if (inSection) {
      if (std::optional<std::string> value = ValueOfKey(line, key)) return value;
    }
  }
  return std::nullopt;
}
