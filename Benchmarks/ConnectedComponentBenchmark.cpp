#include "ConnectedComponentDetector.h"
#include "DownscaleKernels.h"
#include "Passes.h"

namespace {

void ConnectedComponents(benchmark::State& state) {
  std::vector<uint16_t> depth(160 * 120);
  VectorPath::DownscaleDepth(RoomWithPerson().depth.data(), depth.data(), 640, 480, 4, 120);
  ConnectedComponentDetector detector;
  detector.UseTwoPassCore(state.range(0) != 0);
  xn::SceneMetaData labels;
  labels.AllocateData(160, 120);

  PassMeter meter(state);
  for (auto _ : state)
    meter.Time([&] { detector.RunWithMask(depth.data(), 160, 120, labels, 50); });
}
BENCHMARK(ConnectedComponents)->ArgName("twoPass")->Arg(0)->Arg(1)->UseManualTime()->Unit(benchmark::kMicrosecond);

}  // namespace
