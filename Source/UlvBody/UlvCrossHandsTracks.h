#pragma once

#include <array>

#include "UlvBody/UlvTimedPointsCollector.h"

// Tells from one user's hands and elbows whether he holds his forearms crossed before him, and holds them still.
class UlvCrossHandsTracks {
public:
  // The joints that tell, in the order in which Update takes them.
  enum JointIndex { LeftHand, RightHand, LeftElbow, RightElbow, JointCount };
  using Joints = std::array<XnSkeletonJointPosition, JointCount>;

  // What the joints say about the pose.
  enum class Verdict {
    Crossed,
    NotCrossed,
    Unsure,  // a joint is not confident, but was a moment ago
  };

  // Takes in the joints of a frame, once each.
  Verdict Update(const Joints& joints, XnUInt64 time);
  void Clear();

private:
  static constexpr XnUInt64 WindowMicroseconds = 500'000;
  // Where a joint was during the last half second.
  struct Track : UlvTimedPointsCollector {
    Track() : UlvTimedPointsCollector(WindowMicroseconds) {}
  };

  bool IsHandsCrossed() const;

  std::array<Track, JointCount> m_tracks;
};
