#pragma once

#include <cstdint>
#include <optional>

#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "SensorUtilities/Containers/CyclicHistory.h"

// Guesses a pose one frame ahead, from a straight line through each joint's last three positions. That makes up for
// some of the delay of camera and smoothing.
class JointLinearPredictor {
public:
  void AddPose(const SkeletonPose& pose, uint32_t frameId);

  // True for good from the time that each elbow has had full confidence in three poses in a row.
  bool IsReady() const { return m_elbowReady[LeftSide] && m_elbowReady[RightSide]; }

  // To be called only when ready. A predicted joint has confidence 1; one that cannot be predicted is as in the newest
  // pose. The twins in whole millimetres are the newest pose's.
  SkeletonPose PredictPose() const;

private:
  static constexpr int Window = 3;

  // The joints of one frame of the past.
  struct Entry {
    uint32_t frameId = 0;
    PerJoint<XnSkeletonJointPosition> joints{};  // all but the neck
  };

  std::optional<XnPoint3D> PredictJoint(Joint::Index joint) const;
  std::optional<float> PredictCoordinate(Joint::Index joint, float XnPoint3D::*coordinate) const;
  void MoveAhead(Joint::Index joint, XnPoint3D& position, float& confidence) const;
  void MoveAhead(Joint::Index root, Joint::Index middle, Joint::Index end, LimbPose& limb) const;

  CyclicHistory<Entry, Window> m_history;
  SkeletonPose m_newestPose;
  PerSide<bool> m_elbowReady{};
};
