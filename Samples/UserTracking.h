#pragma once

#include <XnCppWrapper.h>

#include <string>
#include <vector>

// A stretch of a skeleton between two joints.
struct Bone {
  XnPoint3D from;  // in pixels
  XnPoint3D to;
  bool isCertain;
};

// Calibrates whoever comes, by the pose if the user node needs one, and follows his skeleton from then on.
class UserTracking {
public:
  UserTracking() = default;
  UserTracking(const UserTracking&) = delete;  // the node's callbacks know its address
  UserTracking& operator=(const UserTracking&) = delete;

  // False when there is no user node with skeletons for this camera; there are no users then.
  bool Create(xn::Context& context, const xn::DepthGenerator& depth);

  std::vector<XnUserID> UsersInView() const;
  const char* StateOf(XnUserID user) const;
  std::vector<Bone> Bones(const xn::DepthGenerator& depth) const;  // of all who are tracked and in view

private:
  static void XN_CALLBACK_TYPE OnNewUser(xn::UserGenerator&, XnUserID user, void* self);
  static void XN_CALLBACK_TYPE OnPose(xn::PoseDetectionCapability&, const XnChar*, XnUserID user, void* self);
  static void XN_CALLBACK_TYPE OnCalibrationComplete(xn::SkeletonCapability&, XnUserID user, XnCalibrationStatus status,
                                                     void* self);
  void StartCalibration(XnUserID user);

  xn::UserGenerator m_node;
  std::string m_strPose;  // that a calibration needs; empty for none
};
