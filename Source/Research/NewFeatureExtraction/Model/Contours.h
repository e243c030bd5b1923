#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Geometry/LimbSegment.h"
#include "SensorUtilities/Maps/MapView.h"

// A pixel of the user at which his surface ends or steps back.
struct ContourPoint {
  int column;
  int row;
  int shift;
  XnPoint3D world;
  XnPoint3D smoothed;  // column, row and shift
  XnPoint3D smoothedWorld;
  XnVector3D normal;  // across the contour and the line of sight, to the far side; only on a smoothed contour
  bool strong;        // on the silhouette or a large step
  bool corner;        // the contour bends more here than at both neighbours
  int contour;
  int segment;  // the one that starts here or passes; only in Contours

  XnPoint3D Image() const { return {static_cast<float>(column), static_cast<float>(row), static_cast<float>(shift)}; }
};

// A chain of points. It has the near side on its right: a silhouette runs upwards on the left and down on the right.
struct Contour {
  int first;
  int last;
  bool closed;
  bool smoothed;  // otherwise it is too short for that, and its points' smoothed values are the raw ones

  int PointCount() const { return last - first + 1; }
};

// The depth edges of one user in one frame. Records name each other by their places in the lists.
struct TracedContours {
  std::vector<ContourPoint> points;  // contour after contour
  std::vector<Contour> contours;

  std::span<const ContourPoint> PointsOf(const Contour& contour) const {
    return std::span(points).subspan(contour.first, contour.PointCount());
  }
};

// A straight piece of a contour. It shares its end points with its neighbours.
struct ContourSegment {
  static constexpr int None = -1;

  LimbSegment line;  // in the world, in the contour's direction
  int firstPoint;
  int lastPoint;
  int previous;  // None at the ends of a contour, also of a closed one
  int next;
  bool strong;  // most of its points are
};

// Traced contours, cut into straight segments, with what is known of the picture they were found in.
struct Contours : TracedContours {
  static constexpr int16_t NoPoint = -1;

  std::vector<ContourSegment> segments;
  Array2D<int16_t> pointAt;  // for each pixel

  int resolution = NoResolution;
  ConstMap labels;
  Vector3DFP center;          // the user's, mm; (0, 0, 0) when he has none
  bool cutByFrame = false;    // he comes within four pixels of an edge of the picture
  bool cutAtTop = false;      // he comes as near to its top edge
  XnVector3D scale{1, 1, 1};  // the differences of column, row and shift that count as noise

  bool HasCenter() const { return center.Z != 0; }
  // The segment at a pixel inside the picture; ContourSegment::None when it lies on no contour.
  int SegmentAt(int column, int row) const {
    const int point = pointAt(column, row);
    return point == NoPoint ? ContourSegment::None : points[point].segment;
  }
};
