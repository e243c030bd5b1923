/*
 * Builds a synthetic camera in an OpenNI context and feeds it rendered frames. The constructor
 * ties a depth node to a device of its own and switches it to waiting for frames. After that
 * Show() starts the nodes, passes a frame in and updates the context, and Play() repeats this for
 * a range. Failures on the way become exceptions through Check().
 */
#include "TestCamera.h"

#include <XnPropNames.h>

#include <stdexcept>
#include <string>
#include <vector>

void Check(XnStatus status, const char* what) {
  if (status != XN_STATUS_OK) throw std::runtime_error(std::string(what) + ": " + xnGetStatusString(status));
}

xn::Context MakeContext() {
  // The vector is never deleted, so no destructor lets go of the contexts at exit. Callers get a
  // handle to the same context.
  static auto& lasting = *new std::vector<xn::Context>;
  Check(lasting.emplace_back().Init(), "context");
  return lasting.back();
}

TestCamera::TestCamera(const Simulation::Camera& view, const xn::Context& inContext) : context(inContext) {
  xn::NodeInfoList devices;
  Check(context.EnumerateProductionTrees(XN_NODE_TYPE_DEVICE, nullptr, devices), "devices");
  xn::NodeInfo newDevice = *devices.RBegin();  // those that exist come first
  Check(context.CreateProductionTree(newDevice, device), "device");
  // Without this condition the depth node could end up on another device of the context.
  xn::Query onDevice;
  onDevice.AddNeededNode(device.GetName());
  Check(depth.Create(context, &onDevice), "depth");
  const XnMapOutputMode mode = {static_cast<XnUInt32>(view.columns), static_cast<XnUInt32>(view.rows), 30};
  Check(depth.SetMapOutputMode(mode), "mode");
  Check(depth.GetMirrorCap().SetMirror(view.mirror), "mirror");
  // From now on it waits for frames instead of playing its own scene.
  Check(depth.SetIntProperty(XN_PROP_IS_GENERATING, TRUE), "start");
}

void TestCamera::Feed(const Simulation::Frame& frame) {
  // In bytes: 640 x 480 pixels make 614400.
  const auto size = static_cast<XnUInt32>(frame.depth.size() * sizeof frame.depth[0]);
  // Number and time are set before the pixels, so they are in place when the frame arrives.
  Check(depth.SetIntProperty(XN_PROP_FRAME_ID, frame.id), "frame id");
  Check(depth.SetIntProperty(XN_PROP_TIMESTAMP, frame.timestamp), "time stamp");
  Check(depth.SetGeneralProperty(XN_PROP_NEWDATA, size, frame.depth.data()), "frame");
}

void TestCamera::Show(const Simulation::Frame& frame) {
  // Repeated for each frame, so nodes made since the last one run too.
  Check(context.StartGeneratingAll(), "start");
  Feed(frame);
  Check(context.WaitAndUpdateAll(), "update");
}

void TestCamera::Play(Simulation::Scene& scene, int from, int to) {
  for (int i = from; i < to; ++i)
    Show(scene.Render(i));
}

// There in builds with the sanitizers only.
extern "C" __attribute__((weak)) void __lsan_disable();
extern "C" __attribute__((weak)) void __lsan_enable();

IgnoreLeaks::IgnoreLeaks() {
  // A weak function that isn't linked in has a null address.
  if (__lsan_disable) __lsan_disable();
}

IgnoreLeaks::~IgnoreLeaks() {
  if (__lsan_enable) __lsan_enable();
}
