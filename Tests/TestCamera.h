#pragma once

#include <XnCppWrapper.h>

#include "Simulation/Scene/SyntheticScene.h"

// A fresh context with the modules of this build. It lasts until the program ends: the framework leaves memory behind
// when a context goes, which would hide the leaks of the modules.
xn::Context MakeContext();

// The synthetic camera in a context of its own, as an application sees it. Any trouble throws.
//
//   Simulation::Scene scene;
//   TestCamera camera(scene.camera);
//   xn::SceneAnalyzer analyzer;
//   ASSERT_EQ(analyzer.Create(camera.context), XN_STATUS_OK);
//   for (int i = 0; i < 100; ++i) {
//     camera.Show(scene.Render(i));
//     analyzer.GetMetaData(labels);
//   }
//
// For a camera that lacks something: camera.depth.SetStringProperty("RemoveProperty", "ConstShift").
class TestCamera {
public:
  // Takes size and mirroring from the view. In the context of another camera it is a second device.
  explicit TestCamera(const Simulation::Camera& view = {}, const xn::Context& inContext = MakeContext());

  // Hands a frame over and has all nodes of the context work on it.
  void Show(const Simulation::Frame& frame);
  // Shows the scene's frames of these numbers, the last one left out.
  void Play(Simulation::Scene& scene, int from, int to);
  // Only hands a frame over, which context.WaitAndUpdateAll() gets next.
  void Feed(const Simulation::Frame& frame);

  xn::Context context;
  xn::Device device;
  xn::DepthGenerator depth;
};

// Throws with the framework's own message unless the status is good.
void Check(XnStatus status, const char* what);

// The framework loses a few bytes for each node that can't be created: while this lives, nobody counts leaks.
class IgnoreLeaks {
public:
  IgnoreLeaks();
  ~IgnoreLeaks();
  IgnoreLeaks(const IgnoreLeaks&) = delete;
  IgnoreLeaks& operator=(const IgnoreLeaks&) = delete;
};
