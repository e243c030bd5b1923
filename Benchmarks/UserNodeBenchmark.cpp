#include "Passes.h"
#include "TestUserClient.h"

namespace {

using namespace Simulation;

constexpr int LoopFrames = 2 * Second;
constexpr XnUserID MaxUser = 10;

// Up to five people who walk in one after the other, and stand side by side. The first takes the pose.
Scene RoomWith(int people) {
  constexpr struct { float x, z; } Places[] = {{0, 3000}, {750, 3000}, {-750, 3000}, {1600, 3400}, {-1600, 3400}};
  Scene scene;
  scene.sensor.noise = 0.5f;
  for (int i = 0; i < people; ++i) {
    const auto [x, z] = Places[i];
    Person& person = scene.people.emplace_back(x > 0 ? 2450 : -2450, z, 1650);
    person.Wait(i == 0 ? Second : (4 + 2 * i) * Second).WalkTo(x, z).Wait(Second);
    if (i == 0) person.Take(Psi(), 2 * Second).Take({}, Second);
  }
  return scene;
}

// Once all have arrived, everybody moves his arms for LoopFrames. The frame in which that begins.
int MoveArms(Scene& scene) {
  int start = 2 * Second;
  for (const Person& person : scene.people)
    start = std::max(start, person.Length());
  Pose forwards;
  forwards.arms.fill({{0.3f, -1, 0.3f}, {0.1f, 0, 1}});
  for (Person& person : scene.people)
    person.Wait(start - person.Length()).Take(forwards, LoopFrames / 2).Take({}, LoopFrames / 2);
  return start;
}

// Gives the first user's calibration to the others, who stand too close for the pose, and are of the same build.
void ShareCalibration(TestUserClient& client) {
  xn::SkeletonCapability skeleton = client.Skeleton();
  if (skeleton.SaveCalibrationData(1, 0) != XN_STATUS_OK) return;
  for (XnUserID user = 2; user <= MaxUser; ++user) {
    if (skeleton.LoadCalibrationData(user, 0) != XN_STATUS_OK) continue;
    client.Poses().StopPoseDetection(user);
    skeleton.StartTracking(user);
  }
}

int TrackedUserCount(TestUserClient& client) {
  int tracked = 0;
  for (XnUserID user = 1; user <= MaxUser; ++user)
    tracked += client.Position(user, XN_SKEL_TORSO).fConfidence > 0;
  return tracked;
}

// The whole graph at 640x480: scene, gesture and user node. An iteration is a frame in which everybody moves his arms.
void RunGraph(benchmark::State& state, int people, bool track) {
  Scene scene = RoomWith(people);
  const int start = MoveArms(scene);
  TestCamera camera;
  TestUserClient client(camera);
  if (!track) client.onPose = [](const std::string&, XnUserID) {};
  camera.Play(scene, 0, start);
  ShareCalibration(client);
  std::vector<Frame> frames;
  for (int i = 0; i < LoopFrames; ++i)
    frames.push_back(scene.Render(start + i));

  uint32_t id = start;
  PassMeter meter(state);
  for (auto _ : state) {
    Frame& frame = frames[(id - start) % LoopFrames];
    frame.timestamp = uint64_t{id} * 1'000'000 / Second;
    frame.id = ++id;
    camera.Feed(frame);
    meter.Time([&] { camera.context.WaitAndUpdateAll(); });
  }
  state.counters["tracked"] = TrackedUserCount(client);
}

void GraphWithTrackedPeople(benchmark::State& state) {
  RunGraph(state, static_cast<int>(state.range(0)), true);
}
BENCHMARK(GraphWithTrackedPeople)
    ->Arg(0)
    ->Arg(1)
    ->Arg(2)
    ->Arg(5)
    ->Iterations(600)
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);

void GraphWaitingForThePose(benchmark::State& state) {
  RunGraph(state, 1, false);
}
BENCHMARK(GraphWaitingForThePose)->Iterations(600)->UseManualTime()->Unit(benchmark::kMicrosecond);

}  // namespace
