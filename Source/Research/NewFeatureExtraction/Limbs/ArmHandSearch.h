#pragma once

#include <optional>
#include <vector>

#include "Research/NewFeatureExtraction/Limbs/ArmInput.h"

// Between which places along its axis a forearm's points lie, in millimetres.
struct ForearmExtent {
  float lowest;
  float highest;
};

// Follows a hand to the end of its forearm.
class ArmHandSearch {
public:
  ArmHandSearch() { m_slices.reserve(256); }

  // Answers nothing when that end is hidden or touches something, since it is then no sign of the hand.
  std::optional<XnPoint3D> TrackHand(const ArmInput& input);

private:
  // The points in one slice of the forearm.
  struct Slice {
    XnVector3D sum{0, 0, 0};
    float count = 0;
  };

  std::optional<XnPoint3D> TrackHandByMeanShift(const ArmInput& input);
  std::optional<XnPoint3D> ApproximateHand(const ArmInput& input);
  void CutIntoSlices(const ArmPoints& points, const Line3D<float>& axis, const ForearmExtent& extent, float sliceSize);
  std::optional<XnPoint3D> MeanOfHandSlice(float minCount) const;

  std::vector<Slice> m_slices;  // towards the hand
};
