#pragma once

#include <XnModuleCppInterface.h>

#include <array>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "NodeUtilities/CallbackList.h"
#include "NodeUtilities/DepthDrivenNode.h"
#include "Research/NewFeatureExtraction/Core/MultiUserFeatureExtractor.h"
#include "SceneAnalysis/SceneAnalyzer.h"
#include "SensorUtilities/Frames/SensorDataStore.h"
#include "UlvBody/DepthViewPoint.h"

// The user node: lists the people of a scene node, gives each a tracker, and lets the application calibrate them and
// read their skeletons. It knows one pose, that for calibration; the classes derived from it add the others.
//
// Handlers are called from inside the node's update and its requests. Meanwhile they and other threads may make any
// request. So a tracker is looked up anew after every event.
class UlvSkeletonGenerator : public xn::ModuleUserGenerator,
                             public DepthDrivenNode,
                             public xn::ModuleSkeletonInterface,
                             public xn::ModulePoseDetectionInteface,
                             private ZoEventListener<FeatureExtractorEventData> {
public:
  static constexpr const char* Name = "UlvSkeletonGenerator";
  static constexpr XnProductionNodeDescription Description = {
      XN_NODE_TYPE_USER, "Orvane", "UlvSkeletonGenerator", {1, 5, 2, 21}};

  // Throws SensorError when the scene node is not this module's, the depth node does not offer what is needed, or the
  // configuration folder lacks the joint limits.
  UlvSkeletonGenerator(const xn::DepthGenerator& depth, const xn::SceneAnalyzer& scene, const XnChar* configurationDir);

  XnBool IsCapabilitySupported(const XnChar* name) override;
  XnStatus SetIntProperty(const XnChar* name, XnUInt64 value) override;
  XnStatus GetIntProperty(const XnChar* name, XnUInt64& value) const override;
  XnStatus GetGeneralProperty(const XnChar* name, XnUInt32 size, void* buffer) const override;

  XnStatus StartGenerating() override;
  void StopGenerating() override { m_bGenerating = false; }
  xn::ModuleAlternativeViewPointInterface* GetAlternativeViewPointInterface() override { return &m_viewPoint; }
  xn::ModuleSkeletonInterface* GetSkeletonInterface() override { return this; }
  xn::ModulePoseDetectionInteface* GetPoseDetectionInteface() override { return this; }

  // Users: UlvSkeletonGenerator.cpp.
  XnUInt16 GetNumberOfUsers() override;
  XnStatus GetUsers(XnUserID* users, XnUInt16& count) override;
  XnStatus GetCoM(XnUserID user, XnPoint3D& com) override;
  XnStatus GetUserPixels(XnUserID user, XnSceneMetaData* labels) override;  // those of all users

  // Joints and tracking: UlvSkeletonJoints.cpp.
  XnBool IsJointAvailable(XnSkeletonJoint joint) override;
  XnBool IsProfileAvailable(XnSkeletonProfile profile) override;
  XnStatus SetSkeletonProfile(XnSkeletonProfile profile) override;
  XnStatus SetJointActive(XnSkeletonJoint joint, XnBool state) override;
  XnBool IsJointActive(XnSkeletonJoint joint) override;
  XnStatus EnumerateActiveJoints(XnSkeletonJoint* joints, XnUInt16& count) override;
  XnStatus GetSkeletonJoint(XnUserID user, XnSkeletonJoint joint, XnSkeletonJointTransformation& result) override;
  XnStatus GetSkeletonJointPosition(XnUserID user, XnSkeletonJoint joint, XnSkeletonJointPosition& result) override;
  XnStatus GetSkeletonJointOrientation(XnUserID user, XnSkeletonJoint joint,
                                       XnSkeletonJointOrientation& result) override;
  XnBool IsTracking(XnUserID user) override;
  XnStatus StartTracking(XnUserID user) override;
  XnStatus StopTracking(XnUserID user) override;
  XnStatus SetSmoothing(XnFloat factor) override;

  // Calibration: UlvSkeletonCalibration.cpp.
  XnBool NeedPoseForCalibration() override { return !m_trackers.HasLbs(); }
  XnStatus GetCalibrationPose(XnChar* pose) override;
  XnBool IsCalibrated(XnUserID user) override;
  XnBool IsCalibrating(XnUserID user) override;
  XnStatus RequestCalibration(XnUserID user, XnBool force) override;
  XnStatus AbortCalibration(XnUserID user) override;
  XnStatus Reset(XnUserID user) override;
  XnStatus SaveCalibrationDataToFile(XnUserID user, const XnChar* path) override;
  XnStatus LoadCalibrationDataFromFile(XnUserID user, const XnChar* path) override;
  XnStatus SaveCalibrationData(XnUserID user, XnUInt32 slot) override;
  XnStatus LoadCalibrationData(XnUserID user, XnUInt32 slot) override;
  XnStatus ClearCalibrationData(XnUInt32 slot) override;
  XnBool IsCalibrationData(XnUInt32 slot) override;

  // Poses: UlvSkeletonPoses.cpp.
  XnUInt32 GetNumberOfPoses() override { return static_cast<XnUInt32>(m_poseNames.size()); }
  XnStatus GetAvailablePoses(XnChar** names, XnUInt32& count) override;
  XnStatus GetAllAvailablePoses(XnChar** names, XnUInt32 nameLength, XnUInt32& count) override;
  XnStatus StartPoseDetection(const XnChar* pose, XnUserID user) override;
  XnStatus StopPoseDetection(XnUserID user) override;
  XnStatus StopSinglePoseDetection(XnUserID user, const XnChar* pose) override;

  // Registrations: UlvSkeletonEvents.cpp.
  XnStatus RegisterUserCallbacks(XnModuleUserHandler newUser, XnModuleUserHandler lostUser, void* cookie,
                                 XnCallbackHandle& handle) override;
  void UnregisterUserCallbacks(XnCallbackHandle handle) override;
  XnStatus RegisterToUserExit(XnModuleUserHandler handler, void* cookie, XnCallbackHandle& handle) override;
  void UnregisterFromUserExit(XnCallbackHandle handle) override;
  XnStatus RegisterToUserReEnter(XnModuleUserHandler handler, void* cookie, XnCallbackHandle& handle) override;
  void UnregisterFromUserReEnter(XnCallbackHandle handle) override;
  XnStatus RegisterToJointConfigurationChange(XnModuleStateChangedHandler handler, void* cookie,
                                              XnCallbackHandle& handle) override;
  void UnregisterFromJointConfigurationChange(XnCallbackHandle handle) override;
  XnStatus RegisterCalibrationCallbacks(XnModuleCalibrationStart start, XnModuleCalibrationEnd end, void* cookie,
                                        XnCallbackHandle& handle) override;
  void UnregisterCalibrationCallbacks(XnCallbackHandle handle) override;
  XnStatus RegisterToCalibrationStart(XnModuleCalibrationStart handler, void* cookie,
                                      XnCallbackHandle& handle) override;
  void UnregisterFromCalibrationStart(XnCallbackHandle handle) override;
  XnStatus RegisterToCalibrationInProgress(XnModuleCalibrationInProgress handler, void* cookie,
                                           XnCallbackHandle& handle) override;
  void UnregisterFromCalibrationInProgress(XnCallbackHandle handle) override;
  XnStatus RegisterToCalibrationComplete(XnModuleCalibrationComplete handler, void* cookie,
                                         XnCallbackHandle& handle) override;
  void UnregisterFromCalibrationComplete(XnCallbackHandle handle) override;
  XnStatus RegisterToPoseDetectionCallbacks(XnModulePoseDetectionCallback start, XnModulePoseDetectionCallback end,
                                            void* cookie, XnCallbackHandle& handle) override;
  void UnregisterFromPoseDetectionCallbacks(XnCallbackHandle handle) override;
  XnStatus RegisterToPoseDetectionInProgress(XnModulePoseDetectionInProgressCallback handler, void* cookie,
                                             XnCallbackHandle& handle) override;
  void UnregisterFromPoseDetectionInProgress(XnCallbackHandle handle) override;
  XnStatus RegisterToPoseDetected(XnModulePoseDetectionCallback handler, void* cookie,
                                  XnCallbackHandle& handle) override;
  void UnregisterFromPoseDetected(XnCallbackHandle handle) override;
  XnStatus RegisterToOutOfPose(XnModulePoseDetectionCallback handler, void* cookie, XnCallbackHandle& handle) override;
  void UnregisterFromOutOfPose(XnCallbackHandle handle) override;

protected:
  static constexpr const char* CalibrationPose = "Psi";
  static bool IsPose(const XnChar* name, std::string_view pose) { return name != nullptr && name == pose; }

  // What derived classes need for poses of their own.
  virtual void UpdatePoses() {}  // in every frame, when the skeletons are up to date
  void AddPose(std::string_view name) { m_poseNames.emplace_back(name); }
  void RaisePoseDetected(const char* pose, XnUserID user);
  void RaisePoseLeft(const char* pose, XnUserID user);
  void RaisePoseInProgress(const char* pose, XnUserID user, XnPoseDetectionStatus status);

  xn::SceneAnalyzer m_scene;
  XnUInt64 m_nFrameTime = 0;  // of the last frame that was processed

private:
  // Somebody whom the application knows of.
  struct User {
    XnUserID id;
    uint32_t person;         // of the scene's record
    bool hasExited = false;  // hidden beyond a side of the picture
  };

  SceneAnalyzer& ReadSceneAnalyzer() const;
  void ProcessFrame(const xn::DepthMetaData& frame) override;
  void StartOver() override { m_bRewound = true; }
  void FollowSceneAnalyzer();
  void FollowDepthMode(const xn::DepthMetaData& frame);
  void UpdateUsers();
  bool IsListed(XnUserID user) const;
  void AddUser(const SceneUser& record);
  void PlaceUser(const SceneUser& record);
  void WatchSides(User& user, const SceneUser& record);
  void LoseUser(XnUserID user);
  XnUInt64 GetTrackerType(XnUserID user) const;
  bool CheckDepthMode(const char* request) const;

  void OnEvent(const FeatureExtractorEventData& event) override;
  void OnCalibrationStarted(XnUserID user);
  void OnCalibrationInProgress(XnUserID user, uint32_t failureBits);
  void OnCalibrationEnded(XnUserID user, bool success, uint32_t failureBits);
  void OnCalibrationComplete(XnUserID user, XnCalibrationStatus status);
  void OnCalibrationPoseDetected(XnUserID user);
  void OnCalibrationPoseInProgress(XnUserID user, uint32_t failureBits);
  void OnCalibrationPoseLeft(XnUserID user);

  uint32_t StopCalibration(XnUserID user);
  void EndCalibrationBeforeLoad(XnUserID user);
  XnStatus LoadCalibration(XnUserID user, std::string_view blob);

  SensorDataStoreReference m_store;
  SceneAnalyzer* m_pSceneAnalyzer = nullptr;  // the scene node's; only to be compared before a frame has read it anew
  MultiUserFeatureExtractor m_trackers;
  SceneViewPoint m_viewPoint;

  bool m_bStartedOnce = false;
  bool m_bRewound = false;
  bool m_bFramesTooSmall = false;
  std::vector<User> m_users;  // in the order in which they came
  std::array<bool, XN_SKEL_RIGHT_FOOT + 1> m_activeJoints{};
  std::map<XnUInt32, std::string> m_slots;  // calibrations that the application keeps in the node
  std::vector<std::string> m_poseNames{CalibrationPose};
  // While the node itself stops a calibration, the failure bits of the tracker's report go here and nowhere else.
  std::optional<uint32_t> m_heldFailureBits;

  NodeEventPair<XnModuleUserHandler> m_newAndLostUserEvents;
  NodeEvent<XnUserID> m_userExitEvent;
  NodeEvent<XnUserID> m_userReEnterEvent;
  StateEvent m_jointConfigurationEvent;
  NodeEventPair<XnModuleCalibrationStart, XnModuleCalibrationEnd> m_calibrationEvents;
  NodeEvent<XnUserID, XnCalibrationStatus> m_calibrationInProgressEvent;
  NodeEvent<XnUserID, XnCalibrationStatus> m_calibrationCompleteEvent;
  NodeEventPair<XnModulePoseDetectionCallback> m_poseEvents;
  NodeEvent<const XnChar*, XnUserID> m_poseDetectedEvent;
  NodeEvent<const XnChar*, XnUserID> m_outOfPoseEvent;
  NodeEvent<const XnChar*, XnUserID, XnPoseDetectionStatus> m_poseInProgressEvent;
};
