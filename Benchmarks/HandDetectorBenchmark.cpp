/*
 * Times the search for hand candidates in a whole 160x120 depth map, with and without forearms.
 * Tables and converter are built once from the mock camera's node, and the frame keeps pointers to
 * them, so they have to outlive its use. The person's frames are rendered beforehand and taken in
 * turn.
 */
#include "HandAnalysis/Detection/ZorHandDetector.h"

#include "Passes.h"
#include "Simulation/Scene/MockDepth.h"

namespace {

// Somebody with both hands up, at the resolution at which hands are looked for.
void HandCandidates(benchmark::State& state) {
  constexpr int Width = 160;
  constexpr int Height = 120;
  const bool forearms = state.range(0) != 0;
  Simulation::Scene scene;
  scene.camera.columns = Width;
  scene.camera.rows = Height;
  scene.sensor.noise = 0.5f;
  Simulation::Person person(0, 2700);
  person.Take(Simulation::Psi(), 60);
  scene.people.push_back(person);
  // Frames 30 to 45, within the 60 in which the pose is taken.
  const std::vector<std::vector<uint16_t>> frames = DepthFrames(scene, 30, 16);

  MockDepth camera(Width, Height);
  const ShiftTables tables(camera.Node());
  const WorldPointConverter converter(Width, Height, camera.Node());
  ZoDepthMapContainer frame;
  frame.tables = &tables;
  frame.converter = &converter;
  ZorHandDetector detector;
  ZoPointBox candidates;
  PassMeter meter(state);
  for (auto _ : state) {
    frame.depth = ConstMap(frames[++frame.frameId % frames.size()].data(), Width, Height);
    meter.Time([&] { detector.FindHandCandidates(frame, frame.Bounds(), nullptr, 1, forearms, candidates); });
  }
  int count = 0;
  // Counts what the last iteration left in candidates; entry 0 is left out.
  for (int label = 1; label < candidates.Count(); ++label)
    count += candidates[label].Exists();
  state.counters["hands"] = count;
}
BENCHMARK(HandCandidates)->ArgName("forearms")->Arg(0)->Arg(1)->UseManualTime()->Unit(benchmark::kMicrosecond);

}  // namespace
