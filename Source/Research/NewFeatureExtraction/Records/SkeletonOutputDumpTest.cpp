/*
 * Loads small tables, binary and as text, and checks which rows become a user's frames, when a
 * warning appears and when a joint has a position. FindUser yields pairs of frame and row; the row
 * counts from 0 in the loaded table and includes the rows that were left out.
 */
#include "Research/NewFeatureExtraction/Records/SkeletonOutputDump.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "Research/NewFeatureExtraction/Records/TestTable.h"
#include "SensorUtilities/Files/TestFile.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

using testing::ElementsAre;
using testing::FieldsAre;
using testing::IsEmpty;

TEST(SkeletonOutputDumpTest, FindsEachUsersRowsWithRisingFrames) {
  // Fractions are cut off: row 3 with 7.9 and 3.9 is frame 7 of user 3, so row 4 repeats that
  // frame and is left out, as is the fall to 6 after it. A frame of 1000000 is still taken, one
  // more is not.
  const TestTable table{{"Frame", "UserID"},
                        {{-1, 3},
                         {5, 3},
                         {0, 2},
                         {7.9, 3.9},
                         {7, 3},
                         {6, 3},
                         {NAN, 3},
                         {1e6 + 1, 3},
                         {1e6, 3},
                         {1, NAN},
                         {1, INFINITY},
                         {1, 1e6 + 1}}};
  SkeletonOutputDump dump;
  ASSERT_TRUE(dump.Load(TestFile(table.Binary()).Path()));
  EXPECT_THAT(dump.FindUser(3), ElementsAre(FieldsAre(5, 1), FieldsAre(7, 3), FieldsAre(1000000, 8)));
  EXPECT_THAT(dump.FindUser(2), ElementsAre(FieldsAre(0, 2)));
  EXPECT_TRUE(dump.FindUser(1000001).empty());

  // The same dump is loaded again, so the users of the earlier table must be gone.
  ASSERT_TRUE(dump.Load(TestFile("UserID Time\n3 1").Path()));
  EXPECT_TRUE(dump.FindUser(3).empty());
}

TEST(SkeletonOutputDumpTest, WarnsOnceOfRowsWithoutAUserUnlessTheyAreBlank) {
  const auto warningsOf = [](const TestFile& file) {
    SkeletonOutputDump dump;
    testing::internal::CaptureStderr();
    dump.Load(file.Path());
    EXPECT_TRUE(dump.FindUser(0).empty());
    return testing::internal::GetCapturedStderr();
  };
  EXPECT_THAT(warningsOf(TestFile("UserID Frame\n0 0\n1 1")), IsEmpty());
  // The first two rows hold data without a user above 0 and share one warning; "0 0" counts as
  // blank.
  const TestFile file("UserID Frame\n0 1\n-2 2\n0 0");
  EXPECT_EQ(
      warningsOf(file),
      "Warning: Found row(s) with UserID==0.  Ignored because we assume ID>0.\n-------: In file " + file.Path() + "\n");
}

TEST(SkeletonOutputDumpTest, AJointNeedsThreeColumns) {
  SkeletonOutputDump dump;
  ASSERT_TRUE(dump.Load(TestFile("Head.Pos Head.Pos Head.Pos Torso.Pos Torso.Pos\n1 2 3 4 5\n6 7 8 9 10").Path()));
  EXPECT_EQ(dump.Position(1, "Head"), (XnPoint3D{6, 7, 8}));
  EXPECT_EQ(dump.Position(0, "Torso"), (XnPoint3D{0, 0, 0}));
  EXPECT_EQ(dump.Position(0, "LHip"), (XnPoint3D{0, 0, 0}));
}

}  // namespace
