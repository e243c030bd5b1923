#include "SceneAnalysis/Records/AlgoOutput.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "SceneAnalysis/Records/SAOutput.h"
#include "SceneAnalysis/Records/TestBytes.h"
#include "SensorUtilities/Files/TestFolder.h"

namespace {

using namespace TestBytes;
using testing::ElementsAre;

class AlgoOutputTest : public testing::Test {
protected:
  const TestFolder folder;
  const std::string source = folder.Path("a.oni");
  Array2D<uint16_t> labels{2, 3, 7};
};

TEST_F(AlgoOutputTest, FilesAreNamedAfterTheRecording) {
  EXPECT_EQ(SAOutput().MakeFileName("rec/a.oni", "", true), "rec/.sa/a.oni..sa");
  EXPECT_EQ(SAOutput().MakeFileName("a.oni", "", true), ".sa/a.oni..sa");
  EXPECT_EQ(SAOutput().MakeFileName("out/a.oni", "ver1", false), "out/a.oni.ver1.sa");
}

TEST_F(AlgoOutputTest, WhatIsWrittenIsRead) {
  const std::string file = folder.Path(".sa/a.oni..sa");
  {
    SAOutput output;
    ASSERT_TRUE(output.WriteRecord(source, "", true, 3, 2));
    EXPECT_FALSE(output.WriteRecord(source, "", true, 3, 2)) << "must not end the first recording";
    output.WriteFrame(1, labels, {}, {});
    labels(0, 1) = 1;
    output.WriteFrame(4, labels, {0.5f, -1, 900}, {-1, 2, 3, 4, 5, 6});
  }
  SAOutput input;
  ASSERT_TRUE(input.Play(file));
  EXPECT_EQ(input.SourcePath(), source);
  ASSERT_TRUE(input.ReadFrame());
  EXPECT_TRUE(input.UsersBox().IsEmpty());
  ASSERT_TRUE(input.ReadFrame());
  EXPECT_EQ(input.FrameNumber(), 4u);
  EXPECT_THAT(input.Floor(), ElementsAre(0.5, -1, 900));
  EXPECT_THAT(input.Labels(), ElementsAre(7, 7, 7, 1, 7, 7));
  EXPECT_EQ(input.UsersBox(), (Box3D<int>{-1, 2, 3, 4, 5, 6}));
  EXPECT_FALSE(input.ReadFrame());
  input.Rewind();
  ASSERT_TRUE(input.ReadFrame());
  EXPECT_EQ(input.FrameNumber(), 1u);

  std::filesystem::resize_file(file, std::filesystem::file_size(file) - 1);
  SAOutput cutOff;
  ASSERT_TRUE(cutOff.Play(file));
  EXPECT_TRUE(cutOff.ReadFrame());
  EXPECT_FALSE(cutOff.ReadFrame());
}

TEST_F(AlgoOutputTest, RefusesWhatItCannotWrite) {
  SAOutput output;
  EXPECT_FALSE(output.WriteRecord("a.oni", "ver1", false, 3, 2)) << "no folder";
  EXPECT_FALSE(output.WriteRecord(folder.Path("none/a.oni"), "ver1", true, 3, 2));
  output.WriteFrame(1, labels, {}, {});
  EXPECT_FALSE(output.IsRecording());
  EXPECT_TRUE(output.WriteRecord(source, "ver1", true, 3, 2));
}

TEST_F(AlgoOutputTest, PlaysOnlyWhatHasItsHeader) {
  const uint32_t huge = 4000000000;
  EXPECT_TRUE(SAOutput().Play(folder.Write("sound", RecordingHeader("120611", "", 3, 2))));
  EXPECT_FALSE(SAOutput().Play(folder.Write("another kind", RecordingHeader("020511", "", 3, 2))));
  EXPECT_FALSE(SAOutput().Play(folder.Write("huge map", RecordingHeader("120611", "", huge, 2))));
  EXPECT_FALSE(SAOutput().Play(folder.Write("huge length", Number(huge))));
}

}  // namespace
