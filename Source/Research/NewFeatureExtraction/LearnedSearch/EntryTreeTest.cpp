/*
 * Builds files number by number and checks that EntryTree reads them, writes the same format and
 * refuses unsound ones without changing what it holds. Numbers and Named produce the raw bytes,
 * and Sound is the valid example that is read whole and then cut short.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/EntryTree.h"

#include <gmock/gmock.h>

#include "SensorUtilities/Reports/SensorError.h"

namespace {

using testing::ElementsAre;

std::string Numbers(std::initializer_list<int32_t> numbers) {
  return {reinterpret_cast<const char*>(numbers.begin()), numbers.size() * sizeof(int32_t)};
}

// What follows the name starts with the type code: {9, 2} opens a group of two entries, {4, 0, 42}
// is a scalar.
std::string Named(const std::string& name, std::initializer_list<int32_t> rest) {
  return Numbers({static_cast<int32_t>(name.size())}) + name + Numbers(rest);
}

// A group with a scalar and three bytes, then a matrix of 16-bit numbers.
const std::string Sound = Numbers({2}) + Named("group", {9, 2}) + Named("answer", {4, 0, 42}) +
                          Named("text", {0, 1, 3}) + "abc" + Named("matrix", {3, 2, 1, 2, 0x00020001});

TEST(EntryTreeTest, EntriesOfGroupsStandBesideTheOthers) {
  EntryTree tree;
  tree.SetScalar<int32_t>("answer", 7);
  tree.SetScalar<float>("kept", 0.5f);
  tree.Read(Sound);
  EXPECT_EQ(tree.Scalar<int32_t>("answer"), 42);
  EXPECT_EQ(tree.Scalar<float>("kept"), 0.5f);
  EXPECT_THAT(tree.Array<uint16_t>("matrix"), ElementsAre(1, 2));
  EXPECT_EQ(tree.Dimension("matrix", 1), 2);
}

TEST(EntryTreeTest, WritesTheFormat) {
  EntryTree tree;
  tree.SetScalar<float>("a", 1);
  tree.SetArray<int16_t>("b", {1, 2}, {1, 2});
  EXPECT_EQ(tree.Bytes(), Numbers({2}) + Named("a", {7, 0, 0x3f800000}) + Named("b", {2, 2, 1, 2, 0x00020001}));
}

TEST(EntryTreeTest, AnUnsoundFileIsRefusedAndChangesNothing) {
  std::string nested = Numbers({1});
  for (int i = 0; i < 100000; ++i)
    nested += Named("", {9, 1});
  // Apart from the nested groups, each file breaks one rule: a negative count, a name of 1024
  // bytes, seven dimensions, negative dimensions whose product is positive, and a product that
  // overflows.
  std::vector<std::string> files = {
      nested,
      Numbers({-1}),
      Numbers({1}) + Named(std::string(1024, 'a'), {4, 0, 1}),
      Numbers({1}) + Named("a", {4, 7, 1, 1, 1, 1, 1, 1, 1, 1}),
      Numbers({1}) + Named("a", {4, 2, -1, -1, 1}),
      Numbers({1}) + Named("a", {1, 4, 1 << 16, 1 << 16, 1 << 16, 1 << 16}),  // 0 in 64 bits
  };
  for (std::size_t length = 0; length < Sound.size(); ++length)
    files.push_back(Sound.substr(0, length));

  EntryTree tree;
  tree.SetScalar<int32_t>("answer", 7);
  for (const std::string& file : files)
    EXPECT_THROW(tree.Read(file), SensorError);
  // Longer pieces of Sound hold a complete "answer" of 42 before they break off, so 7 shows that
  // nothing was taken over from them.
  EXPECT_EQ(tree.Scalar<int32_t>("answer"), 7);
}

}  // namespace
