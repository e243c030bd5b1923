#pragma once

#include <array>

#include "Research/NewFeatureExtraction/LearnedSearch/BoneStatistics.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsJointState.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsParameters.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsResult.h"

// Learns a user's size from the distances between his joints, so that the next frame is warped better, until it is
// sure enough to fix it.
class BodyScale {
public:
  BodyScale(const LbsParameters& parameters, int resolution);

  // Does nothing once the scale is fixed. False when the height is not that of a person: everything should start anew.
  bool EstimateBodyScale(const LbsJointStates& joints, int userDepth, uint32_t frameId);
  // The expected bone lengths stay.
  void Reset() { m_memory = {}; }

  // The height that users are warped to, divided by this user's own.
  float Factor() const { return m_memory.factor; }
  const LbsBodySizes& Sizes() const { return m_memory.sizes; }
  // About the most that a joint moves in a frame, in millimetres.
  float MotionReference() const { return m_fMotionReference; }
  // Millimetres of the warped world, from each joint to the one that it hangs on.
  const PerSlot<int32_t>& ExpectedBoneLengths() const { return m_expectedBoneLengths; }

private:
  // The bones that are measured. The torso's sides, from hip to shoulder, count as two.
  enum Bone {
    ShoulderLine,
    LeftUpperArm,
    LeftForearm,
    LeftUpperLeg,
    LeftLowerLeg,
    RightUpperArm,
    RightForearm,
    RightUpperLeg,
    RightLowerLeg,
    LeftTorsoSide,
    RightTorsoSide,
    HeadToNeck,
    BoneCount
  };
  // What one frame shows of the bones.
  struct Observation {
    std::array<float, BoneCount> lengths;
    bool armsOnUser = true;  // every joint of the arms lies on the user
    bool armsReady = true;   // the lengths of all their bones are trusted
    bool legsOnUser = true;
  };
  // What has been learnt since the last reset.
  struct Memory {
    float factor = 1.15f;
    std::array<BoneStatistics, BoneCount> bones;
    RecentLengths armHeights;
    RecentLengths legHeights;
    RecentMeasures<40> armHeightTrend;  // 1 where it rose, -1 where it fell
    bool armHeightSteady = false;
    bool legHeightSteady = false;
    int framesWithArms = 0;
    LbsBodySizes sizes;
  };

  static bool IsForearm(int bone) { return bone == LeftForearm || bone == RightForearm; }
  float Mean(Bone bone) const { return m_memory.bones[bone].Mean(); }
  float DeviationLimit(int bone) const;
  Observation ObserveBones(const LbsJointStates& joints, uint32_t frameId);
  float ForearmReference() const;
  void UpdateArmHeight(const Observation& observation, uint32_t frameId);
  void UpdateLegHeight(const Observation& observation, uint32_t frameId);
  bool UpdateFactor(const Observation& observation);
  void ComputeLimbScores();
  bool AreLengthsSettled(const Observation& observation) const;
  void SetExpectedBoneLengths();

  float m_fUserHeight;
  float m_fDeviationLimit;  // of a steady bone's length, as a share of its mean
  float m_fForearmDeviationLimit;

  Memory m_memory;
  float m_fPreviousArmHeight = 0;
  float m_fMotionReference = 0;
  PerSlot<int32_t> m_expectedBoneLengths;
};
