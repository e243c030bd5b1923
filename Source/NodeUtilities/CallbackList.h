#pragma once

#include <XnStatusCodes.h>
#include <XnTypes.h>

#include <cstddef>
#include <list>
#include <mutex>

// The callbacks that the clients of a node have registered: records with a "cookie" and one or more functions.
//
//   CallbackList<StateCallback> m_newDataEvent;
//   m_newDataEvent.Call([](const StateCallback& c) { c.handler(c.cookie); });
//
// Callbacks may come and go while they are called, from the called functions too: a new one has its turn the next time,
// and one that is gone is not called any more, nor is it still running in another thread.
template <class Callback>
class CallbackList {
public:
  // Handles count from 1 and are never used again.
  XnCallbackHandle Add(const Callback& callback) {
    const std::lock_guard lock(m_mutex);
    const XnCallbackHandle handle = reinterpret_cast<XnCallbackHandle>(++m_nLastHandle);
    m_entries.push_back({callback, handle, true});
    return handle;
  }

  void Remove(XnCallbackHandle handle) {
    const std::lock_guard lock(m_mutex);
    for (Entry& entry : m_entries)
      if (entry.handle == handle) entry.isActive = false;
    Purge();
  }

  template <class Function>
  void Call(Function function) {
    const std::lock_guard lock(m_mutex);
    ++m_nCalls;
    std::size_t count = m_entries.size();
    for (auto entry = m_entries.begin(); count > 0; ++entry, --count)
      if (entry->isActive) function(entry->callback);
    --m_nCalls;
    Purge();
  }

private:
  struct Entry {
    Callback callback;
    XnCallbackHandle handle;
    bool isActive;
  };

  void Purge() {
    if (m_nCalls == 0) m_entries.remove_if([](const Entry& entry) { return !entry.isActive; });
  }

  std::recursive_mutex m_mutex;
  std::list<Entry> m_entries;
  std::size_t m_nLastHandle = 0;
  int m_nCalls = 0;
};

// For the events of a node that only say that something happened.
struct StateCallback {
  void(XN_CALLBACK_TYPE* handler)(void* cookie);
  void* cookie;
};

class StateEvent : public CallbackList<StateCallback> {
public:
  XnStatus Register(void(XN_CALLBACK_TYPE* handler)(void* cookie), void* cookie, XnCallbackHandle& handle) {
    if (handler == nullptr) return XN_STATUS_NULL_INPUT_PTR;
    handle = Add({handler, cookie});
    return XN_STATUS_OK;
  }
  void Raise() {
    Call([](const StateCallback& callback) { callback.handler(callback.cookie); });
  }
};
