#include "Research/NewFeatureExtraction/LearnedSearch/LearnedBodySizes.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float AgreeingHeightsMm = 70;
constexpr float ShoulderWidthFactor = 1.1f;  // over the distance between the shoulders' joints

BodyParameters FromHeight(float heightMm) {
  BodyParameters body;
  body.SetFromHeight(heightMm);
  return body;
}

// The body that the joints' distances give. Hips and head are not measured, and keep the usual proportions.
BodyParameters FromDetector(const LbsBodySizes& sizes) {
  BodyParameters body = FromHeight(sizes.bodyHeight);
  body.upperArmLength = sizes.upperArmLength;
  body.lowerArmLength = sizes.lowerArmLength;
  body.torsoHeight = sizes.torsoHeight;
  body.upperLegLength = sizes.upperLegLength;
  body.lowerLegLength = sizes.lowerLegLength;
  body.neckHeight = std::max(sizes.headToNeck - body.headHeight / 2, 0.0f);
  return body;
}

BodyParameters Mean(BodyParameters first, const BodyParameters& second) {
  using Body = BodyParameters;
  for (float Body::*length :
       {&Body::height, &Body::upperArmLength, &Body::lowerArmLength, &Body::headHeight, &Body::neckHeight,
        &Body::torsoHeight, &Body::hipWidth, &Body::upperLegLength, &Body::lowerLegLength})
    first.*length = (first.*length + second.*length) / 2;
  return first;
}

// Limbs that are not square to the camera look short, so of two heights that disagree the larger holds.
BodyParameters FromJoints(const LbsBodySizes& sizes) {
  if (!sizes.fixed) return FromHeight(sizes.height);
  if (std::abs(sizes.bodyHeight - sizes.armHeight) < AgreeingHeightsMm)
    return Mean(FromDetector(sizes), FromHeight(sizes.armHeight));
  return sizes.bodyHeight > sizes.armHeight ? FromDetector(sizes) : FromHeight(sizes.armHeight);
}

}  // namespace

void EstimateBodyParametersFromLbs(const LbsBodySizes& sizes, std::optional<float> measuredHeightMm,
                                   BodyParameters& body) {
  BodyParameters estimate = measuredHeightMm ? FromHeight(*measuredHeightMm) : FromJoints(sizes);
  estimate.shoulderWidth = ShoulderWidthFactor * sizes.shoulderWidth;
  body.ApplyToModel(estimate);
}
