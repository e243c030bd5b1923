/*
 * Holds which combinations of a limb's three angles are possible, as three tables that each cover
 * two of the angles. Angles, as floats or in Q12, are first turned into bins, and from there both
 * kinds share the same cell code. A limb passes when no cell consulted is above the accepted
 * level. A new table starts out forbidden everywhere, and permitting a limb can only lower cells.
 * Tables are loaded from streams whose sizes must agree with each other.
 */
#include "Research/NewFeatureExtraction/BodyParts/JointLimitTable.h"

#include <algorithm>
#include <bit>
#include <filesystem>
#include <fstream>
#include <numbers>
#include <span>

#include "SensorUtilities/Reports/Log.h"

namespace {

static_assert(std::endian::native == std::endian::little,
              "the files' sizes are read and written as they are in memory");

constexpr const char* LogMask = "FeatureExtraction";

// Each angle runs from minus this to this.
constexpr std::array<float, 3> Reach = {std::numbers::pi_v<float>, std::numbers::pi_v<float> / 2,
                                        std::numbers::pi_v<float>};
constexpr std::array<int32_t, 3> ReachQ12 = {PiQ12, PiQ12 / 2, PiQ12};
constexpr int BinBits = 15;

// The two angles of each table.
constexpr std::array<std::array<int, 2>, 3> AnglesOfTable = {{{0, 1}, {0, 2}, {1, 2}}};
constexpr int TableWithoutTwist = 2;

using TableSize = std::array<int32_t, 2>;

TableSize SizeOfTable(int table, const JointLimitTable::Bins& counts) {
  return {counts[AnglesOfTable[table][0]], counts[AnglesOfTable[table][1]]};
}

template <class Values>
bool ReadValues(std::istream& stream, Values& values) {
  // A stream that ends too early sets the fail state, so a truncated table is refused and not used
  // half filled.
  return !stream
              .read(reinterpret_cast<char*>(values.data()),
                    static_cast<std::streamsize>(std::span(values).size_bytes()))
              .fail();
}

template <class Values>
void WriteValues(std::ostream& stream, const Values& values) {
  stream.write(reinterpret_cast<const char*>(values.data()),
               static_cast<std::streamsize>(std::span(values).size_bytes()));
}

std::optional<JointLimitTable> LoadTable(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) {
    // With an error code, current_path does not throw, so the report cannot itself end the
    // program's search for the file with an exception.
    std::error_code unknown;
    ReportError(LogMask, "Could not find data file " + path);
    ReportError(LogMask, "current working directory = " + std::filesystem::current_path(unknown).string());
    return std::nullopt;
  }
  std::optional<JointLimitTable> table = JointLimitTable::Read(file);
  if (!table) ReportError(LogMask, "Data file " + path + " is not a joint-limit table");
  return table;
}

}  // namespace

// Every count must be at least 1, since it is a divisor here; Read checks this before it
// constructs a table.
JointLimitTable::JointLimitTable(const Bins& counts) : m_counts(counts) {
  for (int angle = 0; angle < 3; ++angle) {
    m_binsPerRadian[angle] = 1 / (2 * Reach[angle] / static_cast<float>(counts[angle]));
    // The whole-number division may cut the bin's size, and then the top of the range comes out
    // beyond the last bin; BinsOf limits it.
    const int32_t binSizeQ12 = 2 * ReachQ12[angle] / counts[angle];
    m_binsPerUnitQ15[angle] = ToFixedPoint(1 / static_cast<float>(binSizeQ12), BinBits);
  }
  for (int table = 0; table < 3; ++table) {
    const TableSize size = SizeOfTable(table, counts);
    m_tables[table].assign(size[0] * size[1], Forbidden);
  }
}

std::optional<JointLimitTable> JointLimitTable::Read(std::istream& stream) {
  const auto isBinCount = [](int32_t count) { return 1 <= count && count <= MaxBins; };
  std::array<TableSize, 3> sizes{};
  std::array<std::vector<int8_t>, 3> tables;
  for (int table = 0; table < 3; ++table) {
    // The sizes are checked before they are multiplied and memory is taken for the cells.
    if (!ReadValues(stream, sizes[table]) || !std::ranges::all_of(sizes[table], isBinCount)) return std::nullopt;
    tables[table].resize(sizes[table][0] * sizes[table][1]);
    if (!ReadValues(stream, tables[table])) return std::nullopt;
  }

  // The first table gives the counts of angles 0 and 1, the second that of angle 2. Sizes {36,
  // 18}, {36, 24}, {18, 24} agree on 36, 18 and 24; a third table of {20, 24} would be refused
  // below.
  JointLimitTable result({sizes[0][0], sizes[0][1], sizes[1][1]});
  for (int table = 0; table < 3; ++table)
    if (sizes[table] != SizeOfTable(table, result.m_counts)) return std::nullopt;
  result.m_tables = std::move(tables);
  return result;
}

