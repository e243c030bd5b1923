#pragma once

#include <functional>
#include <string>
#include <vector>

#include "TestCamera.h"

// An application that follows hands, and what it is told.
//
//   TestCamera camera;
//   TestHandsClient hands(camera);
//   camera.Play(scene, 0, 30);
//   hands.node.StartTracking(RightPalm(scene.Render(29)));
//   EXPECT_THAT(hands.events, ElementsAre("created 1"));
class TestHandsClient {
public:
  explicit TestHandsClient(TestCamera& camera);
  explicit TestHandsClient(const xn::HandsGenerator& hands);  // another listener of the same node
  ~TestHandsClient();
  TestHandsClient(const TestHandsClient&) = delete;
  TestHandsClient& operator=(const TestHandsClient&) = delete;

  xn::HandsGenerator node;
  std::vector<std::string> events;  // "created 1", "updated 1", "destroyed 1", since somebody last emptied them
  XnPoint3D position = {0, 0, 0};
  XnDirection edge = XN_DIRECTION_ILLEGAL;
  std::function<void()> onNextEvent;  // what the application does in it, also when a hand touches the edge

private:
  XnCallbackHandle m_hHands = nullptr;
  XnCallbackHandle m_hEdge = nullptr;
};

// Somebody who holds up both hands for 100 frames.
Simulation::Scene SceneWithRaisedHands();
XnPoint3D RightPalm(const Simulation::Frame& frame);
