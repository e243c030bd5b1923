/*
 * Builds models from real files in a folder of its own and checks what comes of sound, spoiled,
 * missing and foreign ones. The fixture writes a parameter file and a small database of random
 * descriptors; a successful Create adds an index file beside them. The tests then change the
 * settings or a file, call Create again and look at the model, at the text it wrote to stderr and
 * at the index. A changed file stays changed until the test ends, so a test that goes on to spoil
 * another must put the first one back.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsModel.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <functional>
#include <random>

#include "Research/NewFeatureExtraction/LearnedSearch/TestLbsModel.h"
#include "SensorUtilities/Files/ReadWholeFile.h"
#include "SensorUtilities/Files/ReplaceFile.h"

namespace {

using testing::HasSubstr;

// An odd count, as the displacement codes take half a byte for each example: 301 examples need 151
// bytes for each slot. The case below with Examples / 2 has only 150 and must be refused.
constexpr int Examples = 301;
constexpr int Slots = LbsSlot::Count;

// The seed changes only the descriptors. Every example refers to the single pose in gt_wp, and
// poses count from one, so the cases below expect 0 and 2 to be refused.
EntryTree SmallDatabase(int examples = Examples, uint32_t seed = 1) {
  std::vector<uint8_t> descriptors(examples * LbsDescriptorLength);
  std::ranges::generate(descriptors, std::mt19937(seed));
  EntryTree file;
  file.SetArray("desc", descriptors, {LbsDescriptorLength, examples});
  file.SetArray("pca_matrix", std::vector<float>(LbsDescriptorLength), {1, LbsDescriptorLength});
  file.SetArray("projp", std::vector<int16_t>(3 * examples));
  file.SetArray("gt_idx", std::vector<int32_t>(examples, 1));
  file.SetArray("displace_dist", std::vector<uint8_t>((examples + 1) / 2 * Slots));
  file.SetArray("gt_wp", std::vector<int16_t>(3 * Slots));
  file.SetArray<uint8_t>("nfile_idx", {1});
  file.SetArray<float>("projectionFactor", {4 * 0.1042f / 120});
  return file;
}

class LbsModelTest : public testing::Test {
protected:
  LbsModelTest() {
    std::filesystem::create_directories(folder);
    ReplaceFile(parameterPath, TestLbsParameterFile().Bytes());
    ReplaceFile(databasePath, SmallDatabase().Bytes());
  }
  ~LbsModelTest() override { std::filesystem::remove_all(folder); }

  std::unique_ptr<LbsModel> Create(const LbsSettings& settings = TestLbsSettings()) {
    testing::internal::CaptureStderr();
    std::unique_ptr<LbsModel> model = LbsModel::Create(settings, folder, TestShiftTables());
    message = testing::internal::GetCapturedStderr();
    return model;
  }

  static std::string Contents(const std::string& path) { return ReadWholeFile(path).value(); }

  // Looks up the database's own descriptors, each of which must be its own nearest neighbour. A
  // failed ASSERT leaves only this helper; the test that called it goes on.
  static void ExpectEveryExampleFindsItself(const std::unique_ptr<LbsModel>& model) {
    ASSERT_TRUE(model);
    LbsNeighbours neighbours;
    ASSERT_TRUE(model->FindNeighbours(model->Database().Descriptors(), neighbours));
    // The neighbours of one descriptor stand together, the nearest first: with five for each,
    // those of example 2 start at 10.
    for (int i = 0; i < std::ssize(model->Database().Descriptors()); ++i)
      ASSERT_EQ(neighbours.examples[i * neighbours.perDescriptor], i);
  }

  const std::string folder = testing::TempDir() + "LbsModelTest" + std::to_string(getpid());
  // The 2 is the number that FileName gives one step below QVGA: 1 + QVGA - (QVGA - 1).
  const std::string parameterPath = folder + "/LbsParameters2.lbd";
  const std::string databasePath = folder + "/LbsDatabase.lbd";
  const std::string indexPath = databasePath + "idx";
  std::string message;
};

TEST_F(LbsModelTest, ThereIsSilentlyNoneUnlessTheSettingsAskForOne) {
  std::vector<LbsSettings> all(3, TestLbsSettings());
  all[0].UseAutoCalibration = false;
  all[1].DatabaseFilename = "";
  all[2].ParameterFilename = "";
  for (const LbsSettings& settings : all) {
    EXPECT_FALSE(Create(settings));
    EXPECT_EQ(message, "");
  }
}

TEST_F(LbsModelTest, AMissingOrCutFileGivesOneMessageAndNoModel) {
  for (const std::string& path : {parameterPath, databasePath}) {
    // Put back at the end of the round; otherwise the spoiled parameter file would still be the
    // one complained about when the database has its turn.
    const std::string sound = Contents(path);
    std::filesystem::remove(path);
    EXPECT_FALSE(Create());
    EXPECT_THAT(message, HasSubstr("Error opening database/parameters file."));
    ReplaceFile(path, sound.substr(0, sound.size() / 2));
    EXPECT_FALSE(Create());
    EXPECT_THAT(message, HasSubstr(path));
    EXPECT_EQ(std::ranges::count(message, '\n'), 1);
    ReplaceFile(path, sound);
  }
}

// The cases spoil entries by type, count or range, and the message must contain the key. All of
// them go into the database file, even those that LbsParameters reads, so the test relies on the
// database's entries prevailing over the parameter file's.
TEST_F(LbsModelTest, AnUnsoundEntryIsNamed) {
  using Case = std::pair<std::string, std::function<void(EntryTree&)>>;
  const auto entry = []<class T>(const char* key, T value, int count = 1) {
    return Case{key, [=](EntryTree& file) { file.SetArray(key, std::vector<T>(count, value)); }};
  };
  // The window radius at QQVGA is 30 / 2 = 15, which makes the window 2 * 15 + 1 = 31 pixels wide.
  constexpr int Window = 31 * 31;
  // Several values lie just past a limit: bin 37 where 36 is the last, slot 19 after 18, 2000
  // depth features instead of 2001. A database of four examples is too small for the neighbours
  // asked for, which is blamed on ANN_K. The target depth of 20000 passes the range in
  // LbsParameters and is refused only by a later step.
  const Case cases[] = {
      entry("ANN_K", 0),
      entry("ANN_K", 6),
      entry("ANN_K", int16_t{5}),
      entry("ANN_K", 5, 2),
      {"ANN_K", [](EntryTree& file) { file = SmallDatabase(4); }},
      entry("flann_branching", 1),
      entry("binC", uint8_t{37}, 4 * Window),
      entry("binC", uint8_t{0}, Window),
      entry("relevant_sparse_depth_mask", uint8_t{0}, Window),
      entry("depth_mean_LUT", uint16_t{0}, 2000),
      entry("parent_air_c", Slots, Slots),
      entry("tracking_max_dist_c", 0),
      entry("default_user_height", NAN),
      entry("default_target_depth", uint16_t{20000}),
      entry("pca_matrix", 0.0f, 80),
      entry("desc", uint8_t{0}, 79),
      entry("projp", int16_t{0}, 3 * Examples - 1),
      entry("gt_idx", 0, Examples),
      entry("gt_idx", 2, Examples),
      entry("displace_dist", uint8_t{0}, Examples / 2 * Slots),
      entry("gt_wp", int16_t{0}, Slots),
      entry("nfile_idx", uint8_t{2}),
      entry("projectionFactor", 0.0f),
      {"is missing", [](EntryTree& file) { file = {}; }},
  };
  for (const auto& [key, spoil] : cases) {
    EntryTree file = SmallDatabase();
    spoil(file);
    ReplaceFile(databasePath, file.Bytes());
    EXPECT_FALSE(Create()) << key;
    EXPECT_THAT(message, HasSubstr(key));
  }
}

TEST_F(LbsModelTest, TheTargetDepthGivesUsersTheExamplesSizeInPixels) {
  EntryTree file = SmallDatabase();
  EXPECT_EQ(Create()->Camera().targetDepth, 3600);
  // A second value is accepted, even a zero; the first one sets the depth. Half the factor gives
  // half the depth, 1800 instead of 3600.
  file.SetArray<float>("projectionFactor", {2 * 0.1042f / 120, 0});  // seen through a lens twice as long
  ReplaceFile(databasePath, file.Bytes());
  EXPECT_EQ(Create()->Camera().targetDepth, 1800);
}

TEST_F(LbsModelTest, ASoundIndexFileIsLoaded) {
  ASSERT_TRUE(Create());
  // An hour back, so that rewriting the file would show in its time even on a coarse clock.
  const auto longAgo = std::filesystem::last_write_time(indexPath) - std::chrono::hours(1);
  std::filesystem::last_write_time(indexPath, longAgo);
  ExpectEveryExampleFindsItself(Create());
  EXPECT_EQ(std::filesystem::last_write_time(indexPath), longAgo);
}

TEST_F(LbsModelTest, ADamagedOrForeignIndexFileIsReplaced) {
  const auto indexOf = [&](const EntryTree& database) {
    ReplaceFile(databasePath, database.Bytes());
    Create();
    return Contents(indexPath);
  };
  // The second database has as many examples as the sound one but other descriptors, so the count
  // alone cannot tell that its index is foreign. The sound index must be made last, because the
  // loop below needs its database on disk.
  const std::string ofMore = indexOf(SmallDatabase(2 * Examples)), ofOthers = indexOf(SmallDatabase(Examples, 2));
  const std::string sound = indexOf(SmallDatabase());
  std::string garbled = sound;
  garbled[sound.size() / 2] ^= 1;
  for (const std::string& bad : {ofMore, ofOthers, garbled, sound.substr(0, sound.size() / 2), std::string()}) {
    ReplaceFile(indexPath, bad);
    ExpectEveryExampleFindsItself(Create());
    EXPECT_EQ(message, "");
    // Compares byte for byte, so building the index has to give the same result each time.
    EXPECT_TRUE(Contents(indexPath) == sound);
  }
}

TEST_F(LbsModelTest, AnIndexThatCannotBeWrittenServesFromMemory) {
  // A directory with something in it can be neither overwritten nor replaced by a file. The first
  // blocks the temporary name under which the index is expected to be written, the second its
  // final name.
  for (const std::string& inTheWay : {indexPath + "." + std::to_string(getpid()), indexPath}) {
    std::filesystem::create_directories(inTheWay + "/full");
    ExpectEveryExampleFindsItself(Create());
    EXPECT_THAT(message, HasSubstr(indexPath));
    std::filesystem::remove_all(inTheWay);
    // Only the parameters and the database may be left: a temporary file that could not be moved
    // into place must be gone too.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 2);
  }
}

TEST_F(LbsModelTest, TheApplicationsRandomNumbersGoOn) {
  std::srand(5);
  // One number is drawn before the model is built, so that reseeding with 5 would show as well: it
  // would bring the first number again instead of the second.
  std::rand();
  const int second = std::rand();
  std::srand(5);
  std::rand();
  ExpectEveryExampleFindsItself(Create());
  EXPECT_EQ(std::rand(), second);
}

}  // namespace
