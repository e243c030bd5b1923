#pragma once

#include <gmock/gmock.h>

#include <functional>

#include "TestCamera.h"
#include "TestUserClient.h"

// Somebody who walks into a room and stands three metres before a camera of 320x240, where an application waits for
// him. A test adds what he does there, and plays it piece by piece.
//
//   TestVisit visit;
//   visit.Person().Take(Psi(), 60);
//   visit.Play();
class TestVisit {
public:
  static constexpr XnUserID User = 1;
  static constexpr float DistanceMm = 3000;

  static Simulation::Scene SceneWithVisitor(float height = 1750) {
    Simulation::Scene scene;
    scene.camera.columns = 320;
    scene.camera.rows = 240;
    scene.people = {Simulation::Person(-2100, DistanceMm, height)};
    scene.people[0].Wait(Simulation::Second).WalkTo(0, DistanceMm).Wait(10);
    return scene;
  }

  explicit TestVisit(const Simulation::Scene& room = SceneWithVisitor()) : scene(room) {
    client.onlyEventsOf = User;  // a foot that enters apart from the body may pass for a second user
  }

  Simulation::Person& Person() { return scene.people[0]; }
  const Simulation::PersonTruth& Truth() const { return m_pFrame->people[0]; }

  void Step() { camera.Show(*(m_pFrame = &scene.Render(frame++))); }
  // Plays to the end of what he does, or until the condition holds; false when it never did.
  bool PlayUntil(const std::function<bool()>& condition) {
    while (frame < Person().Length()) {
      Step();
      if (condition()) return true;
    }
    return false;
  }
  void Play() {
    PlayUntil([] { return false; });
  }
  // He takes the pose and holds it until he is tracked. The events are forgotten.
  void Calibrate() {
    Person().Take(Simulation::Psi(), 2 * Simulation::Second);
    Play();
    ASSERT_TRUE(client.Skeleton().IsTracking(User));
    client.events.clear();
  }

  Simulation::Scene scene;
  TestCamera camera{scene.camera};
  TestUserClient client{camera};
  int frame = 0;  // the next one

private:
  const Simulation::Frame* m_pFrame = nullptr;
};
