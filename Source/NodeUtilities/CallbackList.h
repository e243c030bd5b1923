#pragma once

#include <XnStatusCodes.h>
#include <XnTypes.h>

#include <algorithm>
#include <condition_variable>
#include <cstddef>
#include <list>
#include <mutex>
#include <thread>
#include <vector>

#include "NodeUtilities/ModuleLock.h"

// The callbacks that the clients of a node have registered: records with a "cookie" and one or more functions.
//
//   CallbackList<HandCallbacks> m_hands;
//   m_hands.Call([&](const HandCallbacks& c) { c.destroy(id, time, c.cookie); });
//
// Callbacks may come and go while they are called, from the called functions and from other threads: a new one has its
// turn the next time, and one that is gone is not called any more, nor is it still running in another thread. Only one
// that removes itself does not wait for that.
//
// The application runs without any lock of the module. So its state may be another one after a call.
template <class Callback>
class CallbackList {
public:
  // Handles count from 1 and are never used again.
  XnCallbackHandle Add(const Callback& callback) {
    const std::lock_guard lock(m_mutex);
    m_entries.push_back({callback, ++m_nLastNumber, true, {}});
    return reinterpret_cast<XnCallbackHandle>(m_nLastNumber);
  }

  void Remove(XnCallbackHandle handle) {
    const auto isMeant = [&](const Entry& entry) { return entry.number == reinterpret_cast<std::size_t>(handle); };
    std::unique_lock lock(m_mutex);
    for (Entry& entry : m_entries)
      if (isMeant(entry)) entry.isActive = false;
    m_callEnded.wait(lock, [&] {
      const auto entry = std::ranges::find_if(m_entries, isMeant);
      return entry == m_entries.end() || entry->threads.empty() || entry->RunsHere();
    });
    Purge();
  }

  // A called function may set "isOver": then the rest are not called.
  template <class Function>
  void Call(Function function, const bool& isOver = false) {
    const ModuleUnlock unlock;
    std::unique_lock lock(m_mutex);
    const std::size_t newest = m_nLastNumber;
    for (auto entry = m_entries.begin(); !isOver && entry != m_entries.end() && entry->number <= newest; ++entry) {
      if (!entry->isActive) continue;
      const Run run(*this, lock, *entry);
      function(entry->callback);
    }
    Purge();
  }

private:
  // A client's registration. One that is removed while it runs stays, inactive, until it has ended.
  struct Entry {
    Callback callback;
    std::size_t number;
    bool isActive;
    std::vector<std::thread::id> threads;  // that run it

    bool RunsHere() const { return std::ranges::count(threads, std::this_thread::get_id()) > 0; }
  };

  // While one of these lives, a callback runs and the list is free.
  class Run {
  public:
    Run(CallbackList& list, std::unique_lock<std::mutex>& lock, Entry& entry)
        : m_list(list), m_lock(lock), m_entry(entry) {
      m_entry.threads.push_back(std::this_thread::get_id());
      m_lock.unlock();
    }
    ~Run() {
      m_lock.lock();
      m_entry.threads.erase(std::ranges::find(m_entry.threads, std::this_thread::get_id()));
      m_list.m_callEnded.notify_all();
    }
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;

  private:
    CallbackList& m_list;
    std::unique_lock<std::mutex>& m_lock;
    Entry& m_entry;
  };

  void Purge() {
    m_entries.remove_if([](const Entry& entry) { return !entry.isActive && entry.threads.empty(); });
  }

  std::mutex m_mutex;
  std::condition_variable m_callEnded;
  std::list<Entry> m_entries;
  std::size_t m_nLastNumber = 0;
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
  void Raise(Arguments... arguments, const bool& isOver = false) {
    m_callbacks.Call([&](const Callback& callback) { callback.handler(arguments..., callback.cookie); }, isOver);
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
