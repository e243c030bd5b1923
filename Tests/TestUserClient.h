#pragma once

#include <functional>
#include <string>
#include <vector>

#include "TestCamera.h"

// An application with a user node. Unless told otherwise it does what the framework's samples do: it waits for a new
// user's pose if the node needs one, has him calibrated, and tracks him.
//
//   TestCamera camera(scene.camera);
//   TestUserClient client(camera);
//   camera.Play(scene, 0, 200);
//   EXPECT_THAT(client.events, ElementsAre("new 1", "pose Psi 1", "start 1", "complete 1 0"));
class TestUserClient {
public:
  explicit TestUserClient(TestCamera& camera);
  ~TestUserClient();
  TestUserClient(const TestUserClient&) = delete;
  TestUserClient& operator=(const TestUserClient&) = delete;

  xn::SkeletonCapability Skeleton() { return node.GetSkeletonCap(); }
  xn::PoseDetectionCapability Poses() { return node.GetPoseDetectionCap(); }
  XnSkeletonJointPosition Position(XnUserID user, XnSkeletonJoint joint);
  // How far each of the 15 joints is from the truth, in mm; infinite for one that is not confident.
  std::vector<float> JointErrors(XnUserID user, const Simulation::PersonTruth& truth);
  float CalibratedHeight(XnUserID user);

  xn::UserGenerator node;
  // "new 1", "lost 1", "exit 1", "re-enter 1", "pose NAME 1", "out of NAME 1", "start 1", "complete 1 STATUS".
  std::vector<std::string> events;
  XnUserID onlyEventsOf = 0;  // 0: of all

  // The answers.
  std::function<void(XnUserID)> onNewUser;
  std::function<void(const std::string& pose, XnUserID)> onPose;
  std::function<void(XnUserID, XnCalibrationStatus)> onComplete;

private:
  void Calibrate(XnUserID user);

  XnCallbackHandle m_hUsers, m_hExit, m_hReEnter, m_hPose, m_hOutOfPose, m_hStart, m_hComplete;
};

// The framework never frees its copies of the poses' names, which must not count as a leak of the module.
XnStatus CreateUserNode(xn::UserGenerator& node, xn::Context& context, xn::Query* query = nullptr);

float Median(std::vector<float> values);
