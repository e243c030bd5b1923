/*
 * Renders the frames that benchmarks work on, and turns their times into passes. When a PassMeter
 * goes, it divides the median of its iterations by the median of 501 runs of the reference loop,
 * measured then and there on the same machine.
 */
#include "Passes.h"

#include <algorithm>
#include <vector>

#include "Simulation/Scene/DeviceModel.h"

namespace {

// Other programs interrupt some of the runs.
double Median(std::vector<double> values) {
  // An even number of values gives the upper of the middle two; an empty vector has no median to
  // return.
  const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
  std::nth_element(values.begin(), middle, values.end());
  return *middle;
}

// Seconds.
double MeasurePass() {
  constexpr int Repetitions = 501;
  const std::vector<uint16_t> depth = RoomWithPerson().depth;
  const std::vector<uint16_t> depthToShift = Simulation::Device::DepthToShift();
  std::vector<uint16_t> shift(depth.size());
  std::vector<double> seconds(Repetitions);
  for (double& pass : seconds) {
    const Stopwatch stopwatch;
    for (std::size_t i = 0; i < depth.size(); ++i)
      shift[i] = depthToShift[depth[i]];
    // Without this the compiler could drop the loop, as nobody reads shift.
    benchmark::ClobberMemory();
    pass = stopwatch.ElapsedSinceStart();
  }
  return Median(std::move(seconds));
}

}  // namespace

PassMeter::~PassMeter() {
  if (!m_seconds.empty()) m_state.counters["passes"] = Median(m_seconds) / MeasurePass();
}

std::vector<std::vector<uint16_t>> DepthFrames(Simulation::Scene& scene, int first, int count) {
  std::vector<std::vector<uint16_t>> frames;
  for (int i = 0; i < count; ++i)
    frames.push_back(scene.Render(first + i).depth);
  return frames;
}

const Simulation::Frame& RoomWithPerson() {
  // Rendered at the first call and shared from then on.
  static const Simulation::Frame frame = [] {
    Simulation::Scene scene;
    scene.sensor.noise = 0.5f;
    scene.people.emplace_back(0.0f, 2300.0f);
    return scene.Render(0);
  }();
  return frame;
}
