#pragma once

#include "HandAnalysis/TestDepthScene.h"

// Somebody who faces the camera, for tests that only need the upper body.
struct TestPerson {
  XnPoint3D head = {0, 350, 1800};  // its middle
  float headRadius = 100;

  void AddTo(TestDepthScene& scene) const {
    scene.AddBall(head, headRadius);
    scene.AddLimb(head, Below(200), 60);
    for (float x = -120; x <= 120; x += 40)
      scene.AddLimb(Below(250, x), Below(950, x), 110);
  }
  // The side is -1 for the one at smaller x, or 1.
  XnPoint3D Shoulder(float side) const { return Below(200, side * 170); }

private:
  XnPoint3D Below(float distance, float x = 0) const { return {head.X + x, head.Y - distance, head.Z}; }
};

// A hand at the end of a forearm.
inline void AddArm(TestDepthScene& scene, const XnPoint3D& hand, const XnPoint3D& elbow) {
  scene.AddBall(hand, 50);
  scene.AddLimb(hand, elbow, 35);
}
