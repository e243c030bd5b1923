/*
 * Fills in a user's sizes, either from the height alone or from a measurement, and derives the
 * rest from them. Both ways set the lengths first and then call DeriveBodySizes, which computes
 * the radii and ends with ComputeDerivedValues for the squares. That order matters, because each
 * stage reads what the one before it wrote. The two output methods write the sizes as text, one
 * for a log and one for a file.
 */
#include "Research/NewFeatureExtraction/Model/BodyParameters.h"

#include <algorithm>

namespace {

constexpr float ArmRadiusMm = 50;

// The radius of a thigh or a shin grows with its length, from the shorter of these lengths to the longer.
constexpr float ShortLegBoneMm = 300, LongLegBoneMm = 500;
constexpr float ThinLegRadiusMm = 50, ThickThighRadiusMm = 100, ThickShinRadiusMm = 80;

// The head's share of the height falls from a child's to an adult's.
constexpr float ChildHeightMm = 1000, AdultHeightMm = 1800;
constexpr float ChildHeadShare = 0.17f;

// The head's other sizes as shares of its own height.
constexpr float MinHeadRadiusShare = 0.2f, MaxHeadRadiusShare = 0.8f;
constexpr float HeadSurfaceOffsetShare = 0.4f;

// From "low" at "from" to "high" at "to", and level outside.
float Ramp(float value, float from, float to, float low, float high) {
  if (value < from) return low;
  if (value > to) return high;
  // "low" may be the larger value, as for the head, whose share falls. "from" must lie below "to",
  // or the division and the tests above lose their meaning.
  return low + (value - from) / (to - from) * (high - low);
}

}  // namespace

// The result is a share of the height, not a length. At 1750 mm it is 0.17 - 750 / 800 * 0.045 =
// 0.1278, which SetFromHeight turns into a head of 223.7 mm.
float BodyProportions::HeadHeight(float heightMm) {
  return Ramp(heightMm, ChildHeightMm, AdultHeightMm, ChildHeadShare, AdultHeadHeight);
}

// The height is used as given; the bounds are applied in ApplyToModel only. Sizes without a usual
// share, such as those of a default torso slice, keep their values.
void BodyParameters::SetFromHeight(float heightMm) {
  height = heightMm;
  shoulderWidth = BodyProportions::ShoulderWidth * height;
  hipWidth = BodyProportions::HipWidth * height;
  torsoHeight = BodyProportions::TorsoHeight * height;
  upperArmLength = BodyProportions::UpperArmLength * height;
  lowerArmLength = BodyProportions::LowerArmLength * height;
  upperLegLength = BodyProportions::UpperLegLength * height;
  lowerLegLength = BodyProportions::LowerLegLength * height;
  neckHeight = BodyProportions::NeckHeight * height;
  headHeight = BodyProportions::HeadHeight(height) * height;
  DeriveBodySizes();
}

void BodyParameters::ApplyToModel(const BodyParameters& measured) {
  using Body = BodyParameters;
  // Each size is clamped by itself, so one absurd value does not spoil the others. What is not
  // listed is not taken over; a new length in the struct needs an entry here.
  for (float Body::*size :
       {&Body::height, &Body::shoulderWidth, &Body::hipWidth, &Body::torsoHeight, &Body::upperArmLength,
        &Body::lowerArmLength, &Body::upperLegLength, &Body::lowerLegLength, &Body::headHeight})
    this->*size = std::clamp(measured.*size, MinSizeMm, MaxSizeMm);
  // The neck may have no height at all, so its lower bound is 0 and not MinSizeMm.
  neckHeight = std::clamp(measured.neckHeight, 0.0f, MaxSizeMm);
  DeriveBodySizes();
}

void BodyParameters::DeriveBodySizes() {
  // A head of 250 mm gives radii from 50 to 200 mm and an offset of 100 mm, the same as the
  // defaults in the struct.
  minHeadRadius = MinHeadRadiusShare * headHeight;
  maxHeadRadius = MaxHeadRadiusShare * headHeight;
  headSurfaceOffset = HeadSurfaceOffsetShare * headHeight;
  upperArmRadius = lowerArmRadius = ArmRadiusMm;
  // A thigh of 455 mm gets 50 + 155 / 200 * 50 = 88.75 mm. From 500 mm on it stays at 100, and
  // below 300 at 50.
  upperLegRadius = Ramp(upperLegLength, ShortLegBoneMm, LongLegBoneMm, ThinLegRadiusMm, ThickThighRadiusMm);
  lowerLegRadius = Ramp(lowerLegLength, ShortLegBoneMm, LongLegBoneMm, ThinLegRadiusMm, ThickShinRadiusMm);
  // Has to be last, since it squares the radii set just above.
  ComputeDerivedValues();
}

void BodyParameters::ComputeDerivedValues() {
  // The square of half the head, not of the whole: 250 mm give 125 * 125 = 15625.
  halfHeadHeightSquared = Squared(headHeight * 0.5f);
  lowerLegLengthSquared = Squared(lowerLegLength);
  upperArmRadiusSquared = Squared(upperArmRadius);
  lowerArmRadiusSquared = Squared(lowerArmRadius);
  upperLegRadiusSquared = Squared(upperLegRadius);
  lowerLegRadiusSquared = Squared(lowerLegRadius);
}

void BodyParameters::Dump(std::ostream& log) const {
  log << "Body Parameters:\n";
  log << "height = " << height << '\n';
  log << "torso: shoulderWidth = " << shoulderWidth << ", hipWidth = " << hipWidth << ", torsoHeight = " << torsoHeight
      << '\n';
  log << "head: height = " << headHeight << ", min rad = " << minHeadRadius << ", max rad = " << maxHeadRadius
      << ", surface offset = " << headSurfaceOffset << '\n';
  log << "neck: height = " << neckHeight << '\n';
  log << "arm lengths: upper = " << upperArmLength << ", lower = " << lowerArmLength << '\n';
  log << "arm radii: upper = " << upperArmRadius << ", lower = " << lowerArmRadius << '\n';
  log << "leg lengths: upper = " << upperLegLength << ", lower = " << lowerLegLength << '\n';
  // The std::endl also flushes the log, once for the whole block.
  log << "leg radii: upper = " << upperLegRadius << ", lower = " << lowerLegRadius << std::endl;
}

// Holds the height and eight lengths, one name and value to a line. The radii are not among them;
// DeriveBodySizes computes them from lengths.
void BodyParameters::Print(std::ostream& file) const {
  file << "Height: " << height << '\n';
  file << "ShoulderWidth: " << shoulderWidth << '\n';
  file << "HipWidth: " << hipWidth << '\n';
  file << "TorsoHeight: " << torsoHeight << '\n';
  file << "HeadHeight: " << headHeight << '\n';
  file << "UpperArm: " << upperArmLength << '\n';
  file << "ForeArm: " << lowerArmLength << '\n';
  file << "UpperLeg: " << upperLegLength << '\n';
  file << "LowerLeg: " << lowerLegLength << '\n';
}
