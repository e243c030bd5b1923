/*
 * Times LbsDetector::Update on a simulated person doing exercises, with a test model made for the
 * chosen resolution. Before each update the test scene shows its next frame, off the clock. A
 * result that is not valid turns the run into an error, so no speed is told for a detector that
 * lost the user.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsDetector.h"

#include "Passes.h"
#include "Research/NewFeatureExtraction/LearnedSearch/TestLbsModel.h"
#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

namespace {

// One user and frame of the built-in scene's exercises.
void LearnedSearch(benchmark::State& state) {
  constexpr int FirstFrame = 120;
  constexpr int Frames = 500;
  const int resolution = static_cast<int>(state.range(0));
  const Simulation::Scene exercises = Simulation::BuiltInScene();
  TestTrackerScene test(exercises.people[0]);
  test.scene.sensor = exercises.sensor;
  const std::unique_ptr<LbsModel> model = TestLbsModel(TestLbsSettings(resolution));
  LbsDetector detector(*model, true);

  PassMeter meter(state);
  int shown = 0;
  for (auto _ : state) {
    // Goes from frame 120 to 619, then starts again at 120.
    const TrackerFrame frame = test.Show(FirstFrame + shown++ % Frames);
    meter.Time([&] { detector.Update(frame); });
    if (!detector.Result().valid) state.SkipWithError("The user was not found.");
  }
}
BENCHMARK(LearnedSearch)->ArgName("resolution")->Arg(QQVGA)->Arg(QVGA)->UseManualTime()->Unit(benchmark::kMicrosecond);

}  // namespace
