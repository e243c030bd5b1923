#include "SensorUtilities/Geometry/Ellipse2D.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

constexpr double MinDeterminant = 1e-8;

// Fourth powers of pixel coordinates leave a float no digits for the shape, so the fit has its own matrices.
using Triple = std::array<double, 3>;
using Rows = std::array<Triple, 3>;

double DotOf(const Triple& a, const Triple& b) {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

Triple CrossOf(const Triple& a, const Triple& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

Triple Times(const Triple& a, double k) {
  return {a[0] * k, a[1] * k, a[2] * k};
}

Triple Times(const Rows& m, const Triple& v) {
  return {DotOf(m[0], v), DotOf(m[1], v), DotOf(m[2], v)};
}

// Row k is at right angles to the two other rows of m.
Rows Cofactors(const Rows& m) {
  return {CrossOf(m[1], m[2]), CrossOf(m[2], m[0]), CrossOf(m[0], m[1])};
}

// The real solutions of an equation.
struct RealRoots {
  Triple values{};  // ascending
  int count = 0;
};

// x^3 + b x^2 + c x + d = 0
RealRoots SolveCubic(double b, double c, double d) {
  const double p = (3 * c - b * b) / 9;
  const double q = (9 * b * c - 27 * d - 2 * b * b * b) / 54;
  const double discriminant = q * q + p * p * p;
  if (discriminant >= 0) {
    const double root = std::sqrt(discriminant);
    return {{std::cbrt(q + root) + std::cbrt(q - root) - b / 3}, 1};
  }
  const double angle = std::acos(std::clamp(q / std::sqrt(-p * p * p), -1.0, 1.0));
  const auto root = [&](int turns) {
    return 2 * std::sqrt(-p) * std::cos((angle + 2 * std::numbers::pi * turns) / 3) - b / 3;
  };
  return {{root(1), root(2), root(0)}, 3};
}

RealRoots EigenvaluesOf3x3(const Rows& m) {
  const Rows cofactors = Cofactors(m);
  return SolveCubic(-(m[0][0] + m[1][1] + m[2][2]), cofactors[0][0] + cofactors[1][1] + cofactors[2][2],
                    -DotOf(m[0], cofactors[0]));
}

Triple EigenvectorOf3x3(Rows m, double eigenvalue) {
  for (int k = 0; k < 3; ++k)
    m[k][k] -= eigenvalue;
  const Triple longest = std::ranges::max(Cofactors(m), {}, [](const Triple& v) { return DotOf(v, v); });
  const double squaredLength = DotOf(longest, longest);
  return squaredLength > 0 ? Times(longest, 1 / std::sqrt(squaredLength)) : Triple{1, 0, 0};
}

// a x^2 + 2 b x y + c y^2 + 2 d x + 2 e y + f = 0
std::optional<Ellipse2D> ConicToEllipse(double a, double b, double c, double d, double e, double f) {
  const double determinant = a * c - b * b;
  if (!(determinant > 0)) return std::nullopt;
  const double centerX = (b * e - c * d) / determinant;
  const double centerY = (b * d - a * e) / determinant;

  // Around the center, scale it to a x^2 + 2 b x y + c y^2 = 1.
  const double atCenter = d * centerX + e * centerY + f;
  if (!(atCenter * a < 0)) return std::nullopt;
  a /= -atCenter;
  b /= -atCenter;
  c /= -atCenter;

  // One Jacobi rotation takes the mixed term away.
  double tangent = 0;
  if (b != 0) {
    const double theta = (c - a) / (2 * b);
    tangent = (theta < 0 ? -1 : 1) / (std::abs(theta) + std::sqrt(theta * theta + 1));
  }
  const auto cosine = static_cast<float>(1 / std::sqrt(1 + tangent * tangent));
  const auto sine = static_cast<float>(tangent * cosine);
  const double first = a - tangent * b, second = c + tangent * b;

  const Ellipse2D ellipse{.center = {static_cast<float>(centerX), static_cast<float>(centerY)},
                          .majorAxis = first >= second ? ImagePoint{sine, cosine} : ImagePoint{-cosine, sine},
                          .majorRadius = static_cast<float>(1 / std::sqrt(std::min(first, second))),
                          .minorRadius = static_cast<float>(1 / std::sqrt(std::max(first, second)))};
  if (!std::isfinite(ellipse.center.x + ellipse.center.y + ellipse.majorRadius + ellipse.minorRadius))
    return std::nullopt;
  return ellipse;
}

}  // namespace

void ConicMoments::AddPoint(ImagePoint p) {
  const double px = p.x, py = p.y, xx = px * px, yy = py * py, mixed = px * py;
  x4 += xx * xx;
  x3y += xx * mixed;
  x2y2 += xx * yy;
  xy3 += mixed * yy;
  y4 += yy * yy;
  x3 += xx * px;
  x2y += xx * py;
  xy2 += px * yy;
  y3 += yy * py;
  x2 += xx;
  xy += mixed;
  y2 += yy;
  x += px;
  y += py;
  ++count;
}

std::optional<Ellipse2D> FitEllipseToMoments(const ConicMoments& m) {
  if (m.count < 3) return std::nullopt;

  // The scatter of the quadratic terms (x^2, xy, y^2), of the linear ones (x, y, 1), and between them.
  Rows quadratic{{{m.x4, m.x3y, m.x2y2}, {m.x3y, m.x2y2, m.xy3}, {m.x2y2, m.xy3, m.y4}}};
  const Rows linear{{{m.x2, m.xy, m.x}, {m.xy, m.y2, m.y}, {m.x, m.y, m.count}}};
  const Rows mixed{{{m.x3, m.x2y, m.x2}, {m.x2y, m.xy2, m.xy}, {m.xy2, m.y3, m.y2}}};
  const Rows adjugate = Cofactors(linear);
  const double determinant = DotOf(linear[0], adjugate[0]);
  if (std::abs(determinant) <= MinDeterminant) return std::nullopt;

  // The best linear coefficients follow from the quadratic ones, which leaves a problem in three unknowns.
  Rows linearPerQuadratic;
  for (int row = 0; row < 3; ++row) {
    linearPerQuadratic[row] = Times(Times(adjugate, mixed[row]), -1 / determinant);
    for (int column = 0; column < 3; ++column)
      quadratic[row][column] += DotOf(linearPerQuadratic[row], mixed[column]);
  }
  const Rows constrained{Times(quadratic[2], 0.5), Times(quadratic[1], -1), Times(quadratic[0], 0.5)};

  const RealRoots eigenvalues = EigenvaluesOf3x3(constrained);
  for (int i = 0; i < eigenvalues.count; ++i) {
    const Triple conic = EigenvectorOf3x3(constrained, eigenvalues.values[i]);
    const auto [a, b, c] = conic;
    if (!(4 * a * c - b * b > 0)) continue;  // a hyperbola or a parabola
    const auto linearCoefficient = [&](int k) {
      return conic[0] * linearPerQuadratic[0][k] + conic[1] * linearPerQuadratic[1][k] +
             conic[2] * linearPerQuadratic[2][k];
    };
    return ConicToEllipse(a, b / 2, c, linearCoefficient(0) / 2, linearCoefficient(1) / 2, linearCoefficient(2));
  }
  return std::nullopt;
}
