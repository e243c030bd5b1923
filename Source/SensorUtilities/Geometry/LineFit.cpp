#include "SensorUtilities/Geometry/LineFit.h"

#include <algorithm>

#include "SensorUtilities/Geometry/EigenSymmetric3x3.h"

void LineFitAccumulator::AddPoint(const XnPoint3D& p) {
  const double x = p.X - origin.X, y = p.Y - origin.Y, z = p.Z - origin.Z;
  ++count;
  sums[0] += x, sums[1] += y, sums[2] += z;
  products[0] += x * x, products[1] += x * y, products[2] += x * z;
  products[3] += y * y, products[4] += y * z, products[5] += z * z;
}

XnPoint3D LineFitAccumulator::Mean() const {
  if (count == 0) return {0, 0, 0};
  return origin + XnVector3D{static_cast<float>(sums[0] / count), static_cast<float>(sums[1] / count),
                             static_cast<float>(sums[2] / count)};
}

ZoPrincipalAxes ZoPrincipalAxes::Compute(const LineFitAccumulator& points) {
  if (points.count == 0) return {};
  const auto covariance = [&](int product, int a, int b) {
    const double n = points.count;
    return static_cast<float>(points.products[product] / n - points.sums[a] / n * (points.sums[b] / n));
  };
  auto [variances, axes] = EigenSymmetric3x3({covariance(0, 0, 0), covariance(1, 0, 1), covariance(2, 0, 2),
                                              covariance(3, 1, 1), covariance(4, 1, 2), covariance(5, 2, 2)});
  for (float& variance : variances)
    variance = std::max(variance, 0.0f);
  return {axes, variances};
}
