/*
 * Plays an application that follows users: it calibrates whoever is new and tracks them once that
 * succeeds. The node's callbacks record an event through Note() and, for new users, poses and
 * finished calibrations, go on to a handler that a test may replace. By default these handlers
 * form a chain from new user through pose, if one is needed, to calibration and tracking. Further
 * functions compare the tracked joints with the scene's truth.
 */
#include "TestUserClient.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <sstream>

#include "SensorUtilities/Geometry/Vector3.h"

namespace {

// Returns the client so that a callback can record and then call its handler in one expression.
// The filter onlyEventsOf affects the record alone; handlers run for the other users too. Entries
// look like "new 1", or "complete 1 0" with a status.
TestUserClient& Note(void* cookie, const std::string& what, XnUserID user, std::optional<int> status = {}) {
  TestUserClient& client = *static_cast<TestUserClient*>(cookie);
  std::ostringstream text;
  text << what << ' ' << user;
  if (status) text << ' ' << *status;
  if (client.onlyEventsOf == 0 || client.onlyEventsOf == user) client.events.push_back(text.str());
  return client;
}

}  // namespace

TestUserClient::TestUserClient(TestCamera& camera) {
  onNewUser = [this](XnUserID user) { Calibrate(user); };
  onPose = [this](const std::string& pose, XnUserID user) {
    if (pose != "Psi") return;
    // Detection ends before calibration is requested, so holding the pose doesn't ask for it
    // again.
    Poses().StopSinglePoseDetection(user, "Psi");
    Skeleton().RequestCalibration(user, TRUE);
  };
  onComplete = [this](XnUserID user, XnCalibrationStatus status) {
    // A failed calibration starts over from the pose, as often as it takes.
    if (status == XN_CALIBRATION_STATUS_OK)
      Skeleton().StartTracking(user);
    else
      Calibrate(user);
  };

  Check(CreateUserNode(node, camera.context), "user node");
  using Users = xn::UserGenerator&;
  node.RegisterUserCallbacks([](Users, XnUserID user, void* self) { Note(self, "new", user).onNewUser(user); },
                             [](Users, XnUserID user, void* self) { Note(self, "lost", user); }, this, m_hUsers);
  node.RegisterToUserExit([](Users, XnUserID user, void* self) { Note(self, "exit", user); }, this, m_hExit);
  node.RegisterToUserReEnter([](Users, XnUserID user, void* self) { Note(self, "re-enter", user); }, this, m_hReEnter);
  Poses().RegisterToPoseDetected([](xn::PoseDetectionCapability&, const XnChar* pose, XnUserID user,
                                    void* self) { Note(self, std::string("pose ") + pose, user).onPose(pose, user); },
                                 this, m_hPose);
  Poses().RegisterToOutOfPose([](xn::PoseDetectionCapability&, const XnChar* pose, XnUserID user,
                                 void* self) { Note(self, std::string("out of ") + pose, user); },
                              this, m_hOutOfPose);
  Skeleton().RegisterToCalibrationStart(
      [](xn::SkeletonCapability&, XnUserID user, void* self) { Note(self, "start", user); }, this, m_hStart);
  Skeleton().RegisterToCalibrationComplete(
      [](xn::SkeletonCapability&, XnUserID user, XnCalibrationStatus status, void* self) {
        Note(self, "complete", user, status).onComplete(user, status);
      },
      this, m_hComplete);
  Check(Skeleton().SetSkeletonProfile(XN_SKEL_PROFILE_ALL), "profile");
  Check(node.StartGenerating(), "start");
}

// The callbacks were given a plain pointer to this object, so they must be gone before it is.
TestUserClient::~TestUserClient() {
  node.UnregisterUserCallbacks(m_hUsers);
  node.UnregisterFromUserExit(m_hExit);
  node.UnregisterFromUserReEnter(m_hReEnter);
  Poses().UnregisterFromPoseDetected(m_hPose);
  Poses().UnregisterFromOutOfPose(m_hOutOfPose);
  Skeleton().UnregisterFromCalibrationStart(m_hStart);
  Skeleton().UnregisterFromCalibrationComplete(m_hComplete);
}

void TestUserClient::Calibrate(XnUserID user) {
  if (Skeleton().NeedPoseForCalibration())
    Poses().StartPoseDetection("Psi", user);
  else
    Skeleton().RequestCalibration(user, TRUE);
}

XnSkeletonJointPosition TestUserClient::Position(XnUserID user, XnSkeletonJoint joint) {
  XnSkeletonJointPosition position{};
  Check(Skeleton().GetSkeletonJointPosition(user, joint, position), "joint");
  return position;
}

std::vector<float> TestUserClient::JointErrors(XnUserID user, const Simulation::PersonTruth& truth) {
  // Joint numbers start at 1 and end with the right foot, so its number is also the most joints
  // there can be. The count goes in as the room in the array and comes back as the joints found.
  XnSkeletonJoint joints[XN_SKEL_RIGHT_FOOT];
  XnUInt16 count = XN_SKEL_RIGHT_FOOT;
  Check(Skeleton().EnumerateActiveJoints(joints, count), "joints");
  std::vector<float> errors;
  for (int i = 0; i < count; ++i) {
    const XnSkeletonJointPosition found = Position(user, joints[i]);
    // A joint with a confidence of 0.5 or less gets an infinite error, so it fails any limit
    // instead of dropping out of the list.
    errors.push_back(found.fConfidence > 0.5f ? Distance3(found.position, truth.joints[joints[i]])
                                              : std::numeric_limits<float>::infinity());
  }
  return errors;
}

float TestUserClient::CalibratedHeight(XnUserID user) {
  // Only the first eight bytes of the calibration are asked for, the version and the height after
  // it. The order and types of these fields must match the data.
  struct {
    int32_t version;
    float height;
  } start{};
  Check(node.GetGeneralProperty(("CalibrationData_" + std::to_string(user)).c_str(), sizeof start, &start),
        "calibration");
  return start.height;
}

XnStatus CreateUserNode(xn::UserGenerator& node, xn::Context& context, xn::Query* query) {
  // Needs a name to last until the return; an unnamed object would end before the node is created.
  const IgnoreLeaks ignoreLeaks;
  return node.Create(context, query);
}

float Median(std::vector<float> values) {
  std::ranges::sort(values);
  // For an even count this is the upper of the middle two: 3 for 1, 2, 3, 4. Infinite errors sort
  // to the end, so the median stays finite while fewer than half are infinite. An empty list
  // throws.
  return values.at(values.size() / 2);
}
