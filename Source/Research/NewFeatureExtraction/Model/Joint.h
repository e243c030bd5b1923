#pragma once

#include <array>

// A side is an int. Left is the side of smaller x of a user who faces the camera.
inline constexpr int LeftSide = 0, RightSide = 1;
inline constexpr std::array<int, 2> BothSides = {LeftSide, RightSide};

constexpr int OtherSide(int side) {
  return 1 - side;
}

template <class T>
using PerSide = std::array<T, 2>;

// The joints of a skeleton, side after side.
struct Joint {
  enum Index {
    Torso,
    Neck,
    Head,
    LeftShoulder,
    LeftElbow,
    LeftHand,
    LeftHip,
    LeftKnee,
    LeftFoot,
    RightShoulder,
    RightElbow,
    RightHand,
    RightHip,
    RightKnee,
    RightFoot,
    Count
  };

  static constexpr int SideOf(Index limbJoint) { return limbJoint < RightShoulder ? LeftSide : RightSide; }
  static constexpr Index Shoulder(int side) { return side == LeftSide ? LeftShoulder : RightShoulder; }
  static constexpr Index Elbow(int side) { return side == LeftSide ? LeftElbow : RightElbow; }
  static constexpr Index Hand(int side) { return side == LeftSide ? LeftHand : RightHand; }
  static constexpr Index Hip(int side) { return side == LeftSide ? LeftHip : RightHip; }
  static constexpr Index Knee(int side) { return side == LeftSide ? LeftKnee : RightKnee; }
  static constexpr Index Foot(int side) { return side == LeftSide ? LeftFoot : RightFoot; }
};

template <class T>
using PerJoint = std::array<T, Joint::Count>;
