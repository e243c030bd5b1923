#include "Research/NewFeatureExtraction/Silhouette/ContourSmoothing.h"

#include <algorithm>

namespace {

constexpr float CurvatureThreshold = 4e-5f;  // squared, per square millimetre: a radius of 158 mm

// A point of a curve with the curve's first two derivatives.
struct CurvePoint {
  XnPoint3D position;
  XnVector3D velocity;
  XnVector3D acceleration;

  // The point that the parabola through this one reaches after a time.
  CurvePoint Advanced(float t) const {
    return {position + t * (velocity + t / 2 * acceleration), velocity + t * acceleration, acceleration};
  }
  // Not a number where the curve stands still.
  float SquaredCurvature() const {
    const float squaredSpeed = SquaredLength(velocity);
    return SquaredLength(Cross(velocity, acceleration)) / (squaredSpeed * squaredSpeed * squaredSpeed);
  }
};

// The least-squares parabolas through a window of points that slides along a contour. The sums are whole numbers, so
// nothing piles up on the way.
class SlidingParabola {
public:
  // The window starts on the first points.
  SlidingParabola(std::span<const ContourPoint> points, int halfWindow)
      : m_nHalf(halfWindow), m_nCount(2 * m_nHalf + 1) {
    for (int t = -m_nHalf; t <= m_nHalf; ++t) {
      const ContourPoint& point = points[t + m_nHalf];
      m_columns.Add(point.column, t);
      m_rows.Add(point.row, t);
      m_shifts.Add(point.shift, t);
      m_nSumT2 += t * t;
      m_nSumT4 += t * t * t * t;
    }
  }

  void Slide(const ContourPoint& leaving, const ContourPoint& entering) {
    m_columns.Slide(leaving.column, entering.column, m_nHalf);
    m_rows.Slide(leaving.row, entering.row, m_nHalf);
    m_shifts.Slide(leaving.shift, entering.shift, m_nHalf);
  }

  // The parabola's point at the middle of the window, in the image.
  CurvePoint Fit() const {
    const auto each = [&](auto term) {
      return XnVector3D{static_cast<float>(term(m_columns)), static_cast<float>(term(m_rows)),
                        static_cast<float>(term(m_shifts))};
    };
    const auto determinant = static_cast<float>(m_nCount * m_nSumT4 - m_nSumT2 * m_nSumT2);
    return {
        each([&](const Sums& sums) { return m_nSumT4 * sums.plain - m_nSumT2 * sums.timesT2; }) / determinant,
        each([&](const Sums& sums) { return sums.timesT; }) * (1 / static_cast<float>(m_nSumT2)),
        each([&](const Sums& sums) { return m_nCount * sums.timesT2 - m_nSumT2 * sums.plain; }) * (2 / determinant)};
  }

private:
  // The moments of one coordinate's values; t counts points from the middle of the window.
  struct Sums {
    int plain = 0, timesT = 0, timesT2 = 0;

    void Add(int value, int t) {
      plain += value;
      timesT += t * value;
      timesT2 += t * t * value;
    }
    void Slide(int leaving, int entering, int half) {
      Add(-leaving, -half);
      timesT2 += plain - 2 * timesT;
      timesT -= plain;
      Add(entering, half);
    }
  };

  int m_nHalf;
  int m_nCount;
  int m_nSumT2 = 0;
  int m_nSumT4 = 0;
  Sums m_columns, m_rows, m_shifts;
};

// A point is its pixel's ray times its depth, and the depth grows with its own square for each shift.
CurvePoint InWorld(const CurvePoint& image, const WorldPointConverter& converter, const ShiftTables& tables,
                   float growthPerShift) {
  const float depth = tables.ShiftToDepthF(image.position.Z);
  const float growth = depth * growthPerShift;
  const float shiftVelocity = image.velocity.Z;
  const float depthVelocity = depth * growth * shiftVelocity;
  const float depthAcceleration = depth * growth * (image.acceleration.Z + 2 * growth * shiftVelocity * shiftVelocity);

  const float factor = converter.PixelSizeFactor();
  const XnVector3D ray = converter.ProjectiveToRealWorld(image.position.X, image.position.Y, 1);
  const XnVector3D rayVelocity{factor * image.velocity.X, -factor * image.velocity.Y, 0};
  const XnVector3D rayAcceleration{factor * image.acceleration.X, -factor * image.acceleration.Y, 0};
  return {ray * depth, rayVelocity * depth + ray * depthVelocity,
          rayAcceleration * depth + rayVelocity * (2 * depthVelocity) + ray * depthAcceleration};
}

}  // namespace

bool SmoothContour(std::span<ContourPoint> points, int halfWindow, const WorldPointConverter& converter,
                   const ShiftTables& tables) {
  const int count = static_cast<int>(points.size());
  if (count < 2 * halfWindow + 1) return false;

  const float growthPerShift = tables.ShiftTimesDepth() > 0 ? 1 / tables.ShiftTimesDepth() : 0;
  SlidingParabola window(points, halfWindow);
  float previousCurvature = 0, curvatureBeforeThat = 0;
  for (int i = 0; i < count; ++i) {
    // Near the ends of the contour the window stands still.
    const int middle = std::clamp(i, halfWindow, count - 1 - halfWindow);
    if (i == middle && i > halfWindow) window.Slide(points[i - halfWindow - 1], points[i + halfWindow]);
    CurvePoint image = window.Fit();
    if (i != middle) image = image.Advanced(static_cast<float>(i - middle));
    const CurvePoint world = InWorld(image, converter, tables, growthPerShift);

    ContourPoint& point = points[i];
    point.smoothed = image.position;
    point.smoothedWorld = world.position;
    point.normal = Normalize3(Cross(world.position, world.velocity));

    const float curvature = world.SquaredCurvature();
    if (i >= 2) {
      points[i - 1].corner = (previousCurvature > CurvatureThreshold) & (previousCurvature > curvatureBeforeThat) &
                             (previousCurvature > curvature);
    }
    curvatureBeforeThat = previousCurvature;
    previousCurvature = curvature;
  }
  return true;
}
