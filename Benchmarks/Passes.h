#pragma once

#include <benchmark/benchmark.h>

#include <vector>

#include "SensorUtilities/Reports/Stopwatch.h"
#include "Simulation/Scene/SyntheticScene.h"

// Machines differ, so speed is told in passes. One pass is the least that any depth middleware does with a frame: the
// plain loop that turns 640x480 depth pixels into shift values through the device's table.
//
//   void MyStage(benchmark::State& state) {
//     PassMeter meter(state);
//     for (auto _ : state) {
//       camera.Next();                       // not timed
//       meter.Time([&] { stage.Update(); });
//     }
//   }
//   BENCHMARK(MyStage)->UseManualTime();
class PassMeter {
public:
  explicit PassMeter(benchmark::State& state) : m_state(state) {}
  ~PassMeter();  // adds the counter "passes", what an iteration takes
  PassMeter(const PassMeter&) = delete;
  PassMeter& operator=(const PassMeter&) = delete;

  template <class Function>
  void Time(Function function) {
    const Stopwatch stopwatch;
    function();
    benchmark::ClobberMemory();
    const double seconds = stopwatch.ElapsedSinceStart();
    m_state.SetIterationTime(seconds);
    m_seconds.push_back(seconds);
  }

private:
  benchmark::State& m_state;
  std::vector<double> m_seconds;
};

// Depth pixels of so many frames of a scene. With noise they differ: on a single frame, the processor learns the
// branches by heart.
std::vector<std::vector<uint16_t>> DepthFrames(Simulation::Scene& scene, int first, int count);

// A 640x480 frame of a room with a person in it, with noise.
const Simulation::Frame& RoomWithPerson();
