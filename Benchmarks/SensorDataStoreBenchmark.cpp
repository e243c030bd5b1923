/*
 * Measures SensorDataStore and the label upscaling. Two benchmarks time a single step: the store's
 * update, and the way from 160x120 labels back to 640x480. The third runs the store for 100000
 * frames and watches the memory of the process as well.
 */
#include "SensorUtilities/Frames/SensorDataStore.h"

#include <unistd.h>

#include <fstream>

#include "Passes.h"
#include "SensorUtilities/Frames/LabelPyramid.h"
#include "SensorUtilities/Maps/DownscaleKernels.h"
#include "Simulation/Scene/MockDepth.h"

namespace {

// A store that analyses at this resolution, and a 640x480 camera that feeds it.
class StoreWithCamera {
public:
  explicit StoreWithCamera(int resolution) {
    // A first frame is fed before Init and Update, so the store starts on a camera that has data.
    NextFrame();
    m_store.Init(m_camera.Node(), resolution, 20);
    m_store.Update();
    m_store.EnsureAnalysisLevel(resolution);
  }
  // The picture is the same each time; only the growing number makes it a new frame.
  void NextFrame() { m_camera.Feed(++m_nFrameId, RoomWithPerson().depth); }
  SensorDataStore& Store() { return m_store; }

private:
  int m_nFrameId = 0;
  MockDepth m_camera;
  SensorDataStore m_store;
};

void StoreUpdate(benchmark::State& state) {
  StoreWithCamera source(static_cast<int>(state.range(0)));
  PassMeter meter(state);
  for (auto _ : state) {
    source.NextFrame();
    meter.Time([&] { source.Store().Update(); });
  }
}
BENCHMARK(StoreUpdate)->ArgName("resolution")->Arg(VGA)->Arg(QQVGA)->UseManualTime()->Unit(benchmark::kMicrosecond);

void LabelUpscale(benchmark::State& state) {
  const Simulation::Frame& frame = RoomWithPerson();
  xn::DepthMetaData depth;
  depth.ReAdjust(640, 480, frame.depth.data());
  xn::SceneMetaData coarse;
  coarse.AllocateData(160, 120);
  // Labels can go through the depth kernel, as both are 16-bit values. A factor of 4 takes 640x480
  // to the 160x120 of coarse.
  VectorPath::DownscaleDepth(frame.labels.data(), coarse.WritableData(), 640, 480, 4, 120);
  xn::SceneMetaData fine;
  fine.AllocateData(640, 480);

  PassMeter meter(state);
  for (auto _ : state)
    meter.Time([&] { LabelPyramid::UpscaleLabel(depth, coarse, fine); });
}
BENCHMARK(LabelUpscale)->UseManualTime()->Unit(benchmark::kMicrosecond);

double ResidentKilobytes() {
  double total = 0;
  double resident = 0;
  // The second number in statm is the resident size in pages: 500 pages of 4096 bytes make 2000
  // KB.
  std::ifstream("/proc/self/statm") >> total >> resident;
  return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1024;
}

// An hour of frames: the counter tells by how much the process has grown since the first thousand.
void StoreSoak(benchmark::State& state) {
  StoreWithCamera source(QQVGA);
  int frames = 0;
  double before = 0;
  for (auto _ : state) {
    source.NextFrame();
    source.Store().Update();
    source.Store().EnsureAnalysisLevel(QQVGA);
    benchmark::DoNotOptimize(source.Store().GetDepthLevel(VGA).Data());
    // What the store allocates while it warms up is in this figure, and so does not count as
    // growth.
    if (++frames == 1000) before = ResidentKilobytes();
  }
  state.counters["grownKB"] = ResidentKilobytes() - before;
}
BENCHMARK(StoreSoak)->Iterations(100000)->Unit(benchmark::kMicrosecond);

}  // namespace
