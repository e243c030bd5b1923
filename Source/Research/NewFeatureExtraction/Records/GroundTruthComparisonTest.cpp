/*
 * Checks the lines that GroundTruthComparison appends, against a dump with simple lengths for each
 * frame. The fixture writes the dump, and each test compares the whole output file, so an extra
 * line would fail it as well.
 */
#include "Research/NewFeatureExtraction/Records/GroundTruthComparison.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Research/NewFeatureExtraction/Records/TestTable.h"
#include "SensorUtilities/Files/TestFolder.h"

namespace {

constexpr int User = 2;

class GroundTruthComparisonTest : public testing::Test {
protected:
  // Frames 0 to 49. The shoulders are 300 + frame apart, the forearms 250 - frame long on average; frame 12 is missing
  // and 13 has no width.
  GroundTruthComparisonTest() {
    TestTable dump = TestTable::OfArms();
    for (double frame = 0; frame < 50; ++frame) {
      // The width that is not a number must keep frame 13 out of the truth.
      const double width = frame == 13 ? NAN : 300 + frame;
      if (frame != 12)
        dump.rows.push_back(
            {User, frame, 0, 0, 0, width, 0, 0, 0, 0, 0, 9, 0, 0, 0, 240 - frame, 0, 9, 0, 260 - frame});
    }
    folder.Write("truth/walk.truth.out", dump.Binary());
    body.shoulderWidth = 320.5f;
    body.shoulderWidthStd = 4;
    body.height = 1750;
    body.heightStd = 12;
    body.lowerArmLength = 297.5f;
  }

  // The class can't be copied, so the braces build the result in place.
  GroundTruthComparison Compare(int userId = User) const { return {"truth", "rec/walk.oni", userId, body}; }
  GroundTruthComparison::Measurement InFrame(int frame) const { return {7, frame, {-10, 20, 3000}, body}; }
  static std::string Line(int frame, const std::string& truth) {
    return "\nrec/walk.oni 7 " + std::to_string(frame) + " -10 20 3000 320.5 4 1750 12 297.5 " + truth;
  }
  std::string Output() const { return folder.Read("calibrationOutput.txt"); }

  const TestFolder folder;
  BodyParameters body;
};

TEST_F(GroundTruthComparisonTest, AppendsTheMediansOfTheLastFramesOnce) {
  struct Case {
    int frame;
    const char* truth;
    int user = User;
  };
  // Frame 49 compares frames 19 to 49, whose middle is 34: 300 + 34 = 334 and 250 - 34 = 216.
  // Frame 40 has only 29 frames from 10 to 40, and the one at index 14 is 26: 326 and 224. For
  // frame 50 the truth has no last frame, and the other user has no truth at all.
  const Case cases[] = {
      {49, "334 216"}, {40, "326 224"},  // with the gap
      {42, "0"},                         // the first frame is missing,
      {43, "0"},                         // is not finite,
      {30, "0"},                         // or is frame 0
      {50, "0"},       {49, "0", User + 1},
  };
  std::string expected;
  for (const Case& c : cases) {
    GroundTruthComparison comparison = Compare(c.user);
    comparison.Note(InFrame(c.frame));
    comparison.WriteGroundTruthSummary();
    expected += Line(c.frame, c.truth);
    ASSERT_EQ(Output(), expected);
    // After the line is written, neither a new measurement nor the destructor at the end of the
    // pass may add another.
    comparison.Note(InFrame(99));
    comparison.GiveUpAfterLastFrame();
    comparison.WriteGroundTruthSummary();
  }
  EXPECT_EQ(Output(), expected);
}

TEST_F(GroundTruthComparisonTest, GivesUpOnlyWhenThereIsATruthAndItHasEnded) {
  {
    // The inner block ends before the output is read, so the destructors have run by then.
    GroundTruthComparison known = Compare(), unknown = Compare(User + 1);
    for (const int frame : {49, 50, 51}) {
      for (GroundTruthComparison* comparison : {&known, &unknown}) {
        comparison->Note(InFrame(frame));
        comparison->GiveUpAfterLastFrame();
      }
    }
  }
  // The known user gives up at frame 50, the first that reaches m_maxFrame. The unknown one never
  // does, and its destructor writes the summary for 51.
  EXPECT_EQ(Output(), "\nrec/walk.oni No calibration found, current frame=50, m_maxFrame=50" + Line(51, "0"));
}

}  // namespace
