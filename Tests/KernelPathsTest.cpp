// The vectorised and the plain kernels are two builds of the same source: they must not differ in a single label.

#include <gtest/gtest.h>

#include <algorithm>

#include "SceneAnalyzer.h"
#include "TestCamera.h"

namespace {

using namespace Simulation;

TEST(KernelPaths, SceneAnalysisGivesTheSameLabels) {
  constexpr int VGA = 4;
  for (int resolution : {1, 2}) {
    Scene scene;
    // Noise makes the depth uneven, so the two builds are compared on more than smooth surfaces.
    scene.sensor.noise = 0.7f;
    // The two walk past each other, and Ann at 2200 comes between the camera and Bob at 3000, so
    // people are also hidden and found again.
    Person ann(-2200, 2200), bob(2200, 3000);
    ann.Wait(30).WalkTo(600, 2200);
    bob.Wait(30).WalkTo(-600, 3000);
    scene.people = {ann, bob};
    TestCamera camera(scene.camera);
    SceneAnalyzer analyzers[2];
    // The bool is the index as well: analyzer 0 is the plain one and analyzer 1 the vectorised
    // one.
    for (bool useSSE : {false, true}) {
      SceneAnalyzerSettings settings;
      settings.useSSE = useSSE;
      settings.analysisResolution = resolution;
      ASSERT_TRUE(analyzers[useSSE].Init(camera.depth, settings));
    }
    int labelled = 0;
    for (int i = 0; i < ann.Length(); ++i) {
      camera.Show(scene.Render(i));
      for (SceneAnalyzer& analyzer : analyzers)
        analyzer.Update();
      const ConstMap plain = analyzers[0].Labels().GetLevel(VGA);
      const ConstMap vectorised = analyzers[1].Labels().GetLevel(VGA);
      ASSERT_TRUE(std::equal(plain.Data(), plain.Data() + plain.Count(), vectorised.Data())) << "frame " << i;
      // This counts the frames in which label 2 occurs anywhere. Two empty maps would be equal
      // too, so more than 30 such frames are needed for the comparison to mean something.
      labelled += std::find(plain.Data(), plain.Data() + plain.Count(), 2) != plain.Data() + plain.Count();
    }
    EXPECT_GT(labelled, 30);
  }
}

}  // namespace
