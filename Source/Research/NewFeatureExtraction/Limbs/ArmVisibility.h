#pragma once

#include "Research/NewFeatureExtraction/Limbs/LabelProbes.h"

// How much of an upper arm or a forearm can be seen, judged at five places along it. A place is hidden when, 30 mm to
// one side of it, the picture ends or something lies more than 100 mm before the arm.

// Judges a tracked arm. By its labels it is known not to hide itself.
LimbVisibility SegmentVisibility(const MultiResLevel& level, const BodyLabelMap& labels, LimbLabels arm,
                                 const XnPoint3D& start, const XnPoint3D& end);

// Judges an arm that has no labels yet, in whole millimetres and pixels.
LimbVisibility SegmentVisibilityFP(const MultiResLevel& level, const Vector3DFP& start, const Vector3DFP& end);
