/*
 * Delivers depth frames from one of two sources: the built-in scene, rendered by the clock, or
 * frames that are pushed in as properties. Both end up in m_current, which the getters hand out
 * and UpdateData replaces. For played frames a thread raises the new-data event, while a fed frame
 * raises it when its pixels arrive. The change from playing to feeding goes one way, since m_bFed
 * is never cleared.
 */
#include "Simulation/Camera/DepthNode.h"

#include <XnPropNames.h>

#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <mutex>
#include <string_view>

#include "Simulation/Scene/DeviceModel.h"

namespace {

using namespace Simulation;

constexpr int FramesPerSecond = 30;
// The integer division leaves 33,333,333 ns, so thirty frames take 10 ns less than a second.
constexpr std::chrono::nanoseconds FrameTime = std::chrono::nanoseconds(std::chrono::seconds(1)) / FramesPerSecond;
constexpr XnMapOutputMode Modes[] = {
    {640, 480, FramesPerSecond}, {320, 240, FramesPerSecond}, {320, 200, FramesPerSecond}};
// The constructor reserves this many pixels, 1,310,720, in both frames. A larger mode would make
// the vectors grow and their addresses move.
constexpr XnMapOutputMode LargestRecordedMode = {1280, 1024, FramesPerSecond};

// In microseconds.
XnUInt64 TimeOf(XnUInt32 frame) {
  // Widened before the multiplication, as 32 bits would overflow from frame 4295 on. Frame 1 gives
  // 33333 and frame 30 gives 1000000.
  return XnUInt64{frame} * 1'000'000 / FramesPerSecond;
}

size_t PixelCount(const XnMapOutputMode& mode) {
  return size_t{mode.nXRes} * mode.nYRes;
}

// False when the buffer has another size than the value.
template <class T>
bool Read(T& value, XnUInt32 size, const void* buffer) {
  if (size != sizeof value) return false;
  std::memcpy(&value, buffer, size);
  return true;
}

}  // namespace

DepthNode::DepthNode(const XnChar* instanceName)
    : PropertyNode(instanceName),
      m_fieldOfView{Device::HorizontalView, Device::VerticalView},
      m_nMaxDepth(Device::MaxDepth),
      m_strViewPoint(instanceName),
      m_scene(BuiltInScene()) {
  // Until the next frame the framework hands out the picture's old address, whatever the mode: it must not move.
  for (DepthFrame* frame : {&m_current, &m_next})
    frame->pixels.reserve(PixelCount(LargestRecordedMode));
  // Must follow the reserve: it fills m_current, which would otherwise get memory for just 640 x
  // 480 pixels.
  ChangeMode(Modes[0]);
  const std::vector<uint16_t> toDepth = Device::ShiftToDepth();
  const std::vector<uint16_t> toShift = Device::DepthToShift();
  // The qualified calls store the values directly, without passing through the overrides below,
  // which turn some names into state.
  PropertyNode::SetIntProperty("ConstShift", Device::ConstShift);
  PropertyNode::SetIntProperty("MaxShift", Device::MaxShift);
  PropertyNode::SetIntProperty("ZPD", Device::ZeroPlaneDistance);
  PropertyNode::SetRealProperty("ZPPS", Device::ZeroPlanePixelSize);
  PropertyNode::SetRealProperty("LDDIS", Device::EmitterDistance);
  PropertyNode::SetGeneralProperty("S2D", static_cast<XnUInt32>(toDepth.size() * sizeof toDepth[0]), toDepth.data());
  PropertyNode::SetGeneralProperty("D2S", static_cast<XnUInt32>(toShift.size() * sizeof toShift[0]), toShift.data());
}

XnBool DepthNode::IsCapabilitySupported(const XnChar* name) {
  // As a string_view the name is compared by its text; comparing the plain pointers would compare
  // addresses.
  const std::string_view capability = name;
  return capability == XN_CAPABILITY_MIRROR || capability == XN_CAPABILITY_ALTERNATIVE_VIEW_POINT ||
         PropertyNode::IsCapabilitySupported(name);
}

