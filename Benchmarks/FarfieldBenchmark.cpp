/*
 * Times one frame's work of the Farfield model: Update with the new frame and the user's box, then
 * AgeBackground. The scene is drawn anew for each iteration, off the clock: the wall first, the
 * person over it, noise on both. The shadow and label maps stay the same all through.
 */
#include "SceneAnalysis/Farfield.h"

#include "Passes.h"
#include "SensorUtilities/Background/TestFarfieldScene.h"

namespace {

// A person who walks to and fro in front of a noisy wall.
void BackgroundModel(benchmark::State& state) {
  constexpr int WallMm = 4000;
  constexpr int PersonMm = 2500;
  const int resolution = static_cast<int>(state.range(0));
  TestFarfieldScene scene(resolution);
  Farfield model;
  model.Allocate(resolution, state.range(1) != 0, Farfield::DefaultMargin, scene.Converter(), scene.ShiftToDepth());
  const int width = scene.Whole().Width();
  const int height = scene.Whole().Height();
  const Array2D<uint16_t> noShadow(height, width);
  const Array2D<uint16_t> noLabels(height, width);

  PassMeter meter(state);
  int frame = 0;
  uint32_t noise = 1;
  for (auto _ : state) {
    // At a width of 160 this falls from 79 to 0 and climbs to 80; the box ends 32 further right,
    // at 112 at most.
    const int left = std::abs(++frame % width - width / 2);
    const Farfield::User user{{left, height / 6, PersonMm, left + width / 5, height - 1, PersonMm + 100}};
    scene.Fill(WallMm);
    scene.Draw({user.box.minX, user.box.minY, user.box.maxX, user.box.maxY}, PersonMm);
    for (uint16_t& depth : scene.Drawing()) {
      // The generator wraps at 32 bits; its top five bits add 0 to 31 to the pixel.
      noise = noise * 1664525 + 1013904223;
      depth += noise >> 27;
    }
    const FarfieldFrame input = scene.Next();
    meter.Time([&] {
      model.Update(input, noShadow, noLabels, {&user, 1});
      model.AgeBackground(noLabels);
    });
  }
}
BENCHMARK(BackgroundModel)
    ->ArgNames({"resolution", "vector"})
    ->ArgsProduct({{QQVGA, QVGA}, {1, 0}})
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);

}  // namespace
