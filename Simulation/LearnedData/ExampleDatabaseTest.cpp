/*
 * Makes one small database per test from the same number of figures and reads it back through
 * LbsDatabase. The first test compares each stored displacement code with the distance between the
 * patch and the joint it belongs to. The second averages groups of descriptor bytes and holds them
 * to fixed usual values.
 */
#include "Simulation/LearnedData/ExampleDatabase.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsDatabase.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr int Figures = 150;

TEST(ExampleDatabaseTest, TheReaderFindsEachJointAtTheDistanceThatItsCodeTells) {
  const LbsDatabase database(Simulation::MakeExampleDatabase(Figures));
  // Without this, an empty database would pass, as the loop would have nothing to check.
  ASSERT_GT(database.Descriptors().size(), 15u * Figures);
  for (int example = 0; example < std::ssize(database.Descriptors()); ++example) {
    for (const int slot : LbsSlot::Voted) {
      const float distance = Distance3(database.PatchPosition(example), database.JointPosition(example, slot));
      const int steps = database.DisplacementCode(example, slot) / 4 - 1;
      // A code stands for a step of 50 mm, and the middle of the step is compared. Codes 12 to 15
      // give step 2, so 125 mm, which fits 100 to 150. Distances are capped at 799 because the
      // last step, 15, takes in all that is farther. The 26 is half a step and 1 mm for rounding.
      ASSERT_NEAR(std::min(distance, 799.0f), 50 * steps + 25, 26) << example << " " << slot;
    }
  }
}

// The search weighs all entries alike, so a kind that grows or shrinks changes what counts as similar.
TEST(ExampleDatabaseTest, EachKindOfEntryHasItsUsualSize) {
  const LbsDatabase database(Simulation::MakeExampleDatabase(Figures));
  // Edge counts and orientations alternate, hence the step of 2. The middle ring starts with an
  // orientation, so its counts are at the odd places from 13.
  const auto mean = [&](int first, int count, int step = 1) {
    double sum = 0;
    for (const LbsDescriptor& descriptor : database.Descriptors())
      for (int i = 0; i < count; ++i)
        sum += descriptor[first + i * step];
    return sum / count / static_cast<double>(database.Descriptors().size());
  };
  const struct {
    const char* kind;
    double mean, usual;
  } kinds[] = {
      {"edge counts", (mean(0, 6, 2) + mean(13, 6, 2) + mean(24, 6, 2)) / 3, 17},
      {"orientations", (mean(1, 6, 2) + mean(12, 6, 2) + mean(25, 6, 2)) / 3, 17},
      {"inner depths", mean(36, 12), 65},
      {"middle depths", mean(48, 12), 82},
      {"outer depths", mean(60, 12), 86},
      {"distance to the center", mean(72, 1), 76},
      {"direction to the center", mean(73, 1), 120},
      {"depth of the center", mean(74, 1), 162},
      {"place across", mean(76, 1), 125},
  };
  for (const auto& entry : kinds)
    EXPECT_NEAR(entry.mean, entry.usual, 0.15 * entry.usual) << entry.kind;
}

}  // namespace
