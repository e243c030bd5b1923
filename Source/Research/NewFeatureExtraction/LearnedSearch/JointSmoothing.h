#pragma once

#include "Research/NewFeatureExtraction/LearnedSearch/LbsJointState.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsUserRegion.h"
#include "SensorUtilities/Containers/CyclicHistory.h"

// Sets the flags of the joints that tell how they lie to the user's pixels.
void CheckJointsOnUser(const LbsInput& input, const LbsUserRegion& region, const LbsCamera& camera,
                       LbsJointStates& joints);

// Takes the tremble out of joints that rest, and the leaps out of those that are lost, and lets the others follow.
class JointSmoothing {
public:
  // Moves each joint to the mean of its recent positions that lie near the present one.
  void SmoothJointHistory(LbsJointStates& joints);
  // Lets the smoothed positions follow these joints, the faster, the surer they are.
  void SmoothJointMotion(const LbsJointStates& joints, const LbsInput& input, const LbsCamera& camera);

  const XnPoint3D& Smoothed(int slot) const { return m_smoothed[slot]; }

private:
  static constexpr int PastFrames = 20;

  XnPoint3D MeanOfRun(int slot) const;
  XnPoint3D Follow(int slot, const LbsJointState& joint, const LbsInput& input, const LbsCamera& camera) const;

  CyclicHistory<PerSlot<XnPoint3D>, PastFrames + 1> m_history;
  bool m_bIsFirstFrame = true;
  PerSlot<XnPoint3D> m_smoothed{};
  PerSlot<XnPoint3D> m_previousSmoothed{};
};
