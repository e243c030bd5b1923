/*
 * Checks the sizes that BodyParameters derives from a height or a measurement, with the text of
 * Dump as a view of most of them at once. The heights are chosen inside the ramps, beyond both of
 * their ends, and far outside the bounds.
 */
#include "Research/NewFeatureExtraction/Model/BodyParameters.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

TEST(BodyParametersTest, AModelTakesTheLengthsOfAMeasurementAndDerivesTheRest) {
  BodyParameters measured, model;
  measured.SetFromHeight(1750);
  // Not one of the sizes that ApplyToModel takes, so the model must still have 0 at the end.
  measured.upperLegSurfaceOffset = 9;
  model.ApplyToModel(measured);

  std::ostringstream dump;
  model.Dump(dump);
  EXPECT_EQ(dump.str(),
            "Body Parameters:\n"
            "height = 1750\n"
            "torso: shoulderWidth = 321.125, hipWidth = 210, torsoHeight = 455\n"
            "head: height = 223.672, min rad = 44.7344, max rad = 178.938, surface offset = 89.4688\n"
            "neck: height = 105\n"
            "arm lengths: upper = 297.5, lower = 297.5\n"
            "arm radii: upper = 50, lower = 50\n"
            "leg lengths: upper = 455, lower = 437.5\n"
            "leg radii: upper = 88.75, lower = 70.625\n");
  // 88.75 squared is 7876.5625, which rounds up.
  EXPECT_EQ(model.upperLegRadiusSquared.rounded, 7877);
  EXPECT_EQ(model.upperLegSurfaceOffset, 0);
}

TEST(BodyParametersTest, TheSharesStopChangingForVerySmallAndVeryTallPeople) {
  BodyParameters small, tall;
  small.SetFromHeight(900);
  tall.SetFromHeight(2200);
  EXPECT_FLOAT_EQ(small.headHeight, 153);
  EXPECT_FLOAT_EQ(tall.headHeight, 275);
  // The thighs are 234 and 572 mm long, outside the ramp from 300 to 500 on either side.
  EXPECT_EQ(small.upperLegRadius, 50);
  EXPECT_EQ(tall.upperLegRadius, 100);
}

TEST(BodyParametersTest, AnAbsurdMeasurementStaysWithinTheBounds) {
  BodyParameters measured, model;
  measured.height = 50000;
  measured.shoulderWidth = -20;
  model.ApplyToModel(measured);
  EXPECT_EQ(model.height, BodyParameters::MaxSizeMm);
  EXPECT_EQ(model.shoulderWidth, BodyParameters::MinSizeMm);
}

}  // namespace
