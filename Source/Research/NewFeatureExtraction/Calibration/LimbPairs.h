#pragma once

#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Calibration/LimbPair.h"
#include "Research/NewFeatureExtraction/Model/Contours.h"

// Pairs the contour segments that run against each other with a limb's width of the body between them.
class LimbPairs {
public:
  static constexpr std::size_t MaxPairs = 200;

  LimbPairs();

  // The pairs, without tips, until the next call.
  std::span<LimbPair> PairLimbSegments(const Contours& contours);

private:
  void RunPass(const Contours& contours);
  int FindPartner(int segment, const Contours& contours) const;
  void PairMutualPartners(const Contours& contours);

  // A segment on its search for the other edge of its limb.
  struct Suitor {
    int partner = ContourSegment::None;  // the best one on the work list
    bool paired = false;
  };

  std::vector<LimbPair> m_pairs;
  std::vector<int> m_workList;    // segments that are not paired yet
  std::vector<Suitor> m_suitors;  // for each segment
};
