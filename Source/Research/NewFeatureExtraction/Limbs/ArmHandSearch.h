#pragma once

#include <optional>
#include <vector>

#include "Research/NewFeatureExtraction/Limbs/ArmInput.h"

// Follows a hand to the end of its forearm.
class ArmHandSearch {
public:
  ArmHandSearch() { m_bins.reserve(256); }

  // Nothing when that end is hidden or touches something, since it is then no sign of the hand.
  std::optional<XnPoint3D> TrackHand(const ArmInput& input);

private:
  struct Bin {
    XnVector3D sum{0, 0, 0};
    float count = 0;
  };

  std::optional<XnPoint3D> TrackHandByMeanShift(const ArmInput& input);
  std::optional<XnPoint3D> ApproximateHand(const ArmInput& input);

  std::vector<Bin> m_bins;
};
