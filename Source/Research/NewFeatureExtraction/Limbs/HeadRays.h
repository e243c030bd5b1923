#pragma once

#include <array>
#include <optional>

#include "SensorUtilities/Geometry/Ellipse2D.h"
#include "SensorUtilities/Maps/LabelLookup.h"

// The outline of a head, found by walking outwards from a point on it. All places are pixels of one depth map.

// What became of one ray.
struct HeadRay {
  bool ok = false;  // it followed the head far enough and up to an edge
  Pixel end;        // its last pixel on the head
  int depth = 0;    // the mean of those on the head
};

// They go clockwise round the picture, and the first leads to the right.
inline constexpr int HeadRayCount = 32;
using HeadRays = std::array<HeadRay, HeadRayCount>;

// How far the rays go, in steps of one pixel.
struct HeadRayLengths {
  int least = 0;  // on the head, for a ray to count
  int inner = 0;  // within which the edge is expected
  int most = 0;
};

// The surface at the start has about the given depth. Rays that leave the bounds find no edge.
HeadRays CastHeadRays(const UserPixelTest& picture, const Rect2D& bounds, ImagePoint start, int depth,
                      const HeadRayLengths& lengths);

// Fits an upright ellipse with the proportions of a head to the ends of the rays; nothing for fewer than five. This is
// the algebraic circle fit, in a picture that is stretched until a head is a circle.
std::optional<Ellipse2D> FitHeadEllipse(const HeadRays& rays);

// The head's depth at a new center, from a walk that starts at the old one, of about the given depth; where that does
// not get there, from the rays. Nothing when the head ends before it.
std::optional<int> EstimateCenterDepth(ConstMap depthMap, ImagePoint oldCenter, int depth, ImagePoint newCenter,
                                       int maxSteps, const HeadRays& rays);

// The most rays in a row that are not ok, all around.
int LongestGap(const HeadRays& rays);
