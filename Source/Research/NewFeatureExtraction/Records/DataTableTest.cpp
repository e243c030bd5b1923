/*
 * Checks DataTable by loading one example table in both file kinds, then every shortened form of
 * it, then a list of unusual files. Expected values come from the same TestTable that makes the
 * bytes. Each file goes through Load, and RowsOf copies the rows out for comparison.
 */
#include "Research/NewFeatureExtraction/Records/DataTable.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Records/TestTable.h"
#include "SensorUtilities/Files/TestFile.h"

namespace {

using namespace std::string_literals;
using namespace TestBytes;
using Rows = std::vector<std::vector<double>>;

// Two columns share a name, so the lookup must answer 1 and not 2.
const TestTable Example{{"Frame", "Torso.Pos", "Torso.Pos"}, {{1, -0.1, 2e-9}, {2, 1234.5678, 3}, {3, 0, -7}}};

Rows RowsOf(const DataTable& table) {
  Rows rows;
  for (std::size_t row = 0; row < table.RowCount(); ++row)
    rows.emplace_back(table.Row(row).begin(), table.Row(row).end());
  return rows;
}

TEST(DataTableTest, TextAndBinaryLoadAlike) {
  for (const std::string& bytes : {Example.Text(), Example.Binary()}) {
    DataTable table;
    ASSERT_TRUE(table.Load(TestFile(bytes).Path()));
    EXPECT_EQ(table.ColumnNames(), Example.names);
    EXPECT_EQ(RowsOf(table), Example.rows);
    EXPECT_EQ(table.ColumnIndex("Torso.Pos"), 1u);
    EXPECT_FALSE(table.ColumnIndex("Torso"));
  }
}

TEST(DataTableTest, AFileThatIsCutAnywhereGivesItsWholeRows) {
  const std::string binary = Example.Binary(), text = Example.Text();
  // A table of names without rows gives the size from which on a binary file must load.
  const std::size_t headerSize = TestTable{Example.names}.Binary().size();
  DataTable table;
  for (std::size_t size = 0; size < binary.size(); ++size) {
    SCOPED_TRACE(size);
    ASSERT_EQ(table.Load(TestFile(binary.substr(0, size)).Path()), size >= headerSize);
    // Three doubles take 24 bytes, so 50 bytes behind the header hold 50 / 24 = 2 whole rows.
    const std::size_t wholeRows = size < headerSize ? 0 : (size - headerSize) / (3 * sizeof(double));
    EXPECT_EQ(RowsOf(table), Rows(Example.rows.begin(), Example.rows.begin() + wholeRows));
  }
  for (std::size_t size = 0; size < text.size(); ++size) {
    table.Load(TestFile(text.substr(0, size)).Path());
    // A cut inside the names leaves fewer columns but no rows, so the index 1 below stays in
    // range.
    const Rows rows = RowsOf(table);
    ASSERT_LE(rows.size(), Example.rows.size()) << size;
    for (std::size_t row = 0; row < rows.size(); ++row)  // the last number may have lost digits
      EXPECT_EQ(rows[row][1], Example.rows[row][1]) << size;
  }
}

TEST(DataTableTest, ReadsOddFiles) {
  struct Case {
    const char* name;
    std::string bytes;
    bool loads;
    std::vector<std::string> names = {};
    Rows rows = {};
  };
  // In the first case five values fill two rows of two, and the 5 is dropped.
  const Case cases[] = {
      {"lines mean nothing", "a b\n1\n2 3 4 5", true, {"a", "b"}, {{1, 2}, {3, 4}}},
      {"a word ends the rows", "a b\n1 2\n3 x\n5 6\n", true, {"a", "b"}, {{1, 2}}},
      {"no names", "    \n1 2\n", true},
      {"no columns", Number(0) + std::string(16, '\1'), true},
      {"a name ends at its zero", Number(1) + Block("ab\0cd"s), true, {"ab"}},
      {"negative count", Number(0x80000001) + Block("a"), false},
      {"more columns than names", Number(65534) + Block("a"), false},
      {"huge name", Number(1) + Number(4000000000) + "a", false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    DataTable table;
    // The table starts out full, so names or rows left over from an earlier load would show.
    table.Load(TestFile(Example.Text()).Path());
    EXPECT_EQ(table.Load(TestFile(c.bytes).Path()), c.loads);
    EXPECT_EQ(table.ColumnNames(), c.names);
    EXPECT_EQ(RowsOf(table), c.rows);
  }
  EXPECT_FALSE(DataTable().Load(testing::TempDir()));
  EXPECT_FALSE(DataTable().Load("no such file"));
}

}  // namespace
