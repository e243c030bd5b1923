/*
 * Checks which capture file GroundTruth picks for an INI file and when it reads a new one. Each
 * capture is only a header whose single marker tells which file was read, so MarkerOf is enough to
 * identify it.
 */
#include "Research/NewFeatureExtraction/Records/GroundTruth.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Files/TestFolder.h"

namespace {

std::string CaptureOf(const std::string& marker) {
  return "TimeStamp FrameNumber " + marker + " y z\n";
}

// Answers the complaints.
std::string Load(GroundTruth& truth, const std::string& iniPath) {
  // The progress on the standard output is captured too, only to keep it out of the test's own
  // output.
  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  truth.Load(iniPath);
  testing::internal::GetCapturedStdout();
  return testing::internal::GetCapturedStderr();
}

std::string MarkerOf(const GroundTruth& truth) {
  const std::vector<MocapMarker>& markers = truth.MotionCapture().Markers();
  return markers.empty() ? "" : markers[0].name;
}

TEST(GroundTruthTest, FindsTheCaptureOfAnINIFile) {
  struct Case {
    const char* iniName;
    std::string key;
    const char* marker;
  };
  // The same name wins over the key and ignores case. The key is tried as written first, which
  // hides "rec/both.txt". An empty key also clears the candidate "rec/run.txt", so nothing is
  // reported.
  const Case cases[] = {
      {"rec/walk.Truth.INI", "MocapFilename=both.txt", "OfTheSameName"},
      {"rec/run.truth.ini", "MocapFilename=both.txt", "InTheCurrentFolder"},
      {"rec/walk.ini", "MocapFilename=only.txt", "BesideTheINIFile"},
      {"rec/walk.ini", "", ""},
      {"rec/run.truth.ini", "MocapFilename=", ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.iniName + (" " + c.key));
    const TestFolder folder;
    folder.Write("rec/walk.txt", CaptureOf("OfTheSameName"));
    folder.Write("both.txt", CaptureOf("InTheCurrentFolder"));
    folder.Write("rec/both.txt", CaptureOf("Hidden"));
    folder.Write("rec/only.txt", CaptureOf("BesideTheINIFile"));
    GroundTruth truth;
    EXPECT_EQ(Load(truth, folder.Write(c.iniName, "[GroundTruth]\n" + c.key + "\n")), "");
    EXPECT_EQ(MarkerOf(truth), c.marker);
  }
}

TEST(GroundTruthTest, KeepsItsCaptureUntilAnotherIsFound) {
  const TestFolder folder;
  GroundTruth truth;
  folder.Write("a.txt", CaptureOf("First"));
  // No INI file is written here: its name alone leads to "a.txt".
  Load(truth, "a.truth.ini");
  folder.Write("a.txt", CaptureOf("Changed"));
  // The name is the one already loaded, so the changed file is not read.
  Load(truth, "a.truth.ini");
  EXPECT_EQ(Load(truth, ""), "");
  EXPECT_EQ(Load(truth, "b.truth.ini"), "Mocap file b.txt not found\n");
  EXPECT_EQ(MarkerOf(truth), "First");

  // The failed attempt did not store the name, so the same INI path works once the file exists.
  folder.Write("b.txt", CaptureOf("Second"));
  Load(truth, "b.truth.ini");
  EXPECT_EQ(MarkerOf(truth), "Second");
}

}  // namespace
