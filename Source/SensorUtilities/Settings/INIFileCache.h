#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

// The INI files that settings come from. A file is read once and kept for the life of the module: later changes on
// disk are not seen. One that cannot be read is tried again at the next lookup.
//
// Keys and section names are compared to the letter, and a blank before "=" belongs to the key. Only the first block
// of a section is searched, and its first matching line wins.
class INIFileCache {
public:
  static constexpr std::size_t MaxLength = 2048;  // of a section name, a key, a value

  static INIFileCache& Instance();

  std::optional<std::string> GetValue(const std::string& path, std::string_view section, std::string_view key);

private:
  const std::string* Load(const std::string& path);

  std::map<std::string, std::string> m_texts;
};

// Looks a value up in the text of an INI file, by the rules above.
std::optional<std::string> FindINIValue(std::string_view text, std::string_view section, std::string_view key);
