/*
 * Times how long ConnectedComponentDetector takes to label a depth map, through RunDepthShift with
 * depth and shift together or through RunWithMask with depth alone. The four arguments choose
 * resolution, number of people, route and SSE. Frames are rendered and their shifts looked up
 * beforehand, so only the detector's call is on the clock.
 */
#include "SensorUtilities/Maps/ConnectedComponentDetector.h"

#include "Passes.h"
#include "SensorUtilities/Frames/Resolution.h"
#include "Simulation/Scene/DeviceModel.h"

namespace {

struct LabellingFrame {
  std::vector<uint16_t> depth;
  std::vector<uint16_t> shift;
};

// People beside each other in front of a wall.
std::vector<LabellingFrame> RoomWithPeople(int resolution, int people) {
  const std::vector<uint16_t> depthToShift = Simulation::Device::DepthToShift();
  Simulation::Scene scene;
  scene.camera.columns = ResolutionWidths[resolution];
  scene.camera.rows = ResolutionHeights[resolution];
  scene.sensor.noise = 0.5f;
  // Places are 600 apart: five people get x from -1200 to 1200, one gets 0. Every other one stands
  // 200 further back, so neighbours differ in depth as well as in place.
  for (int i = 0; i < people; ++i)
    scene.people.emplace_back(600.0f * static_cast<float>(i - people / 2),
                              2600.0f + 200.0f * static_cast<float>(i % 2));
  std::vector<LabellingFrame> frames;
  for (std::vector<uint16_t>& depth : DepthFrames(scene, 0, 16)) {
    std::vector<uint16_t> shift;
    for (const uint16_t pixel : depth)
      shift.push_back(depthToShift[pixel]);
    // Only now may depth be moved away, since the loop above reads it.
    frames.push_back({std::move(depth), std::move(shift)});
  }
  return frames;
}

void ConnectedComponents(benchmark::State& state) {
  const auto resolution = static_cast<int>(state.range(0));
  const auto people = static_cast<int>(state.range(1));
  const bool useShift = state.range(2) != 0;
  constexpr int MaxDepthStepMm = 50;
  constexpr int MaxShiftStep = 2;
  const int width = ResolutionWidths[resolution];
  const int height = ResolutionHeights[resolution];
  const std::vector<LabellingFrame> frames = RoomWithPeople(resolution, people);
  ConnectedComponentDetector detector;
  detector.UseSSE(state.range(3) != 0);
  std::vector<uint16_t> labels(frames[0].depth.size());
  xn::SceneMetaData labelMap;
  PassMeter meter(state);
  std::size_t i = 0;
  for (auto _ : state) {
    // i grows first, so a run begins with frame 1 and its sixteenth iteration takes frame 0.
    const LabellingFrame& frame = frames[++i % frames.size()];
    meter.Time([&] {
      if (useShift)
        detector.RunDepthShift(frame.depth.data(), frame.shift.data(), labels.data(), width, height, MaxDepthStepMm,
                               MaxShiftStep);
      else
        detector.RunWithMask(frame.depth.data(), width, height, labelMap, MaxDepthStepMm);
    });
  }
  state.counters["labels"] = detector.LabelCount();
}
BENCHMARK(ConnectedComponents)
    ->ArgNames({"resolution", "people", "shift", "useSSE"})
    ->ArgsProduct({{QQVGA, QVGA}, {1, 5}, {0, 1}, {0, 1}})
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);

}  // namespace
