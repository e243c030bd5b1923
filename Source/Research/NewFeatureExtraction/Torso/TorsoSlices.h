#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Model/TorsoModel.h"
#include "SensorUtilities/Frames/MultiResContainer.h"
#include "SensorUtilities/Geometry/Frame3D.h"

// What the camera sees of one slice, in the torso's coordinates.
struct SlicePoints {
  std::vector<XnPoint3D> points;
  Box3D<float> extent;

  void Add(const XnPoint3D& point) {
    points.push_back(point);
    extent.Add(point.X, point.Y, point.Z);
  }
  float HalfWidth() const { return (std::abs(extent.minX) + std::abs(extent.maxX)) / 2; }
};

template <class T>
using PerSlice = std::array<T, TorsoModel::SliceCount>;

// Sorts the masked pixels of a box into the model's slices. Each also goes to the nearer neighbour of its slice.
void GatherSlicePoints(const MultiResLevel& level, const Array2D<uint8_t>& mask, const Rect2D& box,
                       const Frame3D& torso, const TorsoModel& model, PerSlice<SlicePoints>& slices);

// Two ways to a slice's radii. The back is never seen and gets a fixed radius. Both give an empty slice when the points
// do not tell the front.

// The front is the apex of the parabola z = a x^2 + c.
TorsoSlice FitFrontParabola(const SlicePoints& slice);
// The front is where an ellipse through the points crosses the negative z axis. The number is for the debug log.
TorsoSlice FitSliceEllipse(const SlicePoints& slice, float frontRadiusScale, int number);

// Gives a single empty slice the mean of its neighbours.
void FillInRadii(std::span<TorsoSlice> slices);
