#include "SceneAnalysis/Floor/FloorPlane.h"

std::optional<ShiftPlane> PlaneFit::Solve() const {
  const double xx = m_sums.xx, xy = m_sums.xy, yy = m_sums.yy, x = m_sums.x, y = m_sums.y, n = m_sums.n, xs = m_sums.xs,
               ys = m_sums.ys, s = m_sums.s;
  // The symmetric matrix (xx xy x; xy yy y; x y n), inverted by its adjugate.
  const double i00 = yy * n - y * y, i01 = x * y - xy * n, i02 = xy * y - x * yy;
  const double i11 = xx * n - x * x, i12 = xy * x - xx * y, i22 = xx * yy - xy * xy;
  const double determinant = xx * i00 + xy * i01 + x * i02;
  if (std::abs(determinant) <= 1e-8) return {};
  return ShiftPlane{static_cast<float>((i00 * xs + i01 * ys + i02 * s) / determinant),
                    static_cast<float>((i01 * xs + i11 * ys + i12 * s) / determinant),
                    static_cast<float>((i02 * xs + i12 * ys + i22 * s) / determinant)};
}
