/*
 * Calls handlers while holding a recursive mutex, so a handler can come back in on its own thread
 * while other threads wait for the end.
 */
#include "Simulation/Camera/StateEvent.h"

XnStatus StateEvent::Register(XnModuleStateChangedHandler handler, void* cookie, XnCallbackHandle& handle) {
  const std::lock_guard lock(m_mutex);
  handle = &m_callbacks.emplace_back(Callback{handler, cookie});
  return XN_STATUS_OK;
}

void StateEvent::Unregister(XnCallbackHandle handle) {
  const std::lock_guard lock(m_mutex);
  // Erasing now could remove the element that Raise stands on, so the outermost Raise does it
  // afterwards.
  if (m_nRaising > 0)
    static_cast<Callback*>(handle)->handler = nullptr;
  else
    m_callbacks.remove_if([=](const Callback& callback) { return &callback == handle; });
}

void StateEvent::Raise() {
  const std::lock_guard lock(m_mutex);
  ++m_nRaising;
  for (const Callback& callback : m_callbacks)
    if (callback.handler) callback.handler(callback.cookie);
  if (--m_nRaising == 0) m_callbacks.remove_if([](const Callback& callback) { return !callback.handler; });
}
