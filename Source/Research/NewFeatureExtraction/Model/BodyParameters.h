#pragma once

#include <cmath>
#include <cstdint>
#include <ostream>

// The usual lengths of a body, as shares of its height.
struct BodyProportions {
  static constexpr float ShoulderWidth = 0.1835f;
  static constexpr float ShoulderHeight = 0.818f;  // above the floor
  static constexpr float HipWidth = 0.12f;
  static constexpr float TorsoHeight = 0.26f;
  static constexpr float UpperArmLength = 0.17f;
  static constexpr float LowerArmLength = 0.17f;
  static constexpr float UpperLegLength = 0.26f;
  static constexpr float LowerLegLength = 0.25f;
  static constexpr float NeckHeight = 0.06f;
  static constexpr float AdultHeadHeight = 0.125f;

  // A child's head takes a larger share.
  static float HeadHeight(float heightMm);
};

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

  // From the middle of the torso to that of the head.
  float TorsoToHeadDistance() const { return 0.5f * (headHeight + torsoHeight) + neckHeight; }

  // Sets the height, gives every length its usual share of it, and calls DeriveBodySizes.
  void SetFromHeight(float heightMm);
  // Takes the height and the nine lengths from a measurement, within the bounds above, and calls DeriveBodySizes.
  void ApplyToModel(const BodyParameters& measured);
  // Computes the radii and the head's surface offset from the lengths, and then the derived values.
  void DeriveBodySizes();
  void ComputeDerivedValues();

  void Dump(std::ostream& log) const;
  void Print(std::ostream& file) const;  // a ".calib" file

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
  float headSurfaceOffset = 100;                // from the visible surface to the center
  float narrowLinesShoulderWidthFactor = 0.7f;  // a run of pixels below this share of the shoulders is narrow
  float upperArmRadius = 50;
  float lowerArmRadius = 50;
  float upperLegRadius = 100;
  float lowerLegRadius = 80;
  float upperLegSurfaceOffset = 0;  // without effect, but part of a stored calibration
  float lowerLegSurfaceOffset = 0;  // without effect, but part of a stored calibration

  // The size of a torso slice that was not measured. Settings only: a stored calibration does not hold them.
  float defaultTorsoWidth = 400;
  float defaultTorsoFrontRadius = 100;
  float defaultTorsoBackRadius = 100;

  // Squares of the lengths above, for ComputeDerivedValues to set.
  Squared halfHeadHeightSquared{headHeight * 0.5f};
  Squared lowerLegLengthSquared{lowerLegLength};
  Squared upperArmRadiusSquared{upperArmRadius};
  Squared lowerArmRadiusSquared{lowerArmRadius};
  Squared upperLegRadiusSquared{upperLegRadius};
  Squared lowerLegRadiusSquared{lowerLegRadius};
};
