/*
 * Turns the callbacks of a hands node into a list of texts that tests can compare. Created,
 * updated and destroyed hands pass through Note(), which stores the event and then runs the
 * pending action; touching the edge stores the direction and runs the action alone. The callbacks
 * find their client through the cookie.
 */
#include "TestHandsClient.h"

#include <utility>

namespace {

xn::HandsGenerator NewNode(TestCamera& camera) {
  xn::HandsGenerator hands;
  Check(hands.Create(camera.context), "hands");
  return hands;
}

TestHandsClient& Self(void* cookie) {
  return *static_cast<TestHandsClient*>(cookie);
}

void Act(TestHandsClient& client) {
  // The action is taken out before it runs, so it runs once, and it may raise further events or
  // set a new action itself.
  if (client.onNextEvent) std::exchange(client.onNextEvent, nullptr)();
}

void Note(TestHandsClient& client, const char* event, XnUserID hand) {
  client.events.push_back(event + std::to_string(hand));
  Act(client);
}

void XN_CALLBACK_TYPE OnCreated(xn::HandsGenerator&, XnUserID hand, const XnPoint3D*, XnFloat, void* cookie) {
  Note(Self(cookie), "created ", hand);
}

void XN_CALLBACK_TYPE OnUpdated(xn::HandsGenerator&, XnUserID hand, const XnPoint3D* position, XnFloat, void* cookie) {
  Note(Self(cookie), "updated ", hand);
  // Set after the event is noted, so an action run by this event still sees the position before.
  Self(cookie).position = *position;
}

void XN_CALLBACK_TYPE OnDestroyed(xn::HandsGenerator&, XnUserID hand, XnFloat, void* cookie) {
  Note(Self(cookie), "destroyed ", hand);
}

void XN_CALLBACK_TYPE OnEdge(xn::HandTouchingFOVEdgeCapability&, XnUserID, const XnPoint3D*, XnFloat,
                             XnDirection direction, void* cookie) {
  Self(cookie).edge = direction;
  Act(Self(cookie));
}

}  // namespace

TestHandsClient::TestHandsClient(TestCamera& camera) : TestHandsClient(NewNode(camera)) {}

TestHandsClient::TestHandsClient(const xn::HandsGenerator& hands) : node(hands) {
  node.RegisterHandCallbacks(OnCreated, OnUpdated, OnDestroyed, this, m_hHands);
  node.GetHandTouchingFOVEdgeCap().RegisterToHandTouchingFOVEdge(OnEdge, this, m_hEdge);
}

// The node may live on in other handles, and its callbacks hold a plain pointer to this object.
TestHandsClient::~TestHandsClient() {
  node.UnregisterHandCallbacks(m_hHands);
  node.GetHandTouchingFOVEdgeCap().UnregisterFromHandTouchingFOVEdge(m_hEdge);
}

Simulation::Scene SceneWithRaisedHands() {
  Simulation::Scene scene;
  scene.people = {Simulation::Person(0, 2700).Take(Simulation::Psi(), 100)};
  return scene;
}

XnPoint3D RightPalm(const Simulation::Frame& frame) {
  return frame.people[0].joints[XN_SKEL_RIGHT_HAND];
}