void JointLimitTable::Write(std::ostream& stream) const {
  for (int table = 0; table < 3; ++table) {
    // Read expects this same order: for each table its two sizes, then its cells.
    WriteValues(stream, SizeOfTable(table, m_counts));
    WriteValues(stream, m_tables[table]);
  }
}

bool JointLimitTable::IsAllowed(const LimbAngles<float>& limb, bool fromTracker) const {
  return AreCellsAllowed(BinsOf(limb.angles), limb.degenerate, fromTracker);
}

bool JointLimitTable::IsAllowedFixedPoint(const LimbAngles<int32_t>& limb, bool fromTracker) const {
  return AreCellsAllowed(BinsOf(limb.angles), limb.degenerate, fromTracker);
}

void JointLimitTable::Permit(const LimbAngles<float>& limb, int8_t value) {
  LowerCells(BinsOf(limb.angles), value);
}

void JointLimitTable::PermitFixedPoint(const LimbAngles<int32_t>& limb, int8_t value) {
  LowerCells(BinsOf(limb.angles), value);
}

std::optional<JointLimitTable::Bins> JointLimitTable::BinsOf(const std::array<float, 3>& angles) const {
  Bins bins;
  for (int k = 0; k < 3; ++k) {
    // Written as a negation so that NaN, for which every comparison is false, is refused too.
    if (!(std::abs(angles[k]) <= Reach[k])) return std::nullopt;
    // An angle exactly at the upper end would get the bin after the last: with 36 bins it computes
    // 36 and is put into 35.
    bins[k] = std::min(static_cast<int>((angles[k] + Reach[k]) * m_binsPerRadian[k]), m_counts[k] - 1);
  }
  return bins;
}

std::optional<JointLimitTable::Bins> JointLimitTable::BinsOf(const std::array<int32_t, 3>& anglesQ12) const {
  Bins bins;
  for (int k = 0; k < 3; ++k) {
    if (anglesQ12[k] < -ReachQ12[k] || anglesQ12[k] > ReachQ12[k]) return std::nullopt;
    // The product is roughly the bin's index times 2^15, so it fits into 32 bits only while the
    // counts stay well below 65536.
    bins[k] = std::min(((anglesQ12[k] + ReachQ12[k]) * m_binsPerUnitQ15[k]) >> BinBits, m_counts[k] - 1);
  }
  return bins;
}

int JointLimitTable::CellIndex(int table, const Bins& bins) const {
  const auto [first, second] = AnglesOfTable[table];
  // Cells lie row by row, the first angle choosing the row: with 18 bins for the second, bins 2
  // and 5 give 2 * 18 + 5 = 41.
  return bins[first] * m_counts[second] + bins[second];
}

bool JointLimitTable::AreCellsAllowed(const std::optional<Bins>& bins, bool degenerate, bool fromTracker) const {
  if (!bins) return false;
  // A degenerate limb is held only to the last table, the one without angle 0.
  for (int table = degenerate ? TableWithoutTwist : 0; table < 3; ++table)
    if (m_tables[table][CellIndex(table, *bins)] > (fromTracker ? Tolerated : Allowed)) return false;
  return true;
}

void JointLimitTable::LowerCells(const std::optional<Bins>& bins, int8_t value) {
  if (!bins) return;
  // All three tables are lowered together. As each knows just a pair of angles, a limb can later
  // pass although its three pairs were permitted by different limbs.
  for (int table = 0; table < 3; ++table) {
    int8_t& cell = m_tables[table][CellIndex(table, *bins)];
    cell = std::min(cell, value);
  }
}

// Both tables are needed: if the shoulder's fails, the hip's is not tried, and a failure of either
// gives nothing.
std::optional<JointLimits> JointLimits::Load(const std::string& dataDirectory) {
  std::optional<JointLimitTable> shoulder = LoadTable(dataDirectory + "/s.dat");
  if (!shoulder) return std::nullopt;
  std::optional<JointLimitTable> hip = LoadTable(dataDirectory + "/h.dat");
  if (!hip) return std::nullopt;
  return JointLimits{std::move(*shoulder), std::move(*hip)};
}
