/*
 * Counts heap allocations by putting its own functions in place of the C library's, and checks
 * that work repeated for every frame stops allocating once its buffers exist. The tests read the
 * counter before and after the work and compare the difference. The camera is fed before the first
 * reading, so what the simulation allocates for that is left out.
 */
#include <gtest/gtest.h>

#include <cerrno>
#include <cstdlib>

#include "SensorUtilities/Frames/LabelPyramid.h"
#include "SensorUtilities/Frames/SensorDataStore.h"
#include "Simulation/Scene/MockDepth.h"
#include "TestRegistry.h"
#include "TestVisit.h"

#ifndef __SANITIZE_ADDRESS__  // has an allocator of its own

namespace {
int Allocations = 0;
}

// Everything ends up in these, operator new and the framework's aligned buffers included.
#pragma GCC visibility push(default)
extern "C" {
// The C library's own entry points. The replacements below have to forward to these, since calling
// malloc from malloc would never end.
void* __libc_malloc(std::size_t size);
void* __libc_calloc(std::size_t count, std::size_t size);
void* __libc_realloc(void* data, std::size_t size);
void* __libc_memalign(std::size_t alignment, std::size_t size);

void* malloc(std::size_t size) {
  ++Allocations;
  return __libc_malloc(size);
}
void* calloc(std::size_t count, std::size_t size) {
  ++Allocations;
  return __libc_calloc(count, size);
}
void* realloc(void* data, std::size_t size) {
  ++Allocations;
  return __libc_realloc(data, size);
}
void* memalign(std::size_t alignment, std::size_t size) {
  ++Allocations;
  return __libc_memalign(alignment, size);
}
void* aligned_alloc(std::size_t alignment, std::size_t size) {
  // Goes through the replacement above, which does the counting; an increment here would count the
  // call twice.
  return memalign(alignment, size);
}
int posix_memalign(void** data, std::size_t alignment, std::size_t size) {
  *data = memalign(alignment, size);
  // This function reports failure by its result and not through errno.
  return *data ? 0 : ENOMEM;
}
}
#pragma GCC visibility pop

namespace {

TEST(AllocationTest, TheFrameStoreAllocatesNothingOnceWarm) {
  MockDepth camera;
  SensorDataStore& store = SensorDataStore::Instance();
  store.AddRef();
  LabelPyramid labels;
  labels.SetNativeLevel(QQVGA);
  for (int frame = 1; frame <= 20; ++frame) {
    camera.Feed(frame, MockDepth::Flat(640, 480, 1000 + frame));
    const int before = Allocations;
    // Init runs in frame 1 only, inside the measured part, so its allocations belong to that
    // frame.
    ASSERT_TRUE(frame > 1 || store.Init(camera.Node(), QQVGA, 20));
    store.Update();
    store.EnsureAnalysisLevel(QQVGA);
    for (int resolution = 0; resolution <= QQVGA; ++resolution) {
      store.GetDepthLevel(resolution);
      store.GetShiftLevel(resolution, 1);
    }
    labels.BeginFill().WritableData()[0] = 1;
    labels.EndFill();
    labels.GetLevel(VGA);
    labels.GetLevel(QQQVGA);
    const int made = Allocations - before;
    // Each entry of the ring makes its coarse maps the first time it is used.
    if (frame == 1 || frame > SensorDataStore::RingSize) {
      // Frame 1 has to allocate, which also shows that the counter works; frames after the first
      // RingSize must not. Those between are not judged.
      EXPECT_EQ(frame == 1, made > 0) << made << " in frame " << frame;
    }
  }
  store.Release();
}

TEST(AllocationTest, AUserNodeAllocatesNothingOnceWarm) {
  using namespace Simulation;
  TestRegistry registry;  // The scene node looks for its server once a second.
  registry.Configure("FeatureExtraction.ini", "[Server]\nUseServer=0\n");
  TestVisit visit;
  visit.Calibrate();
  visit.client.Poses().StartPoseDetection("CrossHandsPose", TestVisit::User);
  visit.client.onPose = [](const std::string&, XnUserID) {};
  visit.client.Poses().StartPoseDetection("Psi", TestVisit::User);
  visit.client.events.reserve(100);
  const auto exercise = [&] { visit.Person().Take({}, Second).Wave(Right).Push(Left).Take(Psi(), Second); };
  // The same movements are added twice. This round is played before counting starts, so that what
  // is allocated on first use is already there when the second is measured.
  exercise();
  visit.Play();

  exercise();
  while (visit.frame < visit.Person().Length()) {
    const std::size_t events = visit.client.events.size();
    // Rendering and feeding come before the counter is read, because they may allocate.
    visit.camera.Feed(visit.scene.Render(visit.frame++));
    const int before = Allocations;
    ASSERT_EQ(visit.camera.context.WaitAndUpdateAll(), XN_STATUS_OK);
    // Noting an event takes memory.
    if (visit.client.events.size() == events) {
      EXPECT_EQ(Allocations - before, 0) << "in frame " << visit.frame;
    }
  }
}

}  // namespace

#endif
