/*
 * Checks MotionCaptureData with small texts written to one file, and the rotation against a turn
 * worked out step by step. The fixture's Read returns the success of ReadFile and keeps what it
 * printed. The same data object is read into repeatedly, so leftovers of an earlier read would
 * show.
 */
#include "Research/NewFeatureExtraction/Records/MotionCaptureData.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "SensorUtilities/Files/TestFile.h"

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::FieldsAre;
using testing::Pointwise;
using Triple = MotionCaptureSettings::Triple;
using enum MocapMarker::Type;

const std::string Header = "TimeStamp FrameNumber Hand.X Hand.Y Hand.Z Hand.RotX Hand.RotY Hand.RotZ\n";

class MotionCaptureDataTest : public testing::Test {
protected:
  bool Read(const std::string& text) {
    file.Write(text);
    testing::internal::CaptureStdout();
    const bool success = data.ReadFile(file.Path());
    printed = testing::internal::GetCapturedStdout();
    return success;
  }

  const TestFile file;
  MotionCaptureData data;
  std::string printed;
};

TEST_F(MotionCaptureDataTest, ReadsMarkersAndFramesAndTellsOfThem) {
  // The extra words and the carriage return must be skipped, and the last line has no line end.
  // Only frame 1000 is a multiple of 1000 and gets a progress line.
  ASSERT_TRUE(Read(Header + "0.0083 1000 1 2 3 4 5 6 and more\r\n0.5 1001 7 8 9 10 11 12"));
  EXPECT_THAT(data.Markers(), ElementsAre(MocapMarker{"Hand", Position}, MocapMarker{"HandRot", Rotation}));
  EXPECT_THAT(data.Frames(), ElementsAre(FieldsAre(0.0083, 1000, ElementsAre(Triple{1, 2, 3}, Triple{4, 5, 6})),
                                         FieldsAre(0.5, 1001, ElementsAre(Triple{7, 8, 9}, Triple{10, 11, 12}))));
  EXPECT_EQ(printed, "Reading mocap data from " + file.Path() +
                         "\nRead 2 markers:\n0: 'Hand' type=0\n1: 'HandRot' type=2\nGot frame 1000\n");

  // The small s in "Timestamp" makes the header wrong, and the markers of the read before must be
  // gone.
  EXPECT_FALSE(Read("Timestamp FrameNumber\n1 1"));
  EXPECT_TRUE(data.Markers().empty() && data.Frames().empty());
}

TEST_F(MotionCaptureDataTest, AShortLineBorrowsFromTheNextAndAWordEndsTheFrames) {
  // B has two columns only and makes no marker. Frame 1 takes the 9 from the next line, whose rest
  // is skipped, so frame 2 never appears. Frame 3 stops at the word but stays, and frame 4 is not
  // reached.
  ASSERT_TRUE(Read("TimeStamp FrameNumber A.X A.Y A.Z B.X B.Y\n1 1 7 8\n9 2 0 0 0\n3 3 5 gap 6\n4 4 1 1 1\n"));
  EXPECT_THAT(data.Frames(), ElementsAre(FieldsAre(1, 1, ElementsAre(Triple{7, 8, 9})),
                                         FieldsAre(3, 3, ElementsAre(Triple{5, 0, 0}))));
}

TEST_F(MotionCaptureDataTest, DropsMarkersBeyondItsLimit) {
  std::string header = "TimeStamp FrameNumber", values;
  // The 280 dropped markers take 20 characters each, 5600 in a line. That is more than the 4096
  // that are skipped at a line's end, so they must be read as values for the second frame to start
  // correctly.
  for (int marker = 0; marker < 400; ++marker) {
    header += " M.X M.Y M.Z";
    values += " 1.00000 2.00000 " + std::to_string(marker);
  }
  ASSERT_TRUE(Read(header + "\n0 1" + values + "\n0 2" + values));
  EXPECT_EQ(data.Markers().size(), 120u);
  ASSERT_EQ(data.Frames().size(), 2u);
  EXPECT_EQ(data.Frames()[1].frameNumber, 2);
  EXPECT_EQ(data.Frames()[1].markers.back(), (Triple{1, 2, 119}));
}

TEST_F(MotionCaptureDataTest, OnlyTheLastMarkersNameChangesWhatIsRead) {
  const TestFile ini(
      "[MotionCaptureData]\nViconFrameRate=100\nTimeOffset=0.25\nLastMarkerName=Hand\nTranslation=1 2 3\n"
      "UnitsScale=10\nXYZRotationRad=0.5\n");
  data.ReadINIParams(ini.Path());
  EXPECT_THAT(data.Settings(), FieldsAre(100, 0.25, "Hand", Triple{1, 2, 3}, 10, Triple{0.5, 0, 0}));
  // The values come out as written, despite the scale, translation and rotation, and the columns
  // of "HandRot" are left out.
  ASSERT_TRUE(Read(Header + "0 1 1 2 3 4 5 6\n"));
  EXPECT_THAT(data.Frames(), ElementsAre(FieldsAre(0, 1, ElementsAre(Triple{1, 2, 3}))));

  data.ReadINIParams("");
  EXPECT_THAT(data.Settings(), FieldsAre(120, 0, "", Triple{}, 1000, Triple{}));
}

TEST(MotionCaptureSettingsTest, EachRowOfTheRotationIsAnAxisTurnedAboutXThenYThenZ) {
  MotionCaptureSettings settings;
  settings.XYZRotationRad = {0.3, -0.7, 1.9};
  for (int row = 0; row < 3; ++row) {
    Triple axis{};
    axis[row] = 1;
    for (int about = 0; about < 3; ++about) {
      // The two other axes follow in cyclic order, so about y (1) u is z and v is x. This keeps
      // the sense of the turn the same for all three.
      const double angle = settings.XYZRotationRad[about], u = axis[(about + 1) % 3], v = axis[(about + 2) % 3];
      axis[(about + 1) % 3] = u * std::cos(angle) - v * std::sin(angle);
      axis[(about + 2) % 3] = u * std::sin(angle) + v * std::cos(angle);
    }
    EXPECT_THAT(settings.Rotation()[row], Pointwise(DoubleNear(1e-12), axis));
  }
}

}  // namespace
