#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <optional>

#include "HandAnalysis/Tracking/ZorHandPartition.h"
#include "HandAnalysis/ZoDepthMapContainer.h"

// Finds out where the arm leaves a hand, and from that the direction in which the hand points.
class HandSegmenter {
public:
  // Follows the hand into a frame. Answers a better position when what seems to be the arm goes up from it: then the
  // position has slid to the elbow, and the hand is at the arm's upper end.
  std::optional<XnPoint3D> Track(const ZoDepthMapContainer& frame, const ZorHandPartition* partition,
                                 const XnPoint3D& position, uint32_t handId);

  // A unit vector from the arm towards the hand; (0, 0, -1), towards the camera, before the first frame.
  const XnVector3D& Direction() const { return m_direction; }

private:
  // What the surroundings of a position tell about its arm.
  struct Arm {
    XnVector3D direction;           // from the arm towards the hand
    std::optional<XnPoint3D> hand;  // where the hand is when the position is on the elbow
  };

  void TurnDirection(const XnVector3D& target);

  static std::optional<Arm> FindArmDirection(const ZoDepthMapContainer& frame, const ZorHandPartition* partition,
                                             const XnPoint3D& position, uint32_t handId);

  XnVector3D m_direction = {0, 0, -1};
  std::optional<XnPoint3D> m_lastPosition;  // none before the first frame
};
