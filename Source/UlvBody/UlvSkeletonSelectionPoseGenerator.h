#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "UlvBody/UlvSkeletonCrossHandsPose.h"

// The user node as applications get it: every gesture of a gesture node is a pose too, of the user on whose pixels it
// ends. He has left that pose a second after he last made the gesture.
class UlvSkeletonSelectionPoseGenerator : public UlvSkeletonCrossHandsPose {
public:
  UlvSkeletonSelectionPoseGenerator(const xn::DepthGenerator& depth, const xn::SceneAnalyzer& scene,
                                    const xn::GestureGenerator& gestures, const XnChar* configurationDir);
  ~UlvSkeletonSelectionPoseGenerator() override;

  XnStatus StartPoseDetection(const XnChar* pose, XnUserID user) override;
  XnStatus StopPoseDetection(XnUserID user) override;
  XnStatus StopSinglePoseDetection(XnUserID user, const XnChar* pose) override;

private:
  // The gesture node looks for a gesture as long as somebody is watched for it.
  struct UlvGesturePose {
    std::string name;
    std::map<XnUserID, std::optional<XnUInt64>> users;  // with the time of the last gesture while in the pose
    bool isLookedFor = false;
    bool isSwitching = false;  // between these two
  };

  static void XN_CALLBACK_TYPE OnGestureRecognized(xn::GestureGenerator& node, const XnChar* gesture,
                                                   const XnPoint3D* identified, const XnPoint3D* end, void* cookie);
  static void XN_CALLBACK_TYPE OnGestureProgress(xn::GestureGenerator& node, const XnChar* gesture,
                                                 const XnPoint3D* position, XnFloat progress, void* cookie);

  void UpdatePoses() override;
  UlvGesturePose* FindGesturePose(const XnChar* name);
  bool StopWatching(UlvGesturePose& pose, XnUserID user);
  void SwitchGesture(UlvGesturePose& pose);
  XnUserID GetUserAtPoint(const XnPoint3D* point) const;  // 0 for nobody

  xn::GestureGenerator m_gestures;
  std::vector<UlvGesturePose> m_gesturePoses;
  XnCallbackHandle m_hGestures = nullptr;
  std::vector<XnUserID> m_timedOut;  // of one pose in this frame
};
