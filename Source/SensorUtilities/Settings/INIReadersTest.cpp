#include "SensorUtilities/Settings/INIReaders.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Files/TestFile.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

const std::string Key = "K";

// What a reader answers for the text of a key, and what the target holds then.
template <class T>
struct Case {
  const char* text;
  T value;
  bool found = true;
};

template <class T>
void Check(auto read, T before, std::initializer_list<Case<T>> cases) {
  for (const Case<T>& c : cases) {
    const TestFile file(std::string("[S]\nK=") + c.text);
    T value = before;
    EXPECT_EQ(read(file.Path(), "S", Key, value, false), c.found) << c.text;
    EXPECT_EQ(value, c.value) << c.text;
  }
}

TEST(INIReadersTest, Float) {
  Check<float>(ReadINIFloat, 7,
               {{"0.25", 0.25f},
                {"  12  ", 12},
                {"-1.5e2 mm", -150},
                {"5 ; note", 5},
                {"2,5", 2},
                {"", 7, false},
                {"  ", 7},
                {"much", 7},
                {"nan", 7},
                {"1e99", 7}});
}

TEST(INIReadersTest, Int) {
  Check<int32_t>(ReadINIInt, 7,
                 {{"-12", -12},
                  {"010", 10},
                  {"3.9", 3},
                  {"5 ; note", 5},
                  {"2147483647", 2147483647},
                  {"2147483648", 7},
                  {"five", 7},
                  {"", 7, false}});
  Check<uint32_t>(ReadINIUInt, 7, {{"4294967295", 4294967295u}, {"4294967296", 7}, {"five", 7}, {"", 7, false}});
}

TEST(INIReadersTest, Bool) {
  Check<bool>(ReadINIBool, false, {{"1", true}, {"01", true}, {"true", false}, {"2", false}, {"", false, false}});
  Check<bool>(ReadINIBool, true, {{"0", false}, {"false", true}, {"2", true}});
}

TEST(INIReadersTest, Int3) {
  Check<std::array<int32_t, 3>>(ReadINIInt3, {7, 8, 9},
                                {{"1 2\t3", {1, 2, 3}}, {"1 2", {1, 2, 9}}, {"1 x 3", {1, 8, 9}}, {"x", {7, 8, 9}}});
}

TEST(INIReadersTest, Point3D) {
  Check<XnPoint3D>(ReadINIPoint3D, {7, 8, 9},
                   {{"1.5 -2\t3", {1.5f, -2, 3}}, {"1 2", {1, 2, 9}}, {"x", {7, 8, 9}}, {"", {7, 8, 9}, false}});
}

TEST(INIReadersTest, Names) {
  Check<int32_t>(ReadINIResolution, 7,
                 {{"QQQQVGA", 0}, {"qvga", 3}, {" SXGA full", 5}, {"QVGA2", 7}, {"INVALID", 7}, {"3", 7}});
}

TEST(INIReadersTest, DoublesAndStrings) {
  Check<double>(ReadINIDouble, 7, {{"0.1", 0.1}, {"1e99", 1e99}, {"much", 7}, {"", 7, false}});
  Check<std::array<double, 3>>(ReadINIDouble3, {7, 8, 9}, {{"0.1 2 3", {0.1, 2, 3}}, {"0.5", {0.5, 8, 9}}});
  Check<std::string>(ReadINIString, "before", {{"two words ", "two words"}, {"", "", false}});
}

TEST(INIReadersTest, PathIsPutBehindTheDataDirectory) {
  const TestFile file("[S]\nRelative=a/b.dat\nAbsolute=/a\nEmpty=");
  std::string value = "before";
  EXPECT_FALSE(ReadINIPath(file.Path(), "S", "Missing", "Data", value));
  EXPECT_EQ(value, "before");
  EXPECT_TRUE(ReadINIPath(file.Path(), "S", "Relative", "Data", value));
  EXPECT_EQ(value, "Data/a/b.dat");
  EXPECT_TRUE(ReadINIPath(file.Path(), "S", "Absolute", "Data", value));
  EXPECT_EQ(value, "Data//a");
  EXPECT_FALSE(ReadINIPath(file.Path(), "S", "Empty", "Data", value));
  EXPECT_EQ(value, "");
}

TEST(INIReadersTest, VerboseReadersPrintTheValueAsItStands) {
  const TestFile file("[S]\nF=1.50\nB=1\nI=x\nT=1 2 3\nR=VGA\nP=p.dat");
  float f = 0;
  bool b = false;
  int32_t i = 4, r = 0;
  std::array<int32_t, 3> t{};
  std::string p;
  testing::internal::CaptureStdout();
  ReadINIFloat(file.Path(), "S", "F", f, true);
  ReadINIBool(file.Path(), "S", "B", b, true);
  ReadINIInt(file.Path(), "S", "I", i, true);
  ReadINIInt3(file.Path(), "S", "T", t, true);
  ReadINIResolution(file.Path(), "S", "R", r, true);
  ReadINIPath(file.Path(), "S", "P", "Data", p, true);
  ReadINIInt(file.Path(), "S", "Missing", i, true);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "Read 'F'(obj) = 1.5\nRead 'B'(obj) = 1\nRead 'I'(obj) = 4\nRead 'T'(obj) = 1 2 3\nRead 'R'(obj) = 4\n"
            "Read 'P'(obj) = p.dat\n");
}

TEST(INIReadersTest, KeyOfAMember) {
  EXPECT_EQ(INIKeyFromExpression("multiResContainer.dilatedRes"), "dilatedRes");
  EXPECT_EQ(INIKeyFromExpression("a.b::c::d.e.f"), "f");
  EXPECT_EQ(INIKeyFromExpression("A::b"), "b");
  EXPECT_EQ(INIKeyFromExpression("plain"), "plain");
  EXPECT_EQ(CapitalizeFirst("lowerArmRW"), "LowerArmRW");
  EXPECT_EQ(CapitalizeFirst(""), "");
}

}  // namespace
