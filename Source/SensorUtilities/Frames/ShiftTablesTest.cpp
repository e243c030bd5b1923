/*
 * Checks how ShiftTables reads a depth node's properties and converts between depth and shift.
 * Tests that need a complete camera take the node of a MockDepth, with two tables replaced in one
 * case, while the test of missing properties starts from a bare node and adds them one at a time.
 * Table lookups are compared with known values, and the float conversions with each other.
 */
#include "SensorUtilities/Frames/ShiftTables.h"

#include <gtest/gtest.h>

#include <functional>

#include "SensorUtilities/Reports/SensorError.h"
#include "Simulation/Scene/MockDepth.h"

namespace {

TEST(ShiftTablesTest, AnswersAnyValue) {
  MockDepth camera;
  const ShiftTables tables(camera.Node());
  EXPECT_EQ(10000, tables.MaxDepth());
  EXPECT_EQ(2048, tables.ShiftCount());
  EXPECT_EQ(916, tables.DepthToShift(2000));
  EXPECT_NEAR(2000, tables.ShiftToDepth(916), 10);
  // 70000 would become 4464, a valid depth, if it were cut to 16 bits.
  for (const int outside : {-1, 10001, 70000}) {
    EXPECT_EQ(0, tables.DepthToShift(outside));
    EXPECT_EQ(0, tables.ShiftToDepth(outside));
  }
}

// Each table's values are looked up in the other one and in tables by depth.
TEST(ShiftTablesTest, EntriesStayWithinTheOtherTable) {
  // Each entry points past the end of the other table: 10001 where the greatest depth is 10000,
  // and 65535 where the last shift is 2047. The answers must stop at those last indices.
  MockDepth camera;
  camera.SetTable("S2D", std::vector<uint16_t>(2048, 10001));
  camera.SetTable("D2S", std::vector<uint16_t>(10001, 65535));
  const ShiftTables tables(camera.Node());
  EXPECT_EQ(10000, tables.ShiftToDepth(1000));
  EXPECT_EQ(2047, tables.DepthToShift(1000));
}

TEST(ShiftTablesTest, SaysWhichPropertyIsMissing) {
  xn::MockDepthGenerator camera;
  ASSERT_EQ(XN_STATUS_OK, camera.Create(MockDepth::Context()));
  camera.SetIntProperty(XN_PROP_DEVICE_MAX_DEPTH, 9);
  const std::vector<uint16_t> table(10);
  // The size is in bytes: ten 16-bit entries, for the values 0 to 9.
  const auto setTable = [&](const char* name) { camera.SetGeneralProperty(name, 20, table.data()); };

  // Each message is expected before the step beside it runs, so the order must be that of the
  // constructor's checks. The zero plane distance comes twice because a value of 0 is refused like
  // a missing one.
  const std::pair<const char*, std::function<void()>> steps[] = {
      {"Couldn't get maxShift.", [&] { camera.SetIntProperty("MaxShift", 9); }},
      {"Couldn't get shift2Depth table.", [&] { setTable("S2D"); }},
      {"Couldn't get depth2Depth table.", [&] { setTable("D2S"); }},
      {"Couldn't load XN_MODULE_PROPERTY_ZERO_PLANE_DISTANCE.", [&] { camera.SetIntProperty("ZPD", 0); }},
      {"Couldn't load XN_MODULE_PROPERTY_ZERO_PLANE_DISTANCE.", [&] { camera.SetIntProperty("ZPD", 120); }},
      {"Couldn't load XN_MODULE_PROPERTY_ZERO_PLANE_PIXEL_SIZE.", [&] { camera.SetRealProperty("ZPPS", 0.1); }},
      {"Couldn't load XN_MODULE_PROPERTY_EMITTER_DCMOS_DISTANCE.", [&] { camera.SetRealProperty("LDDIS", 7.5); }},
  };
  for (const auto& [message, mend] : steps) {
    try {
      ShiftTables tables(camera);
      FAIL() << message;
    } catch (const SensorError& error) {
      EXPECT_STREQ(message, error.what());
    }
    // What is mended stays set, so the next round gets as far as the next property.
    mend();
  }
  EXPECT_NO_THROW(ShiftTables tables(camera));
}

TEST(ShiftTablesTest, ConvertsBetweenWholeValues) {
  MockDepth camera;
  const ShiftTables tables(camera.Node());
  // About 1089.4. The loop ends at 1000, below it, and one shift beyond it must answer 0.
  const float pole = 4 * 7.5f / 0.1042f + 801.5f;
  float previous = 0;
  for (float shift = 100; shift < 1050; shift += 50) {
    const float depth = tables.ShiftToDepthF(shift);
    EXPECT_GT(depth, previous);
    EXPECT_NEAR(shift - 0.5f, tables.DepthToShiftF(depth), 3) << "half a shift apart, more when close";
    previous = depth;
  }
  for (const float shift : {-1.0f, 0.0f, pole + 1, 5000.0f})
    EXPECT_EQ(0, tables.ShiftToDepthF(shift)) << shift;
  // 10 is a positive depth that has no shift either.
  for (const float depth : {-1.0f, 0.0f, 10.0f})
    EXPECT_EQ(0, tables.DepthToShiftF(depth)) << depth;
}

}  // namespace
