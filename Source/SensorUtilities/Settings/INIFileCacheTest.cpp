#include "SensorUtilities/Settings/INIFileCache.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "SensorUtilities/Files/TestFile.h"

namespace {

using namespace std::literals;

const std::string Long2048(2048, 'k');
const std::string Long2049(2049, 'k');

struct Case {
  const char* name;
  std::string text;
  std::optional<std::string> value;
  std::string section = "S";
  std::string key = "K";
};

class FindINIValueTest : public testing::TestWithParam<Case> {};

TEST_P(FindINIValueTest, Finds) {
  const Case& c = GetParam();
  EXPECT_EQ(FindINIValue(c.text, c.section, c.key), c.value);
}

const Case Cases[] = {
    {"Plain", "[S]\nK=0\n", "0"},
    {"LastLineWithoutEnd", "[S]\nK=0", "0"},
    {"CarriageReturns", "[S]\rA=1\rK=0\r", "0"},
    {"BothLineEnds", "[S]\r\n\r\nA=1\r\nK=0\r\nB=2", "0"},
    {"IndentedLines", "\t [S]\n \tK=0", "0"},
    {"BlankBeforeEqualsBelongsToKey", "[S]\nK =0", std::nullopt},
    {"KeyWithBlank", "[S]\nK =0", "0", "S", "K "},
    {"BlanksBehindValueGo", "[S]\nK=  12 \t ", "  12"},
    {"ValueOfBlanksStays", "[S]\nK= \t", " \t"},
    {"EmptyValue", "[S]\nK=\nK=1", ""},
    {"InlineCommentIsValue", "[S]\nK=5 ; note", "5 ; note"},
    {"SecondEqualsIsValue", "[S]\nK=a=b", "a=b"},
    {"Comments", "[S]\n#K=1\n;K=2\n  ;K=3\nK=4", "4"},
    {"FirstLineWins", "[S]\nK=1\nK=2", "1"},
    {"OnlyFirstBlock", "[S]\nA=1\n[T]\nB=1\n[S]\nK=1", std::nullopt},
    {"SameHeaderAgainEndsBlock", "[S]\nA=1\n[S]\nK=1", std::nullopt},
    {"BeforeFirstHeader", "K=1\n[S]\nA=1", std::nullopt},
    {"OtherSection", "[T]\nK=1\n[S]\nK=2", "2"},
    {"BlanksInHeader", "[ S ]\nK=1", std::nullopt},
    {"CaseOfSection", "[s]\nK=1", std::nullopt},
    {"CaseOfKey", "[S]\nk=1", std::nullopt},
    {"TextBehindHeader", "[S] x\nK=1", "1"},
    {"OpenHeaderDoesNotEndSection", "[S]\n[T\nK=1", "1"},
    {"LineWithoutEquals", "[S]\nK\nK=1", "1"},
    {"ByteOrderMarkHidesHeader", "\xEF\xBB\xBF[S]\nK=1", std::nullopt},
    {"EndsAtZeroByte", "[S]\nA=1\0\nK=1"s, std::nullopt},
    {"LongestKey", "[S]\n" + Long2048 + "=1", "1", "S", Long2048},
    {"KeyTooLong", "[S]\n" + Long2049 + "=1", std::nullopt, "S", Long2049},
    {"LongestSection", "[" + Long2048 + "]\nK=1", "1", Long2048},
    {"SectionTooLong", "[" + Long2049 + "]\nK=1", std::nullopt, Long2049},
    {"TooLongHeaderDoesNotEndSection", "[S]\n[" + Long2049 + "]\nK=1", "1"},
    {"LongValueIsCut", "[S]\nK=" + std::string(3000, 'v'), std::string(2048, 'v')},
};
INSTANTIATE_TEST_SUITE_P(Texts, FindINIValueTest, testing::ValuesIn(Cases),
                         [](const auto& testInfo) { return std::string(testInfo.param.name); });

TEST(INIFileCacheTest, KeepsTheFirstText) {
  const TestFile file("[S]\nK=1");
  INIFileCache cache;
  EXPECT_EQ(cache.GetValue(file.Path(), "S", "K"), "1");
  file.Write("[S]\nK=2");
  EXPECT_EQ(cache.GetValue(file.Path(), "S", "K"), "1");
}

TEST(INIFileCacheTest, TriesAnUnreadableFileAgain) {
  const TestFile file;
  std::filesystem::remove(file.Path());
  INIFileCache cache;
  EXPECT_EQ(cache.GetValue(file.Path(), "S", "K"), std::nullopt);
  EXPECT_EQ(cache.GetValue(testing::TempDir(), "S", "K"), std::nullopt);
  file.Write("[S]\nK=2");
  EXPECT_EQ(cache.GetValue(file.Path(), "S", "K"), "2");
}

}  // namespace
