#include "Research/NewFeatureExtraction/Model/BodyParameters.h"

void BodyParameters::ComputeDerivedValues() {
  halfHeadHeightSquared = Squared(headHeight * 0.5f);
  lowerLegLengthSquared = Squared(lowerLegLength);
  upperArmRadiusSquared = Squared(upperArmRadius);
  lowerArmRadiusSquared = Squared(lowerArmRadius);
  upperLegRadiusSquared = Squared(upperLegRadius);
  lowerLegRadiusSquared = Squared(lowerLegRadius);
}
