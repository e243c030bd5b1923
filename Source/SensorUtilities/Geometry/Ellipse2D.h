#pragma once

#include <optional>

#include "SensorUtilities/Geometry/Vector2.h"

// An ellipse in the image.
struct Ellipse2D {
  ImagePoint center;
  ImagePoint majorAxis{1, 0};  // a unit vector
  float majorRadius = 0;
  float minorRadius = 0;

  ImagePoint MinorAxis() const { return {-majorAxis.y, majorAxis.x}; }
};

// Sums of the powers of the coordinates of some points: x2y is the sum of x * x * y. The fit loses digits when the
// points are dozens of radii from the origin.
struct ConicMoments {
  double x4 = 0, x3y = 0, x2y2 = 0, xy3 = 0, y4 = 0;
  double x3 = 0, x2y = 0, xy2 = 0, y3 = 0;
  double x2 = 0, xy = 0, y2 = 0;
  double x = 0, y = 0;
  double count = 0;

  void AddPoint(ImagePoint p);
};

// The direct least-squares fit of Fitzgibbon, Pilu and Fisher in the stable form of Halir and Flusser. Nothing for
// fewer than three points, or when no ellipse comes of them.
std::optional<Ellipse2D> FitEllipseToMoments(const ConicMoments& moments);
