#pragma once

#include <array>

// The data files have room for 19 joints, of which these are used.
struct LbsSlot {
  enum Index {
    LeftHip = 1,
    LeftKnee = 2,
    LeftFoot = 3,
    RightHip = 5,
    RightKnee = 6,
    RightFoot = 7,
    Head = 10,
    Neck = 11,
    LeftShoulder = 12,
    LeftElbow = 13,
    LeftHand = 14,
    RightShoulder = 16,
    RightElbow = 17,
    RightHand = 18,
    Count = 19
  };

  // The examples vote for all but the neck, which lies between the shoulders.
  static constexpr std::array Voted = {LeftHip,      LeftKnee,  LeftFoot, RightHip,      RightKnee,  RightFoot, Head,
                                       LeftShoulder, LeftElbow, LeftHand, RightShoulder, RightElbow, RightHand};
  // Every joint comes after the one that it hangs on.
  static constexpr std::array SearchOrder = {LeftShoulder, RightShoulder, Neck,       LeftHip,   LeftKnee,
                                             LeftFoot,     RightHip,      RightKnee,  RightFoot, Head,
                                             LeftElbow,    LeftHand,      RightElbow, RightHand};

  static constexpr bool IsArm(int slot) { return slot >= LeftShoulder; }
};

// One value for each slot, also for those that are not used.
template <class T>
using PerSlot = std::array<T, LbsSlot::Count>;
