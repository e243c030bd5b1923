#include "Research/NewFeatureExtraction/Torso/TorsoSlices.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"
#include "SensorUtilities/Geometry/Ellipse2D.h"

namespace {

constexpr float BackRadiusMm = 100;
constexpr double MinDeterminant = 1e-8;

// The ellipse lies in the plane of x and z.
std::optional<Ellipse2D> FitEllipse(std::span<const XnPoint3D> points) {
  if (points.empty()) return std::nullopt;
  XnPoint3D mean{0, 0, 0};
  for (const XnPoint3D& point : points)
    mean += point;
  mean /= static_cast<float>(points.size());

  ConicMoments moments;
  for (const XnPoint3D& point : points)
    moments.AddPoint({point.X - mean.X, point.Z - mean.Z});
  std::optional<Ellipse2D> ellipse = FitEllipseToMoments(moments);
  if (ellipse) ellipse->center = ellipse->center + ImagePoint{mean.X, mean.Z};
  return ellipse;
}

// The smaller z at which the ellipse meets x = 0.
std::optional<float> FrontOnAxis(const Ellipse2D& ellipse) {
  // Scaled so that the ellipse is the unit circle, the axis is start + z * direction.
  const auto scaled = [&](ImagePoint v) {
    return ImagePoint{Dot(v, ellipse.majorAxis) / ellipse.majorRadius,
                      Dot(v, ellipse.MinorAxis()) / ellipse.minorRadius};
  };
  const ImagePoint start = scaled(-ellipse.center);
  const ImagePoint direction = scaled({0, 1});
  const double square = Dot(direction, direction), halfLinear = Dot(start, direction), constant = Dot(start, start) - 1;
  const double discriminant = halfLinear * halfLinear - square * constant;
  if (!(square > 0 && discriminant >= 0)) return std::nullopt;
  return static_cast<float>((-halfLinear - std::sqrt(discriminant)) / square);
}

void LogRadii(const char* title, std::span<const TorsoSlice> slices) {
  TrackerDebugLog::Line(title);
  for (size_t i = 0; i < slices.size(); ++i)
    TrackerDebugLog::Line(i, ": ", slices[i].frontRadius, ' ', slices[i].backRadius, ' ', slices[i].halfWidth);
}

}  // namespace

void GatherSlicePoints(const MultiResLevel& level, const Array2D<uint8_t>& mask, const Rect2D& box,
                       const Frame3D& torso, const TorsoModel& model, PerSlice<SlicePoints>& slices) {
  for (SlicePoints& slice : slices) {
    slice.points.clear();
    slice.extent = {};
  }
  for (int y = box.minY; y <= box.maxY; ++y) {
    for (int x = box.minX; x <= box.maxX; ++x) {
      if (!mask(x, y)) continue;
      const XnPoint3D point = torso.ToLocal(level.converter->PixelToWorld(x, y, level.depth(x, y)));
      if (!model.CoversHeight(point.Y)) continue;
      const int slice = model.GetSliceIndex(point.Y);
      const int neighbour = model.SliceCenter(slice) > point.Y ? slice - 1 : slice + 1;
      slices[slice].Add(point);
      if (0 <= neighbour && neighbour < TorsoModel::SliceCount) slices[neighbour].Add(point);
    }
  }
}

TorsoSlice FitFrontParabola(const SlicePoints& slice) {
  double sumX2 = 0, sumX4 = 0, sumX2Z = 0, sumZ = 0;
  for (const XnPoint3D& point : slice.points) {
    const double x2 = double{point.X} * point.X;
    sumX2 += x2;
    sumX4 += x2 * x2;
    sumX2Z += x2 * point.Z;
    sumZ += point.Z;
  }
  const double determinant = sumX4 * static_cast<double>(slice.points.size()) - sumX2 * sumX2;
  if (std::abs(determinant) <= MinDeterminant) return {};
  const float apex = static_cast<float>((sumX4 * sumZ - sumX2 * sumX2Z) / determinant);
  return {slice.HalfWidth(), std::max(-apex, 0.0f), BackRadiusMm};
}

TorsoSlice FitSliceEllipse(const SlicePoints& slice, float frontRadiusScale, int number) {
  const std::optional<Ellipse2D> ellipse = FitEllipse(slice.points);
  TrackerDebugLog::Line(number, ellipse ? " ellipse okay" : " ellipse bad");
  if (!ellipse) return {};

  TorsoSlice result;
  if (const std::optional<float> front = FrontOnAxis(*ellipse))
    result = {slice.HalfWidth(), std::max(-frontRadiusScale * *front, 0.0f), BackRadiusMm};
  else
    TrackerDebugLog::Line(number, " ellipse int count 0");

  TrackerDebugLog::Line(number, " ellipse check ", result.frontRadius, ' ', slice.extent.minZ);
  const bool farBeforeThePoints = result.frontRadius > -2 * slice.extent.minZ;
  return farBeforeThePoints ? TorsoSlice{} : result;
}

void FillInRadii(std::span<TorsoSlice> slices) {
  LogRadii("BEFORE FILL-IN Radii:", slices);
  for (size_t i = 1; i + 1 < slices.size(); ++i) {
    const TorsoSlice &below = slices[i - 1], &above = slices[i + 1];
    if (slices[i].halfWidth == 0 && below.halfWidth > 0 && above.halfWidth > 0)
      slices[i] = {(below.halfWidth + above.halfWidth) / 2, (below.frontRadius + above.frontRadius) / 2,
                   (below.backRadius + above.backRadius) / 2};
  }
  LogRadii("AFTER FILL-IN Radii:", slices);
}
