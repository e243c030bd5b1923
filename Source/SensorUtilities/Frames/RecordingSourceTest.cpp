/*
 * Checks the path helpers on plain strings, then records one simulated frame and plays it back to
 * see that the context, and a store initialised on a node of it, report the same file.
 */
#include "SensorUtilities/Frames/RecordingSource.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Files/TestFile.h"
#include "SensorUtilities/Frames/SensorDataStore.h"
#include "Simulation/Scene/MockDepth.h"

namespace {

TEST(RecordingSourceTest, SplitsPaths) {
  const struct {
    const char* path;
    // Dots in a directory's name must not count as an extension, so two cases have one there and
    // none in the file name.
    const char* fileName;
    const char* withoutExtension;
  } cases[] = {
      {"/data/walk.oni", "walk.oni", "/data/walk"},
      {"C:\\data\\walk.two.oni", "walk.two.oni", "C:\\data\\walk.two"},
      {"/data.old/walk", "walk", "/data.old/walk"},
      {"C:\\data.old\\walk", "walk", "C:\\data.old\\walk"},
      {"walk", "walk", "walk"},
      {"", "", ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(c.fileName, FileNameOf(c.path));
    EXPECT_EQ(c.withoutExtension, SplitPath(c.path));
  }
}

TEST(RecordingSourceTest, JoinsPathsWithOneSlash) {
  EXPECT_EQ("data/walk", JoinPath("data", "walk"));
  EXPECT_EQ("data/walk", JoinPath("data/", "walk"));
  EXPECT_EQ("C:\\walk", JoinPath("C:\\", "walk"));
  EXPECT_EQ("walk", JoinPath("", "walk"));
}

TEST(RecordingSourceTest, IsTheFileThatTheContextPlays) {
  xn::Context& context = MockDepth::Context();
  const TestFile file({}, ".oni");
  MockDepth camera(80, 60);
  camera.Feed(1, MockDepth::Flat(80, 60, 1000));
  {
    // The recorder lives in its own block, so that it has let go of the file before the context
    // opens it for playing.
    xn::Recorder recorder;
    ASSERT_EQ(XN_STATUS_OK, recorder.Create(context));
    ASSERT_EQ(XN_STATUS_OK, recorder.SetDestination(XN_RECORD_MEDIUM_FILE, file.Path().c_str()));
    ASSERT_EQ(XN_STATUS_OK, recorder.AddNodeToRecording(camera.Node(), XN_CODEC_UNCOMPRESSED));
    ASSERT_EQ(XN_STATUS_OK, recorder.Record());
  }
  // Recording into a file does not make it the source; the answer stays empty until a player opens
  // it.
  EXPECT_EQ("", GetRecordingSource(context));
  xn::Player player;
  ASSERT_EQ(XN_STATUS_OK, context.OpenFileRecording(file.Path().c_str(), player));
  EXPECT_EQ(file.Path(), GetRecordingSource(context));

  SensorDataStore store;
  ASSERT_TRUE(store.Init(camera.Node(), 0, 20));
  EXPECT_EQ(file.Path(), store.RecordingSource());
  EXPECT_EQ(store.RecordingFileName(), store.RecordingBaseName() + ".oni");
}

}  // namespace
