#pragma once

#include "SensorUtilities/Frames/WorldPointConverter.h"
#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Geometry/Frame3D.h"
#include "SensorUtilities/Geometry/Line3D.h"
#include "SensorUtilities/Geometry/Segment3D.h"
#include "SensorUtilities/Geometry/Vector2.h"
#include "SensorUtilities/Maps/Rect2D.h"

// Where shapes appear in a converter's image. Points with z <= 0 appear at (0, 0).

// A line in the image.
struct Line2D {
  ImagePoint origin;
  ImagePoint direction{1, 0};  // a unit vector
};

// A line that is seen end on gets the direction (1, 0).
Line2D ProjectLineToImage(const WorldPointConverter& converter, const Line3D<float>& line);

// The segment between the images of both ends.
Segment2D ProjectSegmentToImage(const WorldPointConverter& converter, const Segment3D& segment);

// Both rectangles are clipped to the image, and empty for a shape outside it.

// The rectangle around a segment that is this thick to every side.
Rect2D SegmentImageBox(const WorldPointConverter& converter, const Segment3D& segment, float radiusMm);

// The rectangle around a box that is given in a frame's own coordinates.
Rect2D ProjectBoxToImage(const WorldPointConverter& converter, const Frame3D& frame, const Box3D<float>& box);
