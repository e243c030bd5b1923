/*
 * Compares the grid samples of a simulated person with a direct count on the label map, then
 * checks the setting that keeps only points above the center of mass.
 */
#include "Research/NewFeatureExtraction/Pose/DepthSamples.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

namespace {

TEST(DepthSamplesTest, TheGridHasEveryFourthPixelOfTheUser) {
  TestTrackerScene test{Simulation::Person(0, 3000).Take(Simulation::Psi(), 30)};
  const TrackerFrame frame = test.Show(25);
  std::size_t expected = 0;
  // Counting from pixel 0 over the whole map matches the sampler, whose grid does not depend on
  // the user's box.
  const ConstMap labels = frame.levels[QQVGA].labels;
  for (int y = 0; y < labels.Height(); y += 4)
    for (int x = 0; x < labels.Width(); x += 4)
      expected += labels(x, y) == TestTrackerScene::UserId;

  std::vector<Vector3DFP> samples;
  BuildDepthMapPointSamples(frame, {}, {}, samples);
  EXPECT_EQ(samples.size(), expected);

  BuildDepthMapPointSamples(frame, {}, {.depthMapPointSamplesAboveCOMOnly = true}, samples);
  // Without a minimum number, an empty result would pass the loop below.
  EXPECT_GT(samples.size(), expected / 3);
  for (const Vector3DFP& sample : samples)
    EXPECT_GE(sample.Y, frame.user.com.Y);
}

}  // namespace
