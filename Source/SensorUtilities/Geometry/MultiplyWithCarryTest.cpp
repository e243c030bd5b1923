#include "SensorUtilities/Geometry/MultiplyWithCarry.h"

#include <gtest/gtest.h>

namespace {

// The known start of the sequence.
TEST(MultiplyWithCarryTest, Sequence) {
  MultiplyWithCarry random;
  EXPECT_EQ(random.Next(), 545736098u);
  EXPECT_EQ(random.Next(), 2010324742u);
}

}  // namespace
