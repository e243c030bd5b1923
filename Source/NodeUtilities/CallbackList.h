#pragma once

#include <XnStatusCodes.h>
#include <XnTypes.h>

#include <cstddef>
#include <list>
#include <mutex>

// The callbacks that the clients of a node have registered: records with a "cookie" and one or more functions.
//
//   CallbackList<HandCallbacks> m_hands;
//   m_hands.Call([&](const HandCallbacks& c) { c.destroy(id, time, c.cookie); });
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
  // A client's registration. One that is removed during a call stays, inactive, until the call is over.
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

// An event of a node with one function for each client, which gets these arguments and its cookie.
template <class... Arguments>
class NodeEvent {
public:
  using Handler = void(XN_CALLBACK_TYPE*)(Arguments..., void* cookie);

  XnStatus Register(Handler handler, void* cookie, XnCallbackHandle& handle) {
    if (handler == nullptr) return XN_STATUS_NULL_INPUT_PTR;
    handle = m_callbacks.Add({handler, cookie});
    return XN_STATUS_OK;
  }
  void Remove(XnCallbackHandle handle) { m_callbacks.Remove(handle); }
  void Raise(Arguments... arguments) {
    m_callbacks.Call([&](const Callback& callback) { callback.handler(arguments..., callback.cookie); });
  }

private:
  struct Callback {
    Handler handler;
    void* cookie;
  };
  CallbackList<Callback> m_callbacks;
};

// An event that only says that something happened.
using StateEvent = NodeEvent<>;

// Two events for which a client registers at once: something begins and ends. Either function may be absent.
template <class StartHandler, class EndHandler = StartHandler>
class NodeEventPair {
public:
  XnStatus Register(StartHandler start, EndHandler end, void* cookie, XnCallbackHandle& handle) {
    handle = m_callbacks.Add({start, end, cookie});
    return XN_STATUS_OK;
  }
  void Remove(XnCallbackHandle handle) { m_callbacks.Remove(handle); }
  void RaiseStart(auto... arguments) { Raise(&Callback::start, arguments...); }
  void RaiseEnd(auto... arguments) { Raise(&Callback::end, arguments...); }

private:
  struct Callback {
    StartHandler start;
    EndHandler end;
    void* cookie;
  };
  void Raise(auto handler, auto... arguments) {
    m_callbacks.Call([&](const Callback& callback) {
      if (callback.*handler) (callback.*handler)(arguments..., callback.cookie);
    });
  }
  CallbackList<Callback> m_callbacks;
};
