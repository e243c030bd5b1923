#pragma once

#include "Research/NewFeatureExtraction/Torso/TorsoSlices.h"

// A user whom the learned search has found holds no pose, and his arms may lie against his body. His slices are
// therefore replaced by smooth profiles along the torso.

// Where a skeleton has its shoulders or its hips.
struct JointPairSlice {
  int slice;
  float halfWidth;  // mm from the middle to either joint
};

// Front radii without spikes, from three parabolas along the torso.
PerSlice<float> SmoothSliceProfiles(PerSlice<float> frontRadii);

// Half-widths between a parabola through the measured ones and the straight line from the hips to the shoulders. With
// both in one slice there is no line, and the measured ones stay.
PerSlice<float> FitWidthProfile(const PerSlice<SlicePoints>& slices, JointPairSlice shoulders, JointPairSlice hips);

// Puts both profiles into the model's slices. False when a slice has no points, or points that cannot be a body's.
bool ComputeSliceRadii(const PerSlice<SlicePoints>& slices, JointPairSlice shoulders, JointPairSlice hips,
                       TorsoModel& model);
