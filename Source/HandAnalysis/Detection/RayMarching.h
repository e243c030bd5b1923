#pragma once

#include <optional>
#include <span>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Geometry/Vector2.h"
#include "SensorUtilities/Reports/Log.h"

// Finds the outline of an object by walks over the image that start on it and end where its surface does. Something in
// front of the object only interrupts a walk.
namespace RayMarching {

// A walk over the image, one pixel a step.
struct Ray {
  ImagePoint start;
  int startDepth;        // mm, the object's there, whatever the frame shows
  ImagePoint direction;  // a unit vector
};

// The last point on the object. Nothing when the walk does not find the outline within the maximum number of steps, or
// leaves the object for good before the minimum.
std::optional<ImagePoint> MarchRay(const ZoDepthMapContainer& frame, const Ray& ray, int minSteps, int maxSteps,
                                   LogLine& log);

// The depth (mm) of the object at its new center, from a walk that starts at the old one. Nothing when the object ends
// before the new center.
std::optional<int> CalcCenterDepth(const ZoDepthMapContainer& frame, ImagePoint oldCenter, int oldDepth,
                                   ImagePoint newCenter, int steps, LogLine& log);

// An ellipse in the image, 1.2 times as high as it is wide, like a head.
struct Outline {
  static constexpr float Height = 1.2f;

  ImagePoint center;
  float radius = 0;  // pixels, the vertical one
};

// The outline through the points that the rays of a full circle have found: an algebraic circle fit in an image
// stretched sideways. The upper points count most. Nothing for fewer than five points or when they lie on a line.
std::optional<Outline> CalcCenter(std::span<const std::optional<ImagePoint>> points);

}  // namespace RayMarching
