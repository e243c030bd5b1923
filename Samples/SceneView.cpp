/*
 * Runs an OpenNI graph on a camera or a recording and keeps what its nodes report, for a viewer to
 * ask after. The constructor builds the graph; each NextFrame then updates the nodes and fetches
 * depth, user labels and floor into members. Gestures and hands arrive by callbacks instead, which
 * get the view as their cookie and write to the hand map and the gesture text. A node other than
 * depth may be missing: its queries then find nothing, and Facts names it.
 */
#include "SceneView.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <sstream>
#include <stdexcept>
#include <string_view>

namespace {

constexpr int GestureFrames = 45;        // for which a gesture is shown
constexpr float SameHandMm = 250;        // a gesture this near to a followed hand was made by it
constexpr float FloorTolerance = 0.02f;  // of the distance: depth gets coarser with it

void Check(XnStatus status, const char* what) {
  if (status != XN_STATUS_OK) throw std::runtime_error(std::string(what) + ": " + xnGetStatusString(status));
}

// The way from the floor's point to this one, measured along the normal: negative below the floor,
// and in mm as long as the normal has length 1.
float HeightAbove(const XnPlane3D& floor, const XnPoint3D& point) {
  const XnVector3D& up = floor.vNormal;
  return (point.X - floor.ptPoint.X) * up.X + (point.Y - floor.ptPoint.Y) * up.Y + (point.Z - floor.ptPoint.Z) * up.Z;
}

}  // namespace

SceneView::SceneView(const char* recording) {
  Check(m_context.Init(), "The framework does not start");
  if (recording) {
    Check(m_context.OpenFileRecording(recording, m_player), "The recording does not open");
    Check(m_context.FindExistingNode(XN_NODE_TYPE_DEPTH, m_depth), "The recording has no depth");
  } else {
    Check(m_context.CreateAnyProductionTree(XN_NODE_TYPE_DEPTH, nullptr, m_depth), "No depth camera");
  }
  // The other nodes are asked for by the depth node's name, so that has to exist by now.
  // Generating starts last, with the callbacks in place.
  CreateNodes();
  Check(m_context.StartGeneratingAll(), "The nodes do not start");
}

void SceneView::CreateNodes() {
  xn::Query onOurDepth;  // the framework would take any camera
  onOurDepth.AddNeededNode(m_depth.GetName());
  // Notes a failure and goes on; the answer tells whether callbacks can be registered on the node.
  const auto create = [&](XnProductionNodeType type, const char* name, xn::ProductionNode& node) {
    if (m_context.CreateAnyProductionTree(type, &onOurDepth, node) != XN_STATUS_OK) m_missingNodes.push_back(name);
    return node.IsValid();
  };
  XnCallbackHandle unused;
  create(XN_NODE_TYPE_SCENE, "scene", m_scene);
  if (create(XN_NODE_TYPE_GESTURE, "gesture", m_gestures)) {
    m_gestures.RegisterGestureCallbacks(&OnGesture, nullptr, this, unused);
    for (const char* gesture : {"Click", "Wave", "RaiseHand"})
      m_gestures.AddGesture(gesture, nullptr);
  }
  if (create(XN_NODE_TYPE_HANDS, "hands", m_hands))
    m_hands.RegisterHandCallbacks(&OnHand, &OnHand, &OnHandGone, this, unused);
  if (!m_tracking.Create(m_context, m_depth)) m_missingNodes.push_back("user");
}

void SceneView::NextFrame() {
  Check(m_context.WaitAndUpdateAll(), "No new frame");
  m_depth.GetMetaData(m_depthFrame);
  if (m_scene.IsValid()) {
    m_scene.GetMetaData(m_users);
    m_bHasFloor = m_scene.GetFloor(m_floor) == XN_STATUS_OK;
  }
  if (m_nGestureFrames > 0) --m_nGestureFrames;
}

int SceneView::UserAt(XnUInt32 x, XnUInt32 y) const {
  if (!m_scene.IsValid() || m_users.XRes() == 0) return 0;
  // The label map may be coarser than depth. The product comes before the integer division: with
  // 160 columns against 640, x = 639 gives 639 * 160 / 640 = 159, where 160 / 640 alone would be
  // 0.
  return m_users(x * m_users.XRes() / m_depthFrame.XRes(), y * m_users.YRes() / m_depthFrame.YRes());
}

