/*
 * Lets an application start and stop the tracking of hands and tells it what becomes of them.
 * Requests go to the tracker manager, whose events come back through OnEvent. That method settles
 * which thread tells of a hand's end and when, and CallHandlers then turns the record into calls
 * with smoothed positions and times in seconds. The list of tellings in progress is what ties
 * together threads, and nested calls on one thread, that deal with the same hand.
 */
#include "UlvGestures/UlvTracker.h"

#include <algorithm>
#include <cstring>

#include "NodeUtilities/ExportedNode.h"
#include "NodeUtilities/NodeGuard.h"

namespace {

// An edge of None has no counterpart and becomes the illegal direction.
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

UlvTracker::UlvTracker(const xn::DepthGenerator& depth, const XnChar* configurationDir)
    : DepthDrivenNode(Name, depth), m_manager(depth, FindConfigFile(Name, configurationDir, "Velk.ini")) {
  // Unlike the gesture generator, this node does not set itself generating here; that waits for
  // StartGenerating.
  m_manager.AddListener(this);
}

XnBool UlvTracker::IsCapabilitySupported(const XnChar* name) {
  return std::strcmp(name, XN_CAPABILITY_HAND_TOUCHING_FOV_EDGE) == 0;
}

XnStatus UlvTracker::GetIntProperty(const XnChar* name, XnUInt64& value) const {
  if (name == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  if (std::strcmp(name, "ZorHandTrackerManager") != 0) return XN_STATUS_ERROR;
  value = reinterpret_cast<XnUInt64>(&m_manager);
  return XN_STATUS_OK;
}

XnStatus UlvTracker::StartGenerating() {
  const XnStatus status = m_depth.StartGenerating();
  if (status == XN_STATUS_OK) m_bGenerating = true;
  return status;
}

void UlvTracker::StopGenerating() {
  const ModuleLock lock;
  // StopTrackingAll takes a ModuleLock again while this one is held, so the lock has to allow
  // nesting on one thread.
  StopTrackingAll();
  m_bGenerating = false;
}

XnStatus UlvTracker::RegisterHandCallbacks(XnModuleHandCreate created, XnModuleHandUpdate updated,
                                           XnModuleHandDestroy destroyed, void* cookie, XnCallbackHandle& handle) {
  // All three are required, because CallHandlers calls them without a test.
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
    // The hand is sought in the frame that the depth node holds now, so the position has to fit
    // that frame.
    m_depth.GetMetaData(frame);
    m_manager.StartTracking(frame, position);
    return XN_STATUS_OK;
  });
}

XnStatus UlvTracker::StopTracking(XnUserID id) {
  const ModuleLock lock;
  m_manager.StopTracking(id);
  return XN_STATUS_OK;
}

XnStatus UlvTracker::StopTrackingAll() {
  const ModuleLock lock;
  m_manager.StopTrackingAll();
  return XN_STATUS_OK;
}

XnStatus UlvTracker::SetSmoothing(XnFloat factor) {
  const ModuleLock lock;
  m_smoothing.SetFactor(factor);
  return XN_STATUS_OK;
}

XnStatus UlvTracker::RegisterToHandTouchingFOVEdge(XnModuleHandTouchingFOVEdge handler, void* cookie,
                                                   XnCallbackHandle& handle) {
  return m_touchingEdgeEvent.Register(handler, cookie, handle);
}

void UlvTracker::UnregisterFromHandTouchingFOVEdge(XnCallbackHandle handle) {
  m_touchingEdgeEvent.Remove(handle);
}

// A hand's end is the last that a handler hears of it, else it could store the place of a hand that is gone. So when a
// handler ends the hand that it is told of, those after it hear only of the end. And handlers run on several threads at
// once: when one thread ends a hand while another tells of it, that other one tells the end too, afterwards.
void UlvTracker::OnEvent(const ZorHandEventRecord& record) {
  const std::thread::id thread = std::this_thread::get_id();
  if (record.event == HandEvent::Destroyed) {
    m_smoothing.Forget(record.handId);
    const auto telling = std::ranges::find(m_tellings, record.handId, &Telling::hand);
    // Another thread is in the middle of telling of this hand. The end is left in its record and
    // this thread returns without calling a handler, so the end cannot overtake the news being
    // told.
    if (telling != m_tellings.end() && (*telling)->thread != thread) {
      (*telling)->end = record;
      return;
    }
    // Here a handler further up this thread's own stack has ended the hand. The flag stops that
    // outer round of calls, which holds a reference to it, and the end is told at once from
    // within.
    if (telling != m_tellings.end()) (*telling)->isOver = true;
    CallHandlers(record);
    return;
  }

  // Lives on this stack while m_tellings holds a pointer to it, so each way out must pass through
  // finish.
  Telling telling = {record.handId, thread, {}};
  m_tellings.push_back(&telling);
  const auto finish = [&] {
    // Takes the entry out before telling the end, so that no thread can leave a record in a
    // telling that is already over. Example: A tells of an update to hand 3, B ends hand 3 and
    // stores the record, and A calls the destroyed handlers after its updates.
    std::erase(m_tellings, &telling);
    if (telling.end) CallHandlers(*telling.end);
  };
  try {
    CallHandlers(record, telling.isOver);
  } catch (...) {
    // A handler's exception must neither leave a dangling pointer in the list nor swallow an end
    // that another thread left here.
    finish();
    throw;
  }
  finish();
}

// The flag is a reference because it can turn true during the calls, when a handler ends the hand;
// a copy would miss that.
void UlvTracker::CallHandlers(const ZorHandEventRecord& record, const bool& isOver) {
  const XnUserID id = record.handId;
  // Microseconds to seconds, 1500000 becoming 1.5. The product is formed in double and rounded to
  // float once, since a float cannot hold large timestamps exactly.
  const XnFloat seconds = static_cast<XnFloat>(static_cast<double>(record.timestamp) * 1e-6);
  switch (record.event) {
    case HandEvent::Created:
      m_handCallbacks.Call([&](const HandCallbacks& c) { c.created(id, &record.position, seconds, c.cookie); }, isOver);
      break;
    case HandEvent::Updated: {
      // Smoothed once before the round of calls, so each handler gets the same position and the
      // filter advances by one step per event, however many handlers there are.
      const XnPoint3D position = m_smoothing.Smooth(id, record.position);
      m_handCallbacks.Call([&](const HandCallbacks& c) { c.updated(id, &position, seconds, c.cookie); }, isOver);
      break;
    }
    case HandEvent::Destroyed:
      // Passes no flag, so the end reaches the handlers without being cut short.
      m_handCallbacks.Call([&](const HandCallbacks& c) { c.destroyed(id, seconds, c.cookie); });
      break;
    case HandEvent::TouchingFOVEdge:
      m_touchingEdgeEvent.Raise(id, &record.position, seconds, ToDirection(record.edge), isOver);
      break;
  }
}
