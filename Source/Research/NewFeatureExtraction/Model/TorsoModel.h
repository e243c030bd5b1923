#pragma once

#include <vector>

#include "Research/NewFeatureExtraction/Model/ImplicitSurface.h"

// The torso's outline at one height, in millimetres from its axis: half an ellipse in front, half a superellipse
// behind. All zero where nothing could be measured.
struct TorsoSlice {
  float halfWidth = 0;
  float frontRadius = 0;
  float backRadius = 0;

  bool IsEmpty() const;
  bool Contains(float x, float z, float backExponent) const;
  // The angle starts at positive x and passes the back first.
  XnPoint3D OutlinePoint(float angle, float height, float backExponent) const;
};

// The shape of one user's torso, a stack of slices, in its own coordinates: x across, y up, negative z in front.
//
// To make one: SetSliceCount, fill the slices, ComputeBounds, ComputePointSamples (or SetPointSamples), fill the
// surface, set "valid".
struct TorsoModel {
  static constexpr int SliceCount = 20;  // of the models made here; a loaded one may have any number

  bool valid = false;
  float bottom = 0;  // the height at which the lowest slice begins
  float top = 1;     // the height at which the highest ends
  float sliceSpacing = 1;
  float inverseSliceSpacing = 1;
  std::vector<TorsoSlice> slices;  // the lowest first
  float backExponent = 3;
  Box3D<float> boundingBox;
  std::vector<XnPoint3D> pointSamples;     // on the surface
  std::vector<Vector3DFP> pointSamplesFP;  // the same in whole millimetres
  ImplicitSurface surface;

  // Makes the slices anew, all empty.
  void SetSliceCount(int count, float bottomMm, float topMm);
  void ComputeBounds();
  // Puts points at equal angles on rows from the bottom to the top, of which there are at least two.
  void ComputePointSamples(int rows, int pointsPerRow);
  void SetPointSamples(std::span<const XnPoint3D> points);

  bool CoversHeight(float height) const { return bottom <= height && height <= top; }
  float SliceCenter(int slice) const { return bottom + (static_cast<float>(slice) + 0.5f) * sliceSpacing; }
  // The slice at a height that the model covers.
  int GetSliceIndex(float height) const;
  // A slice between the two whose centers are nearest to a height; beyond the last center, the last slice.
  TorsoSlice InterpolateSlice(float height) const;
};
