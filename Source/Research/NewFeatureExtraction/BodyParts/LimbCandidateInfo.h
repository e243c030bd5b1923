#pragma once

#include <vector>

#include "Research/NewFeatureExtraction/Model/BodyPartCandidates.h"

// A guess of a whole arm or leg for one side of one partial pose, in millimetres.
struct LimbCandidateInfo {
  bool valid = true;
  bool missing = false;      // stands for a limb that was not found, and has no joints
  bool fromTracker = false;  // of its own side
  CandidateSource source = CandidateSource::None;

  XnPoint3D root{0, 0, 0};    // shoulder or hip
  XnPoint3D middle{0, 0, 0};  // elbow or knee
  XnPoint3D end{0, 0, 0};     // hand or foot
  float middleConfidence = 0;
  float endConfidence = 0;  // 0 when the end was not seen
};

// A guess of an arm.
struct ArmCandidateInfo : LimbCandidateInfo {
  bool swappedWithOtherTracked = false;  // it is the other side's tracked forearm, with elbow and hand exchanged
};

// A guess of a leg, which may go with one leg of the other side only.
struct LegCandidateInfo : LimbCandidateInfo {
  static constexpr int AnyLeg = -1;

  int footIndex = AnyLeg;  // the only leg in the other side's list that goes with this one

  bool IsPaired() const { return footIndex != AnyLeg; }
};

using ArmCandidateInfoArray = std::vector<ArmCandidateInfo>;
using LegCandidateInfoArray = std::vector<LegCandidateInfo>;
