#include "SceneAnalysis/ScenePointsSource.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <sstream>

#include "SensorUtilities/Files/TestFile.h"

// For the messages of failing tests.
static void PrintTo(const ScenePoint& point, std::ostream* out) {
  *out << '(' << point.x << ", " << point.y << ')';
}

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

class ScenePointsSourceTest : public testing::Test {
protected:
  void Load(std::string_view text) {
    m_file.Write(text);
    m_source.Init(Recording(), 160, 120);
  }
  std::string Recording() const { return m_file.Path().substr(0, m_file.Path().size() - 6); }

  TestFile m_file{"", ".point"};
  ScenePointsSource m_source;
};

TEST_F(ScenePointsSourceTest, ScalesThePointsOfFinerPictures) {
  Load("0\n12 320 240 100 200 \n");
  EXPECT_THAT(m_source.GetLatestPoints(12), ElementsAre(ScenePoint{80, 60}, ScenePoint{25, 50}));
}

TEST_F(ScenePointsSourceTest, LeavesOutWhatIsNoPointOfThePicture) {
  Load(
      "-2147483648\n"
      "11\n"
      "12 7\n"
      "13 7 \n"
      "14 640 0 -4 4 99999999999 1 8 479\n"
      "15 80 480\n");
  EXPECT_THAT(m_source.GetFramePoints(11), IsEmpty());
  EXPECT_THAT(m_source.GetFramePoints(12), IsEmpty()) << "a column alone";
  EXPECT_THAT(m_source.GetFramePoints(13), ElementsAre(ScenePoint{1, 0})) << "a column and an empty row";
  EXPECT_THAT(m_source.GetFramePoints(14), ElementsAre(ScenePoint{2, 119})) << "the only one in the picture";
  EXPECT_THAT(m_source.GetFramePoints(15), IsEmpty());
}

TEST_F(ScenePointsSourceTest, FindsThePointsOfAFrame) {
  Load("2\n5 1 1 2 2 3 3 \n6 50 50 \n9 1 1 2 2 3 3 4 4 \n30 1 1 2 2 \n");
  EXPECT_THAT(m_source.GetFramePoints(6), SizeIs(1));
  EXPECT_THAT(m_source.GetFramePoints(9), IsEmpty()) << "several points are no person";
  const struct {
    int frame;
    std::size_t points;
  } latest[] = {{3, 0}, {5, 3}, {8, 1}, {9, 4}, {12, 4}, {30, 2}, {99, 2}};
  for (const auto& [frame, points] : latest)
    EXPECT_THAT(m_source.GetLatestPoints(frame), SizeIs(points)) << "frame " << frame;
}

TEST_F(ScenePointsSourceTest, KeepsPointsBesideARecordingThatHasNone) {
  std::remove(m_file.Path().c_str());
  m_source.Init(Recording(), 160, 120);
  m_source.RecordPoints(16, {});
  m_source.RecordPoints(17, {{40, 61}});
  m_source.RecordPoints(18, {{1, 2}, {3, 4}});
  EXPECT_THAT(m_source.GetFramePoints(17), ElementsAre(ScenePoint{40, 61}));

  std::stringstream text;
  text << std::ifstream(m_file.Path()).rdbuf();
  EXPECT_EQ(text.str(), "2\n17 40 61 \n18 1 2 3 4 \n");

  ScenePointsSource coarser;
  coarser.Init(Recording(), 80, 60);
  EXPECT_FALSE(coarser.IsRecording());
  EXPECT_THAT(coarser.GetFramePoints(17), ElementsAre(ScenePoint{20, 30}));
}

}  // namespace