bool SceneView::IsFloor(XnUInt32 x, XnUInt32 y) const {
  if (!m_bHasFloor) return false;
  XnPoint3D point = {static_cast<XnFloat>(x), static_cast<XnFloat>(y), static_cast<XnFloat>(m_depthFrame(x, y))};
  m_depth.ConvertProjectiveToRealWorld(1, &point, &point);
  // At 3000 mm, points less than 60 mm above or below the plane count as floor. A pixel without
  // depth has Z = 0, and no distance is less than a tolerance of 0.
  return std::abs(HeightAbove(m_floor, point)) < FloorTolerance * point.Z;
}

std::vector<XnPoint3D> SceneView::Hands() const {
  std::vector<XnPoint3D> hands;
  for (const auto& [id, position] : m_handPositions)
    hands.push_back(position);
  if (!hands.empty()) m_depth.ConvertRealWorldToProjective(hands.size(), hands.data(), hands.data());
  return hands;
}

std::size_t SceneView::PeopleCount() const {
  std::set<XnLabel> labels(m_users.Data(), m_users.Data() + m_users.XRes() * m_users.YRes());
  labels.erase(0);
  return labels.size();
}

// What matters most comes first: a narrow terminal cuts the line.
std::string SceneView::Facts() const {
  std::ostringstream facts;
  facts << "frame " << m_depthFrame.FrameID();
  for (const char* node : m_missingNodes)
    facts << ", no " << node << " node";
  const std::vector<XnUserID> users = m_tracking.UsersInView();
  for (const XnUserID user : users)
    facts << ", user " << user << " " << m_tracking.StateOf(user);
  if (users.empty() && m_scene.IsValid()) {
    const std::size_t people = PeopleCount();
    facts << ", " << people << (people == 1 ? " person" : " people");
  }
  if (m_nGestureFrames > 0) facts << ", " << m_strGesture << "!";
  if (m_hands.IsValid()) facts << ", " << m_handPositions.size() << (m_handPositions.size() == 1 ? " hand" : " hands");
  // The camera is the origin of real-world coordinates, so its height above the floor is how far
  // the floor lies below it.
  if (m_bHasFloor) facts << ", floor " << std::lround(HeightAbove(m_floor, {0, 0, 0})) << " mm below the camera";
  return facts.str();
}

void XN_CALLBACK_TYPE SceneView::OnGesture(xn::GestureGenerator&, const XnChar* gesture, const XnPoint3D*,
                                           const XnPoint3D* end, void* self) {
  auto& view = *static_cast<SceneView*>(self);
  // A raised hand is reported again and again, and gives way to what somebody did on purpose.
  const bool isDeliberate = gesture != std::string_view("RaiseHand");
  // While a Wave is shown, a raised hand changes nothing; a raised hand that is itself being shown
  // gets its 45 frames anew.
  if (isDeliberate || view.m_nGestureFrames == 0 || view.m_strGesture == gesture) {
    view.m_strGesture = gesture;
    view.m_nGestureFrames = GestureFrames;
  }
  // Whoever makes a gesture has a hand to follow.
  const bool isWanted = isDeliberate ? !view.FollowsHandNear(*end) : view.m_handPositions.empty();
  // A hand within 250 mm of a deliberate gesture is followed already. A raised hand starts
  // tracking only while no hand is followed.
  if (isWanted && view.m_hands.IsValid()) view.m_hands.StartTracking(*end);
}

bool SceneView::FollowsHandNear(const XnPoint3D& point) const {
  return std::ranges::any_of(m_handPositions, [&](const auto& idAndHand) {
    const XnPoint3D& hand = idAndHand.second;
    return std::hypot(hand.X - point.X, hand.Y - point.Y, hand.Z - point.Z) < SameHandMm;
  });
}

void XN_CALLBACK_TYPE SceneView::OnHand(xn::HandsGenerator&, XnUserID id, const XnPoint3D* position, XnFloat,
                                        void* self) {
  // Serves new and moved hands alike: the first report adds the entry, later ones overwrite it.
  static_cast<SceneView*>(self)->m_handPositions[id] = *position;
}

void XN_CALLBACK_TYPE SceneView::OnHandGone(xn::HandsGenerator&, XnUserID id, XnFloat, void* self) {
  static_cast<SceneView*>(self)->m_handPositions.erase(id);
}
