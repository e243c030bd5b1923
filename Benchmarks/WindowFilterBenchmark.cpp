/*
 * Times the SSE row kernel of the window filter over a 320x240 map, with windows of 3x3 and 5x5.
 * Input and output are separate buffers, so each iteration filters the same unfiltered depth.
 */
#include "Passes.h"
#include "SensorUtilities/Maps/WindowFilterKernels.h"

namespace {

void WindowFilter(benchmark::State& state) {
  const auto side = static_cast<int>(state.range(0));
  const std::vector<uint16_t>& depth = RoomWithPerson().depth;  // its first quarter, taken as a map of 320x240
  std::vector<uint16_t> filtered(320 * 240);
  PassMeter meter(state);
  for (auto _ : state)
    meter.Time([&] {
      VectorPath::DepthRowKernelSSE(depth.data(), filtered.data(), 320, Rect2D::Whole(320, 240), side, side);
    });
}
BENCHMARK(WindowFilter)->ArgName("side")->Arg(3)->Arg(5)->UseManualTime()->Unit(benchmark::kMicrosecond);

}  // namespace
