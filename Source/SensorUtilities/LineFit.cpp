/*
 * Sums up weighted points one by one, then derives their mean and principal axes from the sums
 * without keeping the points. Coordinates are taken relative to the origin, which must therefore
 * stay the same from the first point to the last result.
 */
#include "LineFit.h"

#include <algorithm>

#include "EigenSymmetric3x3.h"

void LineFitAccumulator::AddPoint(const XnPoint3D& p, float pointWeight) {
  const double x = p.X - origin.X, y = p.Y - origin.Y, z = p.Z - origin.Z, w = pointWeight;
  ++count;
  weight += w;
  sums[0] += w * x, sums[1] += w * y, sums[2] += w * z;
  // In the order xx, xy, xz, yy, yz, zz, which the indices in Compute rely on.
  products[0] += w * x * x, products[1] += w * x * y, products[2] += w * x * z;
  products[3] += w * y * y, products[4] += w * y * z, products[5] += w * z * z;
}

XnPoint3D LineFitAccumulator::Mean() const {
  if (!(weight > 0)) return {0, 0, 0};
  return origin + XnVector3D{static_cast<float>(sums[0] / weight), static_cast<float>(sums[1] / weight),
                             static_cast<float>(sums[2] / weight)};
}

ZoPrincipalAxes ZoPrincipalAxes::Compute(const LineFitAccumulator& points) {
  if (!(points.weight > 0)) return {};
  // The mean product minus the product of the means. Two points of weight 1 at x = 1 and 3 give 10
  // / 2 - 2 * 2 = 1.
  const auto covariance = [&](int product, int a, int b) {
    const double w = points.weight;
    return static_cast<float>(points.products[product] / w - points.sums[a] / w * (points.sums[b] / w));
  };
  auto [variances, axes] = EigenSymmetric3x3({covariance(0, 0, 0), covariance(1, 0, 1), covariance(2, 0, 2),
                                              covariance(3, 1, 1), covariance(4, 1, 2), covariance(5, 2, 2)});
  // Rounding can leave a variance that should be zero slightly negative.
  for (float& variance : variances)
    variance = std::max(variance, 0.0f);
  return {axes, variances};
}
