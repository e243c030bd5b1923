/*
 * Turns a stack of measured radii into a bounding box, a set of surface points and a slice for a
 * given height. SetSliceCount comes first, because both height lookups use the bottom and the
 * inverse spacing that it stores. ComputePointSamples asks InterpolateSlice for the radii of each
 * row and OutlinePoint for the points around it, and these lie on the border of what Contains
 * accepts. Float and fixed-point samples are filled in step, so an index means the same point in
 * both.
 */
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"

namespace {

// Cuts towards zero. The float constant is slightly more than 0.001 even as a double, so 100 mm
// gives a quotient just below 100000 and becomes about 99.999 mm.
float CutToMicrometres(float mm) {
  constexpr double Micrometre = 0.001f;
  return static_cast<float>(std::trunc(mm / Micrometre) * Micrometre);
}

}  // namespace

bool TorsoSlice::IsEmpty() const {
  return std::max({frontRadius, backRadius, halfWidth}) == 0;
}

bool TorsoSlice::Contains(float x, float z, float backExponent) const {
  const bool isInFront = z <= 0;
  const float radius = isInFront ? frontRadius : backRadius;
  // Avoids a division by zero; a half without extent contains nothing, not even the axis.
  if (halfWidth == 0 || radius == 0) return false;
  const float across = std::abs(x / halfWidth), deep = std::abs(z / radius);
  if (isInFront) return across * across + deep * deep <= 1;
  return std::pow(across, backExponent) + std::pow(deep, backExponent) <= 1;
}

XnPoint3D TorsoSlice::OutlinePoint(float angle, float height, float backExponent) const {
  const float sine = std::sin(angle);
  const float cosine = std::cos(angle);
  if (sine <= 0) return {cosine * halfWidth, height, sine * frontRadius};
  // Raising sine and cosine to 2/n makes their nth powers add up to 1 again. With n = 3 at 45
  // degrees both become 0.794, whose cube is 0.5. The sign of the cosine is put back afterwards,
  // as a negative base with a fractional exponent gives NaN.
  const float power = 2 / backExponent;
  return {std::copysign(std::pow(std::abs(cosine), power), cosine) * halfWidth, height,
          std::pow(sine, power) * backRadius};
}

void TorsoModel::SetSliceCount(int count, float bottomMm, float topMm) {
  bottom = bottomMm;
  top = topMm;
  sliceSpacing = count >= 1 ? (top - bottom) / static_cast<float>(count) : 0;
  // An inverse of 0 sends every height to position 0 when there is no spacing to divide by.
  inverseSliceSpacing = sliceSpacing > 0 ? 1 / sliceSpacing : 0;
  slices.assign(std::max(count, 0), {});
}

void TorsoModel::ComputeBounds() {
  const auto largest = [&](float TorsoSlice::*radius) {
    return slices.empty() ? 0 : std::ranges::max(slices, {}, radius).*radius;
  };
  const float halfWidth = largest(&TorsoSlice::halfWidth);
  boundingBox = {-halfWidth, bottom, -largest(&TorsoSlice::frontRadius),
                 halfWidth,  top,    largest(&TorsoSlice::backRadius)};
}

void TorsoModel::ComputePointSamples(int rows, int pointsPerRow) {
  TrackerDebugLog::Line("ComputePointSamples");
  pointSamples.clear();
  pointSamplesFP.clear();
  for (int row = 0; row < rows; ++row) {
    // Dividing by rows - 1 puts the last row exactly on the top: five rows from -200 to 200 lie
    // 100 apart.
    const float height = static_cast<float>(row) / static_cast<float>(rows - 1) * (top - bottom) + bottom;
    const TorsoSlice slice = InterpolateSlice(height);
    if (slice.IsEmpty()) continue;
    for (int step = 0; step < pointsPerRow; ++step) {
      const float angle = static_cast<float>(step) / static_cast<float>(pointsPerRow) * (2 * std::numbers::pi_v<float>);
      const XnPoint3D point = slice.OutlinePoint(angle, height, backExponent);
      pointSamples.push_back({CutToMicrometres(point.X), CutToMicrometres(point.Y), CutToMicrometres(point.Z)});
      pointSamplesFP.push_back(ToFixedPoint(pointSamples.back(), 0));
    }
  }
}

void TorsoModel::SetPointSamples(std::span<const XnPoint3D> points) {
  pointSamples.assign(points.begin(), points.end());
  pointSamplesFP.clear();
  for (const XnPoint3D& point : points)
    pointSamplesFP.push_back(ToFixedPoint(point, 0));
}

int TorsoModel::GetSliceIndex(float height) const {
  const float position = (height - bottom) * inverseSliceSpacing;
  // The top itself would give one index too many: with four slices from -200 to 200, height 200
  // gives 4 and is held at 3.
  return position > 0 ? static_cast<int>(std::min(position, static_cast<float>(slices.size()) - 1)) : 0;
}

TorsoSlice TorsoModel::InterpolateSlice(float height) const {
  const int count = static_cast<int>(slices.size());
  if (count < 2) return count == 1 ? slices[0] : TorsoSlice{};

  // Radii belong to slice centers, hence the half. With a spacing of 100 from -200, height -125
  // gives 0.25, a quarter of the way from the first slice to the second.
  const float unbounded = (height - bottom) * inverseSliceSpacing - 0.5f;
  const float position = unbounded > 0 ? std::min(unbounded, static_cast<float>(count - 1)) : 0;
  // Stopping at count - 2 keeps lower + 1 inside the stack; at the last center the share is then
  // 1.
  const int lower = std::min(static_cast<int>(position), count - 2);
  const float share = position - static_cast<float>(lower);
  const auto between = [&](float TorsoSlice::*radius) {
    return slices[lower].*radius + share * (slices[lower + 1].*radius - slices[lower].*radius);
  };
  return {between(&TorsoSlice::halfWidth), between(&TorsoSlice::frontRadius), between(&TorsoSlice::backRadius)};
}
