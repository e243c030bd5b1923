/*
 * Plays a recording of one sound and one broken frame through SKOutput.
 */
#include "Research/NewFeatureExtraction/Records/SKOutput.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Records/TestBytes.h"
#include "SensorUtilities/Files/TestFolder.h"

namespace {

using namespace TestBytes;

TEST(SKOutputTest, ReadsRecordsAndDoesNotTrustTheirCount) {
  const TestFolder folder;
  const std::string huge = Number(4000000000), item(48, '\0');
  // One record with id 9 and two items of 48 bytes, six doubles each. The huge number fills the
  // unused field.
  const std::string sound = Number(1) + Block(Number(1) + Number(9) + huge + Number(2) + item + item);
  // Promises 4000000000 records, but ends within the first.
  const std::string broken = Number(2) + Block(huge + Number(1));
  SKOutput skeletons;
  ASSERT_TRUE(skeletons.Play(folder.Write("skeletons", RecordingHeader("070211", "", 0, 2) + sound + broken)));
  EXPECT_TRUE(skeletons.ReadFrame());
  ASSERT_EQ(skeletons.Records().size(), 1u);
  EXPECT_EQ(skeletons.Records()[0].id, 9u);
  EXPECT_EQ(skeletons.Records()[0].items.size(), 2u);
  EXPECT_FALSE(skeletons.ReadFrame());
}

}  // namespace
