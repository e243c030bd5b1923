// The scene analysis without its node, for settings that no node uses.

#include "SceneAnalysis/SceneAnalyzer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <string>

#include "SensorUtilities/Files/TestFolder.h"
#include "TestCamera.h"

namespace {

using namespace Simulation;

// Runs SceneAnalyzer directly on the depth node of a simulated camera, with settings made in code.
// An analyzer is initialised once and updated after each frame shown; its labels are then compared
// through Equal, which looks at length and values but not at width and height. One test runs two
// analyzers in step, the other reads the files that an analyzer leaves behind.
bool Equal(ConstMap a, ConstMap b) {
  return std::equal(a.Data(), a.Data() + a.Count(), b.Data(), b.Data() + b.Count());
}

// The vectorised and the plain kernels are two builds of the same source.
TEST(SceneAnalyzerTest, GivesTheSameLabelsWithBothKindsOfKernels) {
  for (int resolution : {1, 2}) {
    Scene scene;
    scene.sensor.noise = 0.7f;
    Person ann(-2200, 2200), bob(2200, 3000);
    ann.Wait(30).WalkTo(600, 2200);
    bob.Wait(30).WalkTo(-600, 3000);
    scene.people = {ann, bob};
    TestCamera camera(scene.camera);
    SceneAnalyzer analyzers[2];
    // The flag doubles as the index: analyzers[0] runs without SSE and analyzers[1] with it.
    for (bool useSSE : {false, true}) {
      SceneAnalyzerSettings settings;
      settings.useSSE = useSSE;
      settings.analysisResolution = resolution;
      ASSERT_TRUE(analyzers[useSSE].Init(camera.depth, settings));
    }
    int framesWithBoth = 0;
    for (int i = 0; i < ann.Length(); ++i) {
      camera.Show(scene.Render(i));
      for (SceneAnalyzer& analyzer : analyzers)
        analyzer.Update();
      ASSERT_TRUE(Equal(analyzers[0].Labels().GetLevel(VGA), analyzers[1].Labels().GetLevel(VGA))) << "frame " << i;
      // Counts the frames with a second user, so that the comparison cannot pass on an almost
      // empty room.
      framesWithBoth += analyzers[0].Users().GetUser(2).alive;
    }
    EXPECT_GT(framesWithBoth, 30);
  }
}

TEST(SceneAnalyzerTest, WritesDownWhatTheSettingsAskFor) {
  const TestFolder folder;
  Scene scene;
  scene.people = {Person(-2200, 2600)};
  scene.people[0].Wait(10).WalkTo(0, 2600);
  TestCamera camera(scene.camera);
  SceneAnalyzerSettings settings;
  settings.profileEnabled = settings.testEnabled = settings.bitExactEnabled = true;
  settings.testFirstFrame = 60;
  settings.testLastFrame = 61;
  // Outlives the analyzer, which ends with the inner block, before its files are read back.
  Array2D<uint16_t> labels;
  {
    SceneAnalyzer analyzer;
    ASSERT_TRUE(analyzer.Init(camera.depth, settings));
    for (int i = 0; i < 65; ++i) {
      const Frame& frame = scene.Render(i);
      camera.Show(frame);
      // The frame with id 61 is updated and recorded with a point in one call, the others are just
      // updated; no frame gets both calls.
      if (frame.id != 61) {
        analyzer.Update();
        continue;
      }
      analyzer.UpdateAndRecord({{0, 0}});
      const ConstMap map = analyzer.Labels().GetLevel(settings.recordResolution);
      labels.Resize(map.Height(), map.Width());
      std::copy_n(map.Data(), map.Count(), labels.Data());
    }
  }

  SAOutput recording;
  ASSERT_TRUE(recording.Play(".sa/SENSOR.oni..sa"));
  // After 61 reads the recording stands at the frame whose labels were kept, the last of the test
  // range. More frames were shown, but the next read finds none.
  for (int i = 0; i < 61; ++i)
    ASSERT_TRUE(recording.ReadFrame());
  EXPECT_THAT(labels, testing::Contains(1));
  EXPECT_TRUE(Equal(recording.Labels(), labels));
  EXPECT_GT(recording.Floor()[2], 0);
  EXPECT_FALSE(recording.ReadFrame()) << "after the last frame of test mode";

  EXPECT_EQ(folder.Read(".point"), "2\n61 0 0 \n");
  const std::string text = folder.Read("SENSOR.oni.bitExact");
  EXPECT_EQ(text.rfind("Frame 60\nLabels:\n0 0 ", 0), 0u);
  for (const char* part : {"\nFrame 61\nLabels:\n", "\nBg:\n", "\nFloor Normal:", "\nFloor pixels:\n", "\nCC #1\n",
                           "\nUser 1:\nalive=1\n", "\nccs:\n"})
    EXPECT_NE(text.find(part), std::string::npos) << part;
  EXPECT_EQ(text.find("Frame 62"), std::string::npos);

  for (const char* name :
       {"SAoverallProf.csv", "farfieldProf.csv", "segmentationProf.csv", "motionProf.csv", "floorProf.csv"}) {
    std::ifstream profile(name);
    int rows = 0;
    for (std::string line; std::getline(profile, line);)
      ++rows;
    // The profiles go on beyond the test range: a row for each of the 65 frames and one more.
    EXPECT_EQ(rows, 1 + 65) << name;
  }
}

}  // namespace
