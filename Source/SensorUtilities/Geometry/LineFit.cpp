/*
 * Fits lines and principal axes to points that are kept only as weighted sums. AddPoint gathers
 * the sums relative to the origin, ComputeAxes turns them into a covariance matrix, and its
 * eigenvectors are the axes. FitLine and FitLineThrough take the widest axis as their direction,
 * so both rest on ComputeAround.
 */
#include "SensorUtilities/Geometry/LineFit.h"

#include <algorithm>

#include "SensorUtilities/Geometry/EigenSymmetric3x3.h"

namespace {

// The spread around the point that lies this far from the mean.
ZoPrincipalAxes ComputeAxes(const LineFitAccumulator& points, const std::array<double, 3>& offset) {
  // The total weight decides, not the count: points that all weigh 0 are treated like no points.
  if (points.totalWeight <= 0) return {};
  const auto covariance = [&](int product, int a, int b) {
    const double n = points.totalWeight;
    // Mean of the products minus product of the means is the covariance around the mean. Moving
    // the center away by an offset adds the product of its components.
    return static_cast<float>(points.products[product] / n - points.sums[a] / n * (points.sums[b] / n) +
                              offset[a] * offset[b]);
  };
  auto [variances, axes] = EigenSymmetric3x3({covariance(0, 0, 0), covariance(1, 0, 1), covariance(2, 0, 2),
                                              covariance(3, 1, 1), covariance(4, 1, 2), covariance(5, 2, 2)});
  // Rounding can push the variance of flat or collinear points a little below zero, and a root of
  // it would then fail.
  for (float& variance : variances)
    variance = std::max(variance, 0.0f);
  return {axes, variances};
}

}  // namespace

void LineFitAccumulator::AddPoint(const XnPoint3D& p, float weight) {
  // Differences from an origin near the points stay small, so less is lost when ComputeAxes
  // subtracts the squared mean.
  const double x = p.X - origin.X, y = p.Y - origin.Y, z = p.Z - origin.Z;
  const double wx = weight * x, wy = weight * y, wz = weight * z;
  ++count;
  totalWeight += weight;
  sums[0] += wx;
  sums[1] += wy;
  sums[2] += wz;
  products[0] += wx * x;
  products[1] += wx * y;
  products[2] += wx * z;
  products[3] += wy * y;
  products[4] += wy * z;
  products[5] += wz * z;
}

XnPoint3D LineFitAccumulator::Mean() const {
  if (totalWeight <= 0) return {0, 0, 0};
  return origin + XnVector3D{static_cast<float>(sums[0] / totalWeight), static_cast<float>(sums[1] / totalWeight),
                             static_cast<float>(sums[2] / totalWeight)};
}

Line3D<float> LineFitAccumulator::FitLine() const {
  return FitLineThrough(Mean());
}

Line3D<float> LineFitAccumulator::FitLineThrough(const XnPoint3D& point) const {
  if (totalWeight <= 0) return {point, {0, 0, 0}};
  return {point, GetColumn(ZoPrincipalAxes::ComputeAround(*this, point).axes, 0)};
}

ZoPrincipalAxes ZoPrincipalAxes::Compute(const LineFitAccumulator& points) {
  return ComputeAxes(points, {});
}

ZoPrincipalAxes ZoPrincipalAxes::ComputeAround(const LineFitAccumulator& points, const XnPoint3D& center) {
  // The sign of the offset does not matter, since it enters only as products of two components.
  const XnVector3D offset = points.Mean() - center;
  return ComputeAxes(points, {offset.X, offset.Y, offset.Z});
}