// The names handled here change the node's state and do not reach the property map, so
// GetIntProperty does not find them. Frame number, timestamp and generating state also switch the
// node to fed frames; mirror and maximum depth leave the source as it is.
XnStatus DepthNode::SetIntProperty(const XnChar* name, XnUInt64 value) {
  const std::string_view property = name;
  if (property == XN_PROP_FRAME_ID) {
    ExpectFrames();
    m_next.id = static_cast<XnUInt32>(value);
  } else if (property == XN_PROP_TIMESTAMP) {
    ExpectFrames();
    m_next.timestamp = value;
  } else if (property == XN_PROP_IS_GENERATING) {
    ExpectFrames();
    SetGenerating(value != 0);
  } else if (property == XN_PROP_MIRROR) {
    SetMirror(value != 0);
  } else if (property == XN_PROP_DEVICE_MAX_DEPTH) {
    m_nMaxDepth = static_cast<XnDepthPixel>(value);
  } else {
    return PropertyNode::SetIntProperty(name, value);
  }
  return XN_STATUS_OK;
}

XnStatus DepthNode::SetGeneralProperty(const XnChar* name, XnUInt32 size, const void* buffer) {
  const std::string_view property = name;
  if (property == XN_PROP_NEWDATA) {
    // The buffer must hold exactly one picture of the present mode, 614,400 bytes at 640 x 480.
    // The test comes first, so a refused buffer neither ends the playing nor touches the waiting
    // frame.
    if (size != PixelCount(m_mode) * sizeof(XnDepthPixel)) return XN_STATUS_INVALID_BUFFER_SIZE;
    ExpectFrames();
    m_next.pixels.resize(PixelCount(m_mode));
    std::memcpy(m_next.pixels.data(), buffer, size);
    // Set before the event is raised, because a handler may ask IsNewDataAvailable right away.
    m_bNextIsComplete = true;
    m_newData.Raise();
    return XN_STATUS_OK;
  }
  if (property == XN_PROP_MAP_OUTPUT_MODE) {
    XnMapOutputMode mode;
    if (!Read(mode, size, buffer)) return XN_STATUS_INVALID_BUFFER_SIZE;
    // A recording may have a size that is not on offer, so the mode is not looked up in Modes as
    // SetMapOutputMode does.
    ExpectFrames();
    ChangeMode(mode);
    return XN_STATUS_OK;
  }
  if (property == XN_PROP_FIELD_OF_VIEW) {
    if (!Read(m_fieldOfView, size, buffer)) return XN_STATUS_INVALID_BUFFER_SIZE;
    m_fieldOfViewChanged.Raise();
    return XN_STATUS_OK;
  }
  return PropertyNode::SetGeneralProperty(name, size, buffer);
}

XnStatus DepthNode::StartGenerating() {
  // The thread is started once and survives StopGenerating, which merely keeps it from raising
  // events. The clock runs on meanwhile, so after a pause the scene continues at the frame that is
  // due by then.
  if (!m_bFed && !m_ticker.joinable()) Play();
  SetGenerating(true);
  return XN_STATUS_OK;
}

void DepthNode::SetGenerating(bool generating) {
  // The exchange returns the former state, so the event is raised just for a real change, even
  // when two threads set the same state at once.
  if (m_bGenerating.exchange(generating) != generating) m_generatingChanged.Raise();
}

// The framework waits for the event before it asks for new data, so somebody has to raise it in time.
void DepthNode::Play() {
  m_playedFrom = Clock::now();
  // The ticker is the last member and is therefore stopped and joined before the events that it
  // raises are destroyed.
  m_ticker = std::jthread([this, next = m_playedFrom](const std::stop_token& stop) mutable {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any wake;
    // The wake-up time advances in fixed steps from the start, so delays do not add up. The first
    // event comes at once, for frame 1. The predicate is always false, which leaves the time and a
    // stop request as the ends of a wait.
    for (; !stop.stop_requested(); wake.wait_until(lock, stop, next += FrameTime, [] { return false; }))
      if (m_bGenerating) m_newData.Raise();
  });
}

void DepthNode::ExpectFrames() {
  m_bFed = true;
  // Does not wait for the thread, so one last event may still come. Repeated calls, or a call
  // before any thread was started, do nothing here.
  m_ticker.request_stop();
}

// The number of the newest frame of the built-in scene.
XnUInt32 DepthNode::DueFrame() const {
  // Counting from 1 leaves 0, the initial id of m_current, to mean that nothing was played yet.
  // After 50 ms one whole frame time has passed, so frame 2 is due.
  return static_cast<XnUInt32>((Clock::now() - m_playedFrom) / FrameTime) + 1;
}

