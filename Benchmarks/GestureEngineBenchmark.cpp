#include "HandAnalysis/Gestures/ZorGestureRecognizerManager.h"
#include "Passes.h"
#include "Simulation/Scene/MockDepth.h"

namespace {

// Somebody who waves all the time, with every gesture enabled. An iteration is a frame; every fifth one looks for new
// hands.
void GestureEngine(benchmark::State& state) {
  constexpr int WaveFrames = 18;
  Simulation::Scene scene;
  scene.camera.height = 1300;
  scene.sensor.noise = 0.5f;
  Simulation::Person person(0, 1900);
  person.Wave(Simulation::Right);
  const int start = person.Length() - 2 * WaveFrames;
  scene.people.push_back(person);
  const std::vector<std::vector<uint16_t>> frames = DepthFrames(scene, start, WaveFrames);

  MockDepth camera;
  ZorGestureRecognizerManager engine(camera.Node(), "");
  for (const GestureType type :
       {GestureType::Click, GestureType::Wave, GestureType::RaiseHand, GestureType::MovingHand})
    engine.EnableGesture(type);
  xn::DepthMetaData frame;
  int frameId = 0;
  PassMeter meter(state);
  for (auto _ : state) {
    ++frameId;
    camera.Feed(frameId, frames[frameId % frames.size()]);
    camera.Node().GetMetaData(frame);
    meter.Time([&] { engine.Update(frame); });
  }
}
BENCHMARK(GestureEngine)->UseManualTime()->Unit(benchmark::kMicrosecond);

}  // namespace
