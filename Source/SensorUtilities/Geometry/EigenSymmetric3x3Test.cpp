/*
 * Tests EigenSymmetric3x3 on matrices whose results are known, signs of the vectors included, and
 * on many pseudo-random ones. For the latter it checks what defines the answer: values in
 * descending order, a right-handed frame of unit vectors, and a matrix that only stretches each
 * vector by its value.
 */
#include "SensorUtilities/Geometry/EigenSymmetric3x3.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// 1 / sqrt(2), for unit vectors halfway between two axes.
constexpr float H = 0.70710678f;

// The matrix lists xx, xy, xz, yy, yz, zz; vectors[k] belongs to values[k].
struct Case {
  SymmetricMatrix3x3 matrix;
  std::array<float, 3> values;
  XnVector3D vectors[3];
};

// The entry 1e-40 is too small to be scaled, and its last vector is -z because y, x, z would be
// left-handed. The last case is the one before it times 1000, with the same vectors.
const Case Cases[] = {
    {{1, 0, 0, 3, 0, 2}, {3, 2, 1}, {{0, 1, 0}, {0, 0, 1}, {1, 0, 0}}},
    {{0, 0, 0, 0, 0, 0}, {0, 0, 0}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}},
    {{4, 0, 0, 4, 0, 4}, {4, 4, 4}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}},
    {{0, 0, 0, 1e-40f, 0, 0}, {1e-40f, 0, 0}, {{0, 1, 0}, {1, 0, 0}, {0, 0, -1}}},
    {{2, 1, 0, 2, 0, 5}, {5, 3, 1}, {{0, 0, 1}, {H, H, 0}, {-H, H, 0}}},
    {{2e3f, 1e3f, 0, 2e3f, 0, 5e3f}, {5e3f, 3e3f, 1e3f}, {{0, 0, 1}, {H, H, 0}, {-H, H, 0}}},
};

TEST(EigenSymmetric3x3Test, KnownMatrices) {
  for (const Case& c : Cases) {
    const EigenSystem3x3 system = EigenSymmetric3x3(c.matrix);
    for (int k = 0; k < 3; ++k) {
      // For the zero matrix the tolerance is 0, so its values must be exact.
      EXPECT_NEAR(system.values[k], c.values[k], 1e-5 * c.values[0]);
      EXPECT_LT(Distance3(GetColumn(system.vectors, k), c.vectors[k]), 1e-5)
          << k << ": " << GetColumn(system.vectors, k) << ", not " << c.vectors[k];
    }
  }
}

// Sizes from tiny to huge, with zeros and equal entries among them.
TEST(EigenSymmetric3x3Test, VectorsAreARightHandedFrameThatTheMatrixOnlyStretches) {
  std::mt19937 random(7);
  for (int i = 0; i < 100000; ++i) {
    // Every third matrix has whole entries from -3 to 3; in the others each entry gets its own
    // power of two, from -30 to 29. The unsigned difference wraps and turns negative again as
    // ldexp's int.
    const auto entry = [&] { return std::ldexp(static_cast<float>(random() % 7) - 3, i % 3 ? random() % 60 - 30 : 0); };
    const SymmetricMatrix3x3 m{entry(), entry(), entry(), entry(), entry(), entry()};
    const float size = std::sqrt(m.xx * m.xx + m.yy * m.yy + m.zz * m.zz + m.xy * m.xy + m.xz * m.xz + m.yz * m.yz);
    const auto [values, vectors] = EigenSymmetric3x3(m);
    const XnVector3D x = GetColumn(vectors, 0), y = GetColumn(vectors, 1), z = GetColumn(vectors, 2);
    ASSERT_GE(values[0], values[1]);
    ASSERT_GE(values[1], values[2]);
    ASSERT_LT(Distance3(Cross(x, y), z), 1e-5);
    for (int k = 0; k < 3; ++k) {
      const XnVector3D v = GetColumn(vectors, k);
      const XnVector3D product{Dot({m.xx, m.xy, m.xz}, v), Dot({m.xy, m.yy, m.yz}, v), Dot({m.xz, m.yz, m.zz}, v)};
      ASSERT_NEAR(Length(v), 1, 1e-5);
      // Not a strict comparison, since a zero matrix has size 0.
      ASSERT_LE(Distance3(product, values[k] * v), 1e-5 * size);
    }
  }
}

}  // namespace
