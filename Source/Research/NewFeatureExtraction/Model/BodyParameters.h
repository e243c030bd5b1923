#pragma once

#include <cmath>
#include <cstdint>

// A user's proportions in millimetres. They start from section "BodyParameters" and are replaced by what calibration
// measures. Whoever changes a length calls ComputeDerivedValues afterwards.
struct BodyParameters {
  // The bounds of a size that comes from outside, from the settings or from a stored calibration. Squares of sums of
  // such sizes fit into 32 bits.
  static constexpr float MinSizeMm = 1;
  static constexpr float MaxSizeMm = 3000;

  // The square of a length, for comparisons with squared distances of either kind.
  struct Squared {
    explicit Squared(float length) : value(length * length), rounded(static_cast<int32_t>(std::floor(value + 0.5f))) {}
    bool operator==(const Squared&) const = default;

    float value;
    int32_t rounded;
  };

  void ComputeDerivedValues();
  bool operator==(const BodyParameters&) const = default;

  float height = 1800;
  float heightStd = 0;  // the spread of the measured heights
  float heightStdTolerance = 0;
  float shoulderWidth = 350;
  float shoulderWidthStd = 0;
  float upperArmLength = 300;
  float lowerArmLength = 300;
  float headHeight = 250;
  float minHeadRadius = 50;
  float maxHeadRadius = 200;
  float neckHeight = 100;
  float torsoHeight = 500;
  float hipWidth = 250;
  float upperLegLength = 420;
  float lowerLegLength = 480;
  float headSurfaceOffset = 100;                // from the visible surface to the centre
  float narrowLinesShoulderWidthFactor = 0.7f;  // a run of pixels below this share of the shoulders is narrow
  float upperArmRadius = 50;
  float lowerArmRadius = 50;
  float upperLegRadius = 100;
  float lowerLegRadius = 80;
  float upperLegSurfaceOffset = 0;
  float lowerLegSurfaceOffset = 0;

  // The size of a torso slice that was not measured. Settings only: a stored calibration does not hold them.
  float defaultTorsoWidth = 400;
  float defaultTorsoFrontRadius = 100;
  float defaultTorsoBackRadius = 100;

  // Derived values.
  Squared halfHeadHeightSquared{headHeight * 0.5f};
  Squared lowerLegLengthSquared{lowerLegLength};
  Squared upperArmRadiusSquared{upperArmRadius};
  Squared lowerArmRadiusSquared{lowerArmRadius};
  Squared upperLegRadiusSquared{upperLegRadius};
  Squared lowerLegRadiusSquared{lowerLegRadius};
};
