#include "UlvTracker.h"

#include <cstring>

#include "NodeGuard.h"
#include "SensorError.h"

namespace {

XnDirection ToDirection(ImageEdge edge) {
  switch (edge) {
    case ImageEdge::Left:
      return XN_DIRECTION_LEFT;
    case ImageEdge::Right:
      return XN_DIRECTION_RIGHT;
    case ImageEdge::Top:
      return XN_DIRECTION_UP;
    case ImageEdge::Bottom:
      return XN_DIRECTION_DOWN;
    case ImageEdge::None:
      break;
  }
  return XN_DIRECTION_ILLEGAL;
}

}  // namespace

UlvTracker::UlvTracker(const xn::DepthGenerator& depth, const std::string& configPath)
    : m_depth(depth), m_manager(depth, configPath) {
  XnUInt64 constShift;
  if (m_depth.GetIntProperty("ConstShift", constShift) != XN_STATUS_OK)
    throw SensorError("The depth node has no property \"ConstShift\"");
  m_manager.AddListener(this);
  if (m_depth.RegisterToNewDataAvailable(OnInputNewData, this, m_hNewData) != XN_STATUS_OK) m_hNewData = nullptr;
}

UlvTracker::~UlvTracker() {
  if (m_hNewData != nullptr) m_depth.UnregisterFromNewDataAvailable(m_hNewData);
}

XnBool UlvTracker::IsCapabilitySupported(const XnChar* name) {
  return std::strcmp(name, XN_CAPABILITY_HAND_TOUCHING_FOV_EDGE) == 0;
}

XnStatus UlvTracker::GetIntProperty(const XnChar* name, XnUInt64& value) const {
  if (std::strcmp(name, "ZorHandTrackerManager") != 0) return XN_STATUS_ERROR;
  value = reinterpret_cast<XnUInt64>(&m_manager);
  return XN_STATUS_OK;
}

XnStatus UlvTracker::StartGenerating() {
  const XnStatus status = m_depth.StartGenerating();
  m_bGenerating = status == XN_STATUS_OK;
  return status;
}

void UlvTracker::StopGenerating() {
  StopTrackingAll();
  m_bGenerating = false;
}

XnStatus UlvTracker::RegisterToGenerationRunningChange(XnModuleStateChangedHandler handler, void* cookie,
                                                       XnCallbackHandle& handle) {
  return m_generationRunningEvent.Register(handler, cookie, handle);
}

void UlvTracker::UnregisterFromGenerationRunningChange(XnCallbackHandle handle) {
  m_generationRunningEvent.Remove(handle);
}

XnStatus UlvTracker::RegisterToNewDataAvailable(XnModuleStateChangedHandler handler, void* cookie,
                                                XnCallbackHandle& handle) {
  return m_newDataEvent.Register(handler, cookie, handle);
}

void UlvTracker::UnregisterFromNewDataAvailable(XnCallbackHandle handle) {
  m_newDataEvent.Remove(handle);
}

void XN_CALLBACK_TYPE UlvTracker::OnInputNewData(xn::ProductionNode&, void* cookie) {
  UlvTracker& tracker = *static_cast<UlvTracker*>(cookie);
  if (tracker.m_bGenerating) tracker.m_newDataEvent.Raise();
}

XnBool UlvTracker::IsNewDataAvailable(XnUInt64& timestamp) {
  if (!m_bGenerating) return FALSE;
  if (m_depth.IsNewDataAvailable(&timestamp)) return TRUE;
  timestamp = m_depth.GetTimestamp();
  // A recording that starts over has none of the hands any more.
  if (timestamp < m_nTimestamp) StopTrackingAll();
  return timestamp != m_nTimestamp;
}

XnStatus UlvTracker::UpdateData() {
  m_nTimestamp = GetTimestamp();
  if (!m_bGenerating) return XN_STATUS_ERROR;
  return RunGuarded(Name, [&] {
    xn::DepthMetaData frame;
    m_depth.GetMetaData(frame);
    m_manager.Update(frame);
    return XN_STATUS_OK;
  });
}

XnStatus UlvTracker::RegisterHandCallbacks(XnModuleHandCreate created, XnModuleHandUpdate updated,
                                           XnModuleHandDestroy destroyed, void* cookie, XnCallbackHandle& handle) {
  if (created == nullptr || updated == nullptr || destroyed == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  handle = m_handCallbacks.Add({created, updated, destroyed, cookie});
  return XN_STATUS_OK;
}

void UlvTracker::UnregisterHandCallbacks(XnCallbackHandle handle) {
  m_handCallbacks.Remove(handle);
}

// Whether there is a hand to start or to stop shows in the events only.
XnStatus UlvTracker::StartTracking(const XnPoint3D& position) {
  return RunGuarded(Name, [&] {
    xn::DepthMetaData frame;
    m_depth.GetMetaData(frame);
    m_manager.StartTracking(frame, position);
    return XN_STATUS_OK;
  });
}

XnStatus UlvTracker::StopTracking(XnUserID id) {
  m_manager.StopTracking(id);
  return XN_STATUS_OK;
}

XnStatus UlvTracker::StopTrackingAll() {
  m_manager.StopTrackingAll();
  return XN_STATUS_OK;
}

XnStatus UlvTracker::SetSmoothing(XnFloat factor) {
  m_smoothing.SetFactor(factor);
  return XN_STATUS_OK;
}

XnStatus UlvTracker::RegisterToHandTouchingFOVEdge(XnModuleHandTouchingFOVEdge handler, void* cookie,
                                                   XnCallbackHandle& handle) {
  if (handler == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  handle = m_edgeCallbacks.Add({handler, cookie});
  return XN_STATUS_OK;
}

void UlvTracker::UnregisterFromHandTouchingFOVEdge(XnCallbackHandle handle) {
  m_edgeCallbacks.Remove(handle);
}

void UlvTracker::OnEvent(const ZorHandEventRecord& record) {
  const XnUserID id = record.handId;
  const XnFloat seconds = static_cast<XnFloat>(static_cast<double>(record.timestamp) * 1e-6);
  switch (record.event) {
    case HandEvent::Created:
      m_handCallbacks.Call([&](const HandCallbacks& c) { c.created(id, &record.position, seconds, c.cookie); });
      break;
    case HandEvent::Updated: {
      const XnPoint3D position = m_smoothing.Smooth(id, record.position);
      m_handCallbacks.Call([&](const HandCallbacks& c) { c.updated(id, &position, seconds, c.cookie); });
      break;
    }
    case HandEvent::Destroyed:
      m_smoothing.Forget(id);
      m_handCallbacks.Call([&](const HandCallbacks& c) { c.destroyed(id, seconds, c.cookie); });
      break;
    case HandEvent::TouchingFOVEdge: {
      const XnDirection direction = ToDirection(record.edge);
      m_edgeCallbacks.Call(
          [&](const EdgeCallback& c) { c.handler(id, &record.position, seconds, direction, c.cookie); });
      break;
    }
  }
}
