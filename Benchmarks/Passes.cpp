#include "Passes.h"

#include <algorithm>
#include <random>

#include "MockDepth.h"

namespace {

// The median, because other programs interrupt some passes.
double MeasurePass() {
  const std::vector<uint16_t> depth = RoomFrame();
  const std::vector<uint16_t> depthToShift = MockDepth::DepthToShiftTable();
  std::vector<uint16_t> shift(depth.size());
  std::vector<double> seconds(501);
  for (double& pass : seconds) {
    const Stopwatch stopwatch;
    for (std::size_t i = 0; i < depth.size(); ++i)
      shift[i] = depthToShift[depth[i]];
    benchmark::ClobberMemory();
    pass = stopwatch.ElapsedSinceStart();
  }
  std::nth_element(seconds.begin(), seconds.begin() + seconds.size() / 2, seconds.end());
  return seconds[seconds.size() / 2];
}

}  // namespace

PassMeter::~PassMeter() {
  m_state.counters["passes"] = m_seconds / static_cast<double>(m_state.iterations()) / MeasurePass();
}

bool IsPerson(int x, int y) {
  return x > 250 && x < 350 && y > 120;
}

std::vector<uint16_t> RoomFrame() {
  std::vector<uint16_t> depth(640 * 480);
  std::minstd_rand random;
  for (int y = 0; y < 480; ++y)
    for (int x = 0; x < 640; ++x) {
      const int room = y > 240 ? std::min(4500, 800 * 576 / (y - 240)) : 4500;
      const bool isShadow = IsPerson(x + 10, y) && !IsPerson(x, y);
      const int surface = IsPerson(x, y) ? 2100 : room;
      depth[y * 640 + x] = isShadow ? 0 : static_cast<uint16_t>(surface + random() % 8);
    }
  return depth;
}
