#include "Research/NewFeatureExtraction/Records/DataTable.h"

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <locale>
#include <sstream>

namespace {

// A file's first four bytes, taken as a count of columns: any four characters of a text make at least this.
constexpr int32_t MinStartOfText = 65535;

template <class T>
bool ReadRaw(std::istream& file, T* values, std::size_t count = 1) {
  return static_cast<bool>(file.read(reinterpret_cast<char*>(values), static_cast<std::streamsize>(count * sizeof(T))));
}

bool IsText(std::istream& file) {
  int32_t start = 0;  // the bytes that a short file lacks stay 0
  ReadRaw(file, &start);
  file.clear();
  file.seekg(0);
  return start >= MinStartOfText;
}

}  // namespace

bool DataTable::Load(const std::string& path) {
  *this = {};
  std::error_code error;
  const std::size_t fileSize = std::filesystem::file_size(path, error);
  if (error) return false;
  std::ifstream file(path, std::ios::binary);
  file.imbue(std::locale::classic());

  DataTable table;
  if (!(IsText(file) ? table.ReadText(file) : table.ReadBinary(file, fileSize))) return false;
  *this = std::move(table);
  return true;
}

std::optional<std::size_t> DataTable::ColumnIndex(std::string_view name) const {
  const auto column = std::ranges::find(m_names, name);
  if (column == m_names.end()) return std::nullopt;
  return column - m_names.begin();
}

bool DataTable::ReadText(std::istream& file) {
  std::string line;
  if (!std::getline(file, line)) return false;
  std::istringstream header(line);
  for (std::string name; header >> name;)
    m_names.push_back(name);

  for (double value; file >> value;)
    m_values.push_back(value);
  return true;
}

// Counts and lengths may be anything: room is made only for what the file can hold.
bool DataTable::ReadBinary(std::istream& file, std::size_t fileSize) {
  int32_t columnCount;
  if (!ReadRaw(file, &columnCount) || columnCount < 0) return false;
  for (int32_t column = 0; column < columnCount; ++column) {
    uint32_t length;
    if (!ReadRaw(file, &length) || length > fileSize) return false;
    std::string name(length, '\0');
    if (!ReadRaw(file, name.data(), length)) return false;
    m_names.push_back(name.substr(0, name.find('\0')));
  }

  m_values.resize(fileSize / sizeof(double));
  ReadRaw(file, m_values.data(), m_values.size());
  m_values.resize(static_cast<std::size_t>(file.gcount()) / sizeof(double));
  return true;
}