XnBool DepthNode::IsNewDataAvailable(XnUInt64& timestamp) {
  if (!m_bGenerating) return FALSE;
  if (m_bFed) {
    if (m_bNextIsComplete) timestamp = m_next.timestamp;
    return m_bNextIsComplete;
  }
  const XnUInt32 due = DueFrame();
  // Compared with the frame last taken over, not the one before the due one: a slow reader gets
  // the newest frame and skips those between.
  if (due == m_current.id) return FALSE;
  timestamp = TimeOf(due);
  return TRUE;
}

XnStatus DepthNode::UpdateData() {
  if (m_bFed) {
    if (!m_bNextIsComplete) return XN_STATUS_OK;
    m_current.id = m_next.id;
    m_current.timestamp = m_next.timestamp;
    // Trading the buffers avoids a copy, and the old one is filled by the next XN_PROP_NEWDATA.
    m_current.pixels.swap(m_next.pixels);
    m_bNextIsComplete = false;
    return XN_STATUS_OK;
  }
  const XnUInt32 due = DueFrame();
  if (due == m_current.id) return XN_STATUS_OK;
  m_current.id = due;
  m_current.timestamp = TimeOf(due);
  // Frame 1 shows picture 0 of the scene, and the scene starts over after the length of its first
  // person: with a length of 300, frame 301 shows picture 0 again.
  m_current.pixels = m_scene.Render(static_cast<int>(due - 1) % m_scene.people[0].Length()).depth;
  return XN_STATUS_OK;
}

XnUInt32 DepthNode::GetSupportedMapOutputModesCount() {
  return static_cast<XnUInt32>(std::size(Modes));
}

XnStatus DepthNode::GetSupportedMapOutputModes(XnMapOutputMode modes[], XnUInt32& count) {
  // On entry count is the room in the caller's array, on return the number of modes written.
  if (count < std::size(Modes)) return XN_STATUS_OUTPUT_BUFFER_OVERFLOW;
  count = GetSupportedMapOutputModesCount();
  std::ranges::copy(Modes, modes);
  return XN_STATUS_OK;
}

XnStatus DepthNode::SetMapOutputMode(const XnMapOutputMode& mode) {
  // The bytes can be compared because the mode consists of three 32-bit numbers without padding.
  const auto isWanted = [&](const XnMapOutputMode& offered) { return std::memcmp(&offered, &mode, sizeof mode) == 0; };
  if (std::ranges::none_of(Modes, isWanted)) return XN_STATUS_BAD_PARAM;
  ChangeMode(mode);
  return XN_STATUS_OK;
}

XnStatus DepthNode::GetMapOutputMode(XnMapOutputMode& mode) {
  mode = m_mode;
  return XN_STATUS_OK;
}

// There is no picture of the new size before the next frame.
void DepthNode::ChangeMode(const XnMapOutputMode& mode) {
  m_mode = mode;
  m_current.pixels.assign(PixelCount(mode), 0);
  // A waiting frame has the old size, so it is dropped.
  m_bNextIsComplete = false;
  m_scene.camera.columns = static_cast<int>(mode.nXRes);
  m_scene.camera.rows = static_cast<int>(mode.nYRes);
  // Raised last, so that handlers find mode, pixels and scene camera in agreement.
  m_modeChanged.Raise();
}

XnStatus DepthNode::SetMirror(XnBool mirror) {
  m_bMirror = mirror;
  m_scene.camera.mirror = mirror;
  m_mirrorChanged.Raise();
  return XN_STATUS_OK;
}

XnBool DepthNode::IsViewPointSupported(xn::ProductionNode& other) {
  return other.GetName() == Name() || other.GetInfo().GetDescription().Type == XN_NODE_TYPE_IMAGE;
}

XnStatus DepthNode::SetViewPoint(xn::ProductionNode& other) {
  if (!IsViewPointSupported(other)) return XN_STATUS_BAD_PARAM;
  m_strViewPoint = other.GetName();
  m_viewPointChanged.Raise();
  return XN_STATUS_OK;
}

XnStatus DepthNode::ResetViewPoint() {
  // The node's own name stands for its own view point, as it does after construction.
  m_strViewPoint = Name();
  m_viewPointChanged.Raise();
  return XN_STATUS_OK;
}
