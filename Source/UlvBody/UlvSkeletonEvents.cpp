/*
 * Connects an application's handlers with the events of the user node. Each register method and
 * its counterpart work on one callback list, so a handle has to go back to a method for the list
 * it came from. Users, calibration and poses have lists for start and end pairs beside lists for
 * single handlers. The events are raised by the code that follows users, trackers and poses from
 * frame to frame, or by a call that stops something.
 */
#include "UlvBody/UlvSkeletonGenerator.h"

// AddUser raises the first handler once the user is listed and placed, so he can be queried from
// it; LoseUser raises the second after his tracker and his list entry are gone.
XnStatus UlvSkeletonGenerator::RegisterUserCallbacks(XnModuleUserHandler newUser, XnModuleUserHandler lostUser,
                                                     void* cookie, XnCallbackHandle& handle) {
  return m_newAndLostUserEvents.Register(newUser, lostUser, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterUserCallbacks(XnCallbackHandle handle) {
  m_newAndLostUserEvents.Remove(handle);
}

// WatchSides raises this for a user hidden at a side of the picture. Unlike a lost user he stays
// in the list with his id and may enter again.
XnStatus UlvSkeletonGenerator::RegisterToUserExit(XnModuleUserHandler handler, void* cookie, XnCallbackHandle& handle) {
  return m_userExitEvent.Register(handler, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterFromUserExit(XnCallbackHandle handle) {
  m_userExitEvent.Remove(handle);
}

// The answer to an exit: WatchSides raises it where hasExited falls again.
XnStatus UlvSkeletonGenerator::RegisterToUserReEnter(XnModuleUserHandler handler, void* cookie,
                                                     XnCallbackHandle& handle) {
  return m_userReEnterEvent.Register(handler, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterFromUserReEnter(XnCallbackHandle handle) {
  m_userReEnterEvent.Remove(handle);
}

XnStatus UlvSkeletonGenerator::RegisterToJointConfigurationChange(XnModuleStateChangedHandler handler, void* cookie,
                                                                  XnCallbackHandle& handle) {
  return m_jointConfigurationEvent.Register(handler, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterFromJointConfigurationChange(XnCallbackHandle handle) {
  m_jointConfigurationEvent.Remove(handle);
}

// The end handler learns from OnCalibrationComplete whether it was a success; the status goes to
// the handlers of RegisterToCalibrationComplete right after.
XnStatus UlvSkeletonGenerator::RegisterCalibrationCallbacks(XnModuleCalibrationStart start, XnModuleCalibrationEnd end,
                                                            void* cookie, XnCallbackHandle& handle) {
  return m_calibrationEvents.Register(start, end, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterCalibrationCallbacks(XnCallbackHandle handle) {
  m_calibrationEvents.Remove(handle);
}

XnStatus UlvSkeletonGenerator::RegisterToCalibrationStart(XnModuleCalibrationStart handler, void* cookie,
                                                          XnCallbackHandle& handle) {
  // The end handler is null below, so with a null start the entry would have nothing to call.
  if (handler == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  return m_calibrationEvents.Register(handler, nullptr, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterFromCalibrationStart(XnCallbackHandle handle) {
  // The same list as in UnregisterCalibrationCallbacks, since a start handler is kept there as a
  // pair without an end.
  m_calibrationEvents.Remove(handle);
}

XnStatus UlvSkeletonGenerator::RegisterToCalibrationInProgress(XnModuleCalibrationInProgress handler, void* cookie,
                                                               XnCallbackHandle& handle) {
  return m_calibrationInProgressEvent.Register(handler, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterFromCalibrationInProgress(XnCallbackHandle handle) {
  m_calibrationInProgressEvent.Remove(handle);
}

// One calibration may complete twice: AbortCalibration sends the manual abort and then the
// tracker's reason, if there is one.
XnStatus UlvSkeletonGenerator::RegisterToCalibrationComplete(XnModuleCalibrationComplete handler, void* cookie,
                                                             XnCallbackHandle& handle) {
  return m_calibrationCompleteEvent.Register(handler, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterFromCalibrationComplete(XnCallbackHandle handle) {
  m_calibrationCompleteEvent.Remove(handle);
}

// Both handlers share a cookie and a handle, so they are removed together.
XnStatus UlvSkeletonGenerator::RegisterToPoseDetectionCallbacks(XnModulePoseDetectionCallback start,
                                                                XnModulePoseDetectionCallback end, void* cookie,
                                                                XnCallbackHandle& handle) {
  return m_poseEvents.Register(start, end, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterFromPoseDetectionCallbacks(XnCallbackHandle handle) {
  m_poseEvents.Remove(handle);
}

XnStatus UlvSkeletonGenerator::RegisterToPoseDetectionInProgress(XnModulePoseDetectionInProgressCallback handler,
                                                                 void* cookie, XnCallbackHandle& handle) {
  return m_poseInProgressEvent.Register(handler, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterFromPoseDetectionInProgress(XnCallbackHandle handle) {
  m_poseInProgressEvent.Remove(handle);
}

XnStatus UlvSkeletonGenerator::RegisterToPoseDetected(XnModulePoseDetectionCallback handler, void* cookie,
                                                      XnCallbackHandle& handle) {
  return m_poseDetectedEvent.Register(handler, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterFromPoseDetected(XnCallbackHandle handle) {
  m_poseDetectedEvent.Remove(handle);
}

// A list of its own: removing a handler from it leaves the pairs of
// RegisterToPoseDetectionCallbacks in place.
XnStatus UlvSkeletonGenerator::RegisterToOutOfPose(XnModulePoseDetectionCallback handler, void* cookie,
                                                   XnCallbackHandle& handle) {
  return m_outOfPoseEvent.Register(handler, cookie, handle);
}

void UlvSkeletonGenerator::UnregisterFromOutOfPose(XnCallbackHandle handle) {
  m_outOfPoseEvent.Remove(handle);
}
