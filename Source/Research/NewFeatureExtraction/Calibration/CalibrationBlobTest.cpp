/*
 * Writes a small calibration, checks its words against fixed positions, and reads it back whole,
 * cut short and with single words replaced. The positions are computed from the sizes of the
 * sample, so they hold only for what SmallCalibration builds.
 */
#include "Research/NewFeatureExtraction/Calibration/CalibrationBlob.h"

#include <gtest/gtest.h>

#include <bit>
#include <cstring>
#include <limits>
#include <numeric>

#include "Research/NewFeatureExtraction/Model/ClosestPoints.h"

namespace {

// The three sides of the grid differ, so that swapped axes show.
constexpr int Slices = 3, Points = 8, Cells = 2 * 3 * 4;

// Where things are, in words.
constexpr int TorsoAt = 24;
// Four words lead the torso, then come three arrays of radii, each with its count, and the
// exponent: 24 + 4 + 12 + 1 = 41.
constexpr int PointCountAt = TorsoAt + 4 + 3 * (Slices + 1) + 1;
constexpr int SurfaceAt = PointCountAt + 1 + 3 * Points;
// The surface has 19 words before its distances, which therefore start at 66 + 19 = 85.
constexpr int DistancesAt = SurfaceAt + 19;

CalibrationData SmallCalibration() {
  CalibrationData calibration;
  calibration.body.SetFromHeight(1700);
  TorsoModel& torso = calibration.torsoModel;
  torso.SetSliceCount(Slices, -210, 240);
  torso.slices = {{150, 90, 100}, {160, 95, 105}, {170, 80, 110}};
  torso.ComputeBounds();
  torso.ComputePointSamples(2, Points / 2);
  torso.surface.ResizeGrid(CellGrid({-256, -300, -200, 256, 300, 200}, {2, 3, 4}));
  // The distances run from -10 to 13, each different and with both signs.
  std::iota(torso.surface.Distances().begin(), torso.surface.Distances().end(), -10);
  torso.surface.ComputeNormals();
  // Comes after the normals, in the order in which the reader derives them, so that both sides can
  // be compared.
  RefineClosestPoints(torso);
  calibration.valid = torso.valid = true;
  return calibration;
}

int32_t WordAt(const std::string& blob, int index) {
  int32_t word;
  std::memcpy(&word, &blob[4 * index], 4);
  return word;
}

int32_t Bits(float value) {
  return std::bit_cast<int32_t>(value);
}

TEST(CalibrationBlobTest, HasTheLayoutThatStoredFilesRelyOn) {
  const std::string blob = *WriteCalibrationBlob(SmallCalibration());
  // The 208 bytes are 52 words that do not depend on the sizes: 24 for the version and the body, 9
  // for the torso and 19 for the surface.
  EXPECT_EQ(blob.size(), 208u + 12 * Slices + 12 * Points + 4 * Cells);
  // The cells are 512 / 2 = 256 mm wide, and 1 / 256 with 16 fraction bits is 65536 / 256. The
  // second distance is -10 + 1 = -9.
  const std::pair<int, int32_t> words[] = {
      {0, 2},
      {1, Bits(1700)},
      {17, Bits(0.7f)},
      {TorsoAt, 2},
      {TorsoAt + 1, Bits(-210)},
      {TorsoAt + 3, Slices},
      {TorsoAt + 6, Bits(160)},
      {TorsoAt + 9, Bits(90)},
      {PointCountAt - 1, Bits(3)},
      {PointCountAt, Points},
      {SurfaceAt, 2},
      {SurfaceAt + 4, Bits(256)},
      {SurfaceAt + 9, 4},
      {SurfaceAt + 10, 65536 / 256},
      {SurfaceAt + 13, 16},
      {SurfaceAt + 17, 3},
      {DistancesAt + 1, -9},
  };
  for (const auto& [index, word] : words)
    EXPECT_EQ(WordAt(blob, index), word) << index;
}

TEST(CalibrationBlobTest, GivesBackTheCalibrationWithAllThatIsDerived) {
  CalibrationData saved = SmallCalibration();
  const std::string blob = *WriteCalibrationBlob(saved);
  BodyParameters configured;
  // This width is not in the blob, so it can only come from the configured body.
  saved.body.defaultTorsoWidth = configured.defaultTorsoWidth = 333;

  // The bytes after the blob must not matter.
  const std::optional<CalibrationData> loaded = ReadCalibrationBlob(blob + "more", configured);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(WriteCalibrationBlob(*loaded), blob);
  EXPECT_EQ(loaded->body, saved.body);
  const TorsoModel &torso = loaded->torsoModel, &savedTorso = saved.torsoModel;
  // Three slices share the 450 mm from -210 to 240.
  EXPECT_EQ(torso.sliceSpacing, 150);
  EXPECT_EQ(torso.boundingBox, savedTorso.boundingBox);
  EXPECT_EQ(torso.pointSamplesFP, savedTorso.pointSamplesFP);
  for (int cell = 0; cell < Cells; ++cell)
    EXPECT_EQ(torso.surface.ClosestPoint(cell), savedTorso.surface.ClosestPoint(cell));
}

TEST(CalibrationBlobTest, OnlyAValidCalibrationIsWritten) {
  CalibrationData withoutTorso = SmallCalibration(), unfinished = SmallCalibration();
  // Each of the two has just one flag cleared, so that either flag is shown to count.
  withoutTorso.torsoModel.valid = unfinished.valid = false;
  EXPECT_FALSE(WriteCalibrationBlob(withoutTorso));
  EXPECT_FALSE(WriteCalibrationBlob(unfinished));
}

TEST(CalibrationBlobTest, IsRefusedWhenCutAnywhere) {
  const std::string blob = *WriteCalibrationBlob(SmallCalibration());
  // Covers cuts within a word as well as between two.
  for (std::size_t size = 0; size < blob.size(); ++size)
    EXPECT_FALSE(ReadCalibrationBlob(blob.substr(0, size), {})) << size;
}

TEST(CalibrationBlobTest, IsRefusedWhenItHoldsWhatNoBodyHas) {
  constexpr int32_t Huge = std::numeric_limits<int32_t>::max();
  const int32_t notANumber = Bits(std::numeric_limits<float>::quiet_NaN());
  struct Case {
    const char* name;
    // Some cases change both copies of a count, so that they agree and the blob is refused for the
    // value itself and not for the mismatch.
    std::vector<int> places;
    int32_t word;
  };
  // The tiny cells come from a box between -256 and -255, just 1 mm for two cells. A side of 500
  // asks for 500 * 3 * 4 = 6000 distances where 24 are stored. The last case is one step beyond
  // the largest distance.
  const Case cases[] = {
      {"version", {0}, 1},
      {"torso's version", {TorsoAt}, 3},
      {"surface's version", {SurfaceAt}, 0},
      {"height", {1}, Bits(3001)},
      {"spread", {2}, notANumber},
      {"arm", {6}, Bits(0)},
      {"negative slice count", {TorsoAt + 3}, -1},
      {"huge slice count", {TorsoAt + 3, TorsoAt + 4}, Huge},
      {"radius count", {TorsoAt + 8}, Slices + 1},
      {"radius", {TorsoAt + 5}, Bits(std::numeric_limits<float>::infinity())},
      {"huge point count", {PointCountAt}, Huge},
      {"point", {PointCountAt + 2}, notANumber},
      {"grid's corner", {SurfaceAt + 1}, notANumber},
      {"tiny cells", {SurfaceAt + 4}, Bits(-255)},
      {"empty grid", {SurfaceAt + 7, SurfaceAt + 16}, 0},
      {"more cells than bytes", {SurfaceAt + 7, SurfaceAt + 16}, 500},
      {"two sizes of the grid", {SurfaceAt + 16}, 1},
      {"distance", {DistancesAt + 5}, -46341},
  };
  for (const Case& c : cases) {
    // Each case starts from a fresh blob, so only its own words are wrong.
    std::string blob = *WriteCalibrationBlob(SmallCalibration());
    for (const int place : c.places)
      std::memcpy(&blob[4 * place], &c.word, 4);
    EXPECT_FALSE(ReadCalibrationBlob(blob, {})) << c.name;
  }
}

}  // namespace
