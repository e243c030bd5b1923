#pragma once

#include <algorithm>
#include <cstdint>

#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Geometry/Vector2.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// The part of the body that a pixel shows. L and R are the sides, U and L the upper and lower half of a limb.
enum class BodyLabel : uint16_t {
  Torso,
  Head,
  LUArm,
  RUArm,
  LLArm,
  RLArm,
  LULeg,
  RULeg,
  LLLeg,
  RLLeg,
  Unknown,  // the user's, but no part claims it
  Invalid,  // not the user's
};

constexpr BodyLabel LabelOfSide(BodyLabel left, int side) {
  return static_cast<BodyLabel>(static_cast<int>(left) + side);
}
constexpr BodyLabel UpperArmLabel(int side) {
  return LabelOfSide(BodyLabel::LUArm, side);
}
constexpr BodyLabel LowerArmLabel(int side) {
  return LabelOfSide(BodyLabel::LLArm, side);
}
constexpr BodyLabel UpperLegLabel(int side) {
  return LabelOfSide(BodyLabel::LULeg, side);
}
constexpr BodyLabel LowerLegLabel(int side) {
  return LabelOfSide(BodyLabel::LLLeg, side);
}

constexpr bool IsArmLabel(BodyLabel label) {
  return label >= BodyLabel::LUArm && label <= BodyLabel::RLArm;
}
constexpr bool IsLegLabel(BodyLabel label) {
  return label >= BodyLabel::LULeg && label <= BodyLabel::RLLeg;
}
constexpr bool IsLegLabel(BodyLabel label, int side) {
  return label == UpperLegLabel(side) || label == LowerLegLabel(side);
}

// The side that a label of an arm or a leg belongs to.
constexpr int SideOfLabel(BodyLabel label) {
  return static_cast<int>(label) % 2;
}

// One user's body labels at one resolution.
struct BodyLabelMap {
  int resolution = NoResolution;
  Rect2D box;              // the user's pixels; lies inside the map
  Array2D<BodyLabel> map;  // as large as the picture, but only the box is of this frame

  // Any pixel may be asked for, also one outside the picture.
  BodyLabel At(int x, int y) const { return box.Contains(x, y) ? map(x, y) : BodyLabel::Invalid; }
  // The label at the place of a pixel of another resolution.
  BodyLabel At(Pixel pixel, int pixelResolution) const {
    const auto scaled = [&](int64_t coordinate) {
      return static_cast<int>(std::clamp<int64_t>(coordinate << resolution >> pixelResolution, -1, MaxWholeNumber));
    };
    return At(scaled(pixel.x), scaled(pixel.y));
  }
};

// Which part of the body each of a user's pixels shows, judged by the pose of the frame before.
struct BodyLabels {
  BodyLabelMap coarse;    // at "bodySegmentationRes"
  BodyLabelMap upscaled;  // at "bodySegmentationUpscaledRes"

  bool IsValid() const { return !coarse.box.IsEmpty(); }

  // The map of this resolution; null when it is neither of the two.
  const BodyLabelMap* Find(int resolution) const {
    return resolution == coarse.resolution ? &coarse : resolution == upscaled.resolution ? &upscaled : nullptr;
  }
};
