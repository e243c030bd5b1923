/*
 * Indexes a table of skeleton rows by user and frame, and reads joint positions from it. Load
 * fills the table and builds the index; FindUser then gives the row numbers that Position takes.
 * These rows and spans hold only until the next Load.
 */
#include "Research/NewFeatureExtraction/Records/SkeletonOutputDump.h"

#include <algorithm>
#include <cmath>
#include <iostream>

namespace {

constexpr double MaxKey = 1'000'000;  // a user id or a frame, of either sign

// NaN and infinity fail the comparison too, so the casts to int stay in range.
bool IsKey(double value) {
  return std::abs(value) <= MaxKey;
}

bool IsBlank(std::span<const double> row) {
  return std::ranges::all_of(row, [](double value) { return value == 0; });
}

}  // namespace

bool SkeletonOutputDump::Load(const std::string& path) {
  m_users.clear();
  if (!m_table.Load(path)) return false;
  BuildIndex(path);
  return true;
}

void SkeletonOutputDump::BuildIndex(const std::string& path) {
  const std::optional<std::size_t> userColumn = m_table.ColumnIndex("UserID");
  const std::optional<std::size_t> frameColumn = m_table.ColumnIndex("Frame");
  // The load still succeeds, but no user is found.
  if (!userColumn || !frameColumn) return;

  bool hasRowOfNobody = false;
  for (std::size_t row = 0; row < m_table.RowCount(); ++row) {
    const std::span<const double> values = m_table.Row(row);
    // NaN is not less than 1 and goes on to IsKey, which refuses it.
    if (values[*userColumn] < 1) {
      hasRowOfNobody |= !IsBlank(values);
    } else if (IsKey(values[*userColumn]) && IsKey(values[*frameColumn])) {
      std::vector<FrameRow>& rows = m_users[static_cast<int>(values[*userColumn])];
      const int frame = static_cast<int>(values[*frameColumn]);
      // Keeps the frames rising and not negative: 5, 6, 6, 3, 7 leaves 5, 6, 7.
      if (frame > (rows.empty() ? -1 : rows.back().frame)) rows.push_back({frame, row});
    }
  }
  if (hasRowOfNobody)
    std::cerr << "Warning: Found row(s) with UserID==0.  Ignored because we assume ID>0.\n"
              << "-------: In file " << path << std::endl;
}

std::span<const SkeletonOutputDump::FrameRow> SkeletonOutputDump::FindUser(int userId) const {
  const auto user = m_users.find(userId);
  if (user == m_users.end()) return {};
  return user->second;
}

XnPoint3D SkeletonOutputDump::Position(std::size_t row, const std::string& joint) const {
  const std::optional<std::size_t> column = m_table.ColumnIndex(joint + ".Pos");
  // The named column holds x, and the two behind it are taken as y and z whatever their names.
  if (!column || *column + 3 > m_table.ColumnCount()) return {0, 0, 0};
  const std::span<const double> xyz = m_table.Row(row).subspan(*column);
  return {static_cast<float>(xyz[0]), static_cast<float>(xyz[1]), static_cast<float>(xyz[2])};
}
