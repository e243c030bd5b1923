#include "SceneAnalysis/Records/AlgoOutput.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <sstream>

#include "SceneAnalysis/Records/BSOutput.h"
#include "SceneAnalysis/Records/SAOutput.h"
#include "SceneAnalysis/Records/SKOutput.h"

namespace {

using namespace std::string_literals;
using testing::ElementsAre;

class AlgoOutputTest : public testing::Test {
protected:
  AlgoOutputTest() { std::filesystem::create_directory(folder); }
  ~AlgoOutputTest() override { std::filesystem::remove_all(folder); }

  std::string Read(const std::string& name) const {
    std::ostringstream text;
    text << std::ifstream(folder / name, std::ios::binary).rdbuf();
    return text.str();
  }
  std::string Write(const std::string& name, const std::string& text) const {
    std::ofstream(folder / name, std::ios::binary) << text;
    return folder / name;
  }

  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("AlgoOutputTest" + std::to_string(getpid()));
  const std::string source = folder / "a.oni";
  Array2D<uint16_t> labels{2, 3, 7};
};

std::string Number(uint32_t value) {
  return {reinterpret_cast<const char*>(&value), sizeof value};
}

TEST_F(AlgoOutputTest, FilesAreNamedAfterTheRecording) {
  EXPECT_EQ(SAOutput().MakeFileName("rec/a.oni", "", true), "rec/.sa/a.oni..sa");
  EXPECT_EQ(SAOutput().MakeFileName("a.oni", "", true), ".sa/a.oni..sa");
  EXPECT_EQ(BSOutput().MakeFileName("out/u1Initial", "ver1", false), "out/u1Initial.ver1.bs");
}

TEST_F(AlgoOutputTest, HasTheFormatThatOthersRead) {
  {
    BSOutput output;
    ASSERT_TRUE(output.WriteRecord(source, "x", false, 3, 2));
    labels(2, 1) = 8;
    output.WriteFrame(5, labels);
    output.WriteFrame(6, {});
  }
  EXPECT_EQ(Read("a.oni.x.bs"), Number(6) + "070211" + Number(6) + "020511" +
                                    Number(static_cast<uint32_t>(source.size())) + source + Number(8) + Number(3) +
                                    Number(2) + Number(5) + Number(12) + Number(5) + "\7\0"s + Number(1) + "\10\0"s +
                                    Number(6) + Number(6) + Number(0) + "\0\0"s);
}

TEST_F(AlgoOutputTest, WhatIsWrittenIsRead) {
  const std::string file = folder / ".sa" / "a.oni..sa";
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

  EXPECT_FALSE(BSOutput().Play(file)) << "another kind";
  std::filesystem::resize_file(file, std::filesystem::file_size(file) - 1);
  SAOutput cutOff;
  ASSERT_TRUE(cutOff.Play(file));
  EXPECT_TRUE(cutOff.ReadFrame());
  EXPECT_FALSE(cutOff.ReadFrame());
}

TEST_F(AlgoOutputTest, RefusesWhatItCannotWrite) {
  BSOutput output;
  EXPECT_FALSE(output.WriteRecord("a.oni", "ver1", false, 3, 2)) << "no folder";
  EXPECT_FALSE(output.WriteRecord(folder / "none" / "a.oni", "ver1", true, 3, 2));
  output.WriteFrame(1, labels);
  EXPECT_FALSE(output.IsRecording());
  EXPECT_TRUE(output.WriteRecord(source, "ver1", true, 3, 2));
}

TEST_F(AlgoOutputTest, SurvivesFilesThatHoldAnything) {
  const auto file = [](const std::string& name, uint32_t width, const std::string& frame) {
    return Number(6) + "070211" + Number(6) + name + Number(0) + Number(8) + Number(width) + Number(2) + Number(1) +
           Number(static_cast<uint32_t>(frame.size())) + frame;
  };
  const std::string huge = Number(4000000000);
  EXPECT_FALSE(BSOutput().Play(Write("huge length", huge)));
  EXPECT_FALSE(BSOutput().Play(Write("huge map", file("020511", 4000000000, ""))));

  BSOutput maps;
  ASSERT_TRUE(maps.Play(Write("huge run", file("020511", 3, huge + "\3\0"s))));
  EXPECT_TRUE(maps.ReadFrame());
  EXPECT_THAT(maps.Map(), testing::Each(3));
  for (const std::string& runs : {Number(2) + "\3\0"s, Number(2) + "\3\0"s + Number(0) + "\3\0"s}) {
    BSOutput shortMap;
    ASSERT_TRUE(shortMap.Play(Write("short map", file("020511", 3, runs))));
    EXPECT_FALSE(shortMap.ReadFrame());
  }

  SKOutput skeletons;
  const std::string item(48, '\0');
  ASSERT_TRUE(
      skeletons.Play(Write("skeletons", file("070211", 0, Number(1) + Number(9) + huge + Number(2) + item + item) +
                                            Number(2) + Number(8) + huge + Number(1))));
  EXPECT_TRUE(skeletons.ReadFrame());
  ASSERT_EQ(skeletons.Records().size(), 1u);
  EXPECT_EQ(skeletons.Records()[0].id, 9u);
  EXPECT_EQ(skeletons.Records()[0].items.size(), 2u);
  EXPECT_FALSE(skeletons.ReadFrame());
}

}  // namespace
