#pragma once

#include <XnCppWrapper.h>

#include <map>
#include <string>
#include <vector>

#include "UserTracking.h"

// What the registered modules see on a depth camera or in a recording. A module that is not there is left out.
class SceneView {
public:
  explicit SceneView(const char* recording);

  void NextFrame();

  const xn::DepthMetaData& Depth() const { return m_depthFrame; }
  int UserAt(XnUInt32 x, XnUInt32 y) const;  // 0 for nobody
  bool IsFloor(XnUInt32 x, XnUInt32 y) const;
  std::vector<XnPoint3D> Hands() const;  // in pixels
  std::vector<Bone> Bones() const { return m_tracking.Bones(m_depth); }
  std::string Facts() const;

private:
  static void XN_CALLBACK_TYPE OnGesture(xn::GestureGenerator&, const XnChar* gesture, const XnPoint3D*,
                                         const XnPoint3D* end, void* self);
  static void XN_CALLBACK_TYPE OnHand(xn::HandsGenerator&, XnUserID id, const XnPoint3D* position, XnFloat, void* self);
  static void XN_CALLBACK_TYPE OnHandGone(xn::HandsGenerator&, XnUserID id, XnFloat, void* self);
  void CreateNodes();
  bool FollowsHandNear(const XnPoint3D& point) const;
  std::size_t PeopleCount() const;

  xn::Context m_context;
  xn::Player m_player;
  xn::DepthGenerator m_depth;
  xn::SceneAnalyzer m_scene;
  xn::GestureGenerator m_gestures;
  xn::HandsGenerator m_hands;
  UserTracking m_tracking;
  std::vector<const char*> m_missingNodes;

  xn::DepthMetaData m_depthFrame;
  xn::SceneMetaData m_users;
  bool m_bHasFloor = false;
  XnPlane3D m_floor{};
  std::map<XnUserID, XnPoint3D> m_handPositions;  // mm
  std::string m_strGesture;                       // the last one
  int m_nGestureFrames = 0;                       // that it is still shown for
};
