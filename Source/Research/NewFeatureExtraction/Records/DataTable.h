#pragma once

#include <cstddef>
#include <istream>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Numbers in named columns, from a file of either kind:
//
//   text:    a line of names, then the values row by row; any white space separates, and lines mean nothing
//   binary:  the count of columns, each name as its length and its characters, then the rows as doubles
//
// Counts and lengths are little-endian and of 32 bits. The table ends before the first row that is not whole.
class DataTable {
public:
  // False, and an empty table, for a file that can't be read as far as its last name.
  bool Load(const std::string& path);

  const std::vector<std::string>& ColumnNames() const { return m_names; }
  std::size_t ColumnCount() const { return m_names.size(); }
  std::size_t RowCount() const { return m_names.empty() ? 0 : m_values.size() / m_names.size(); }

  // The first column of this name.
  std::optional<std::size_t> ColumnIndex(std::string_view name) const;
  std::span<const double> Row(std::size_t row) const {
    return std::span(m_values).subspan(row * ColumnCount(), ColumnCount());
  }

private:
  bool ReadText(std::istream& file);
  bool ReadBinary(std::istream& file, std::size_t fileSize);

  std::vector<std::string> m_names;
  std::vector<double> m_values;  // row by row
};
