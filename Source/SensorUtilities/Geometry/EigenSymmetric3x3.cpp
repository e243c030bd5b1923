#include "SensorUtilities/Geometry/EigenSymmetric3x3.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr float Negligible = 0x1p-30f;
constexpr int MaxIterations = 50;
constexpr float WorkingSize = 1000;        // to which the largest entry is scaled before
constexpr float MinScalableSize = 1e-30f;  // the scale of smaller entries would not be finite

// A tridiagonal matrix on its way to a diagonal one, and the vectors so far, in columns.
struct Tridiagonal {
  float diagonal[3];
  float offDiagonal[3];  // the last one is always 0
  float vectors[3][3];
};

// Householder's reduction: a reflection in the x-y plane that takes (xz, yz) to the y axis.
Tridiagonal Reduce(const SymmetricMatrix3x3& m) {
  Tridiagonal result{{m.xx, m.yy, m.zz}, {m.xy, 0, 0}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  auto& [d, e, v] = result;
  if (const float length = std::hypot(m.xz, m.yz); length > 0) {
    e[1] = m.yz > 0 ? -length : length;
    const float x = m.xz / e[1], y = m.yz / e[1];
    d[0] = y * y * m.xx - 2 * x * y * m.xy + x * x * m.yy;
    d[1] = x * x * m.xx + 2 * x * y * m.xy + y * y * m.yy;
    e[0] = x * y * (m.yy - m.xx) + (x * x - y * y) * m.xy;
    v[0][0] = -y;
    v[0][1] = x;
    v[1][0] = x;
    v[1][1] = y;
  }
  // The general reduction reflects the first axis too; callers see it in the signs of the vectors.
  if (e[0] != 0) {
    e[0] = -e[0];
    v[0][0] = -v[0][0];
    v[1][0] = -v[1][0];
  }
  return result;
}

// One implicit QL step on the rows first to last, whose off-diagonal elements are not 0. Answers by how much it has
// shifted the diagonal from first on.
float QLStep(Tridiagonal& matrix, int first, int last) {
  auto& [d, e, v] = matrix;
  const float half = (d[first + 1] - d[first]) / (2 * e[first]);
  const float root = half < 0 ? half - std::hypot(half, 1.0f) : half + std::hypot(half, 1.0f);
  const float shift = d[first] - e[first] / root;
  const float next = e[first] * root;
  const float nextOff = e[first + 1];
  d[first] = e[first] / root;
  d[first + 1] = next;
  for (int i = first + 2; i < 3; ++i)
    d[i] -= shift;

  float p = d[last];
  float c = 1, c2 = 1, c3 = 1;
  float s = 0, s2 = 0;
  for (int i = last - 1; i >= first; --i) {
    c3 = c2;
    c2 = c;
    s2 = s;
    const float g = c * e[i];
    const float h = c * p;
    const float r = std::hypot(p, e[i]);
    e[i + 1] = s * r;
    s = r > 0 ? e[i] / r : 0;
    c = r > 0 ? p / r : 1;
    p = c * d[i] - s * g;
    d[i + 1] = h + s * (c * g + s * d[i]);
    for (auto& row : v) {
      const float right = row[i + 1];
      row[i + 1] = s * row[i] + c * right;
      row[i] = c * row[i] - s * right;
    }
  }
  p = -s * s2 * c3 * nextOff * e[first] / next;
  e[first] = s * p;
  d[first] = c * p;
  return shift;
}

void Diagonalise(Tridiagonal& matrix) {
  auto& [d, e, v] = matrix;
  float shift = 0;
  float largest = 0;
  for (int first = 0; first < 3; ++first) {
    largest = std::max(largest, std::abs(d[first]) + std::abs(e[first]));
    const float negligible = Negligible * largest;
    int last = first;
    while (std::abs(e[last]) > negligible)
      ++last;
    if (last > first)
      for (int i = 0; i < MaxIterations && std::abs(e[first]) > negligible; ++i)
        shift += QLStep(matrix, first, last);
    d[first] += shift;
    e[first] = 0;
  }
}

void SortDescending(Tridiagonal& matrix) {
  auto& [d, e, v] = matrix;
  for (int i = 0; i < 2; ++i) {
    const auto largest = std::max_element(d + i, d + 3) - d;
    if (largest == i) continue;
    std::swap(d[i], d[largest]);
    for (auto& row : v)
      std::swap(row[i], row[largest]);
  }
}

}  // namespace

EigenSystem3x3 EigenSymmetric3x3(const SymmetricMatrix3x3& m) {
  const float largest =
      std::max({std::abs(m.xx), std::abs(m.xy), std::abs(m.xz), std::abs(m.yy), std::abs(m.yz), std::abs(m.zz)});
  const float scale = largest > MinScalableSize ? WorkingSize / largest : 1;
  Tridiagonal matrix = Reduce({m.xx * scale, m.xy * scale, m.xz * scale, m.yy * scale, m.yz * scale, m.zz * scale});
  Diagonalise(matrix);
  SortDescending(matrix);

  const auto& [d, e, v] = matrix;
  const XnVector3D x{v[0][0], v[1][0], v[2][0]}, y{v[0][1], v[1][1], v[2][1]}, z{v[0][2], v[1][2], v[2][2]};
  return {{d[0] / scale, d[1] / scale, d[2] / scale}, FromColumns(x, y, Dot(Cross(x, y), z) < 0 ? -z : z)};
}
