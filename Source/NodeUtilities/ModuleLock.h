#pragma once

#include <mutex>
#include <utility>

// A module's lock. Its nodes share a frame store and detectors, also those of contexts on different threads: whoever
// reads or changes anything of them has one of these. A thread may have several at once.
class ModuleLock {
public:
  ModuleLock() {
    if (Depth()++ == 0) Mutex().lock();
  }
  ~ModuleLock() {
    if (--Depth() == 0) Mutex().unlock();
  }
  ModuleLock(const ModuleLock&) = delete;
  ModuleLock& operator=(const ModuleLock&) = delete;

private:
  friend class ModuleUnlock;
  static std::mutex& Mutex() {
    static std::mutex mutex;
    return mutex;
  }
  // How many of these this thread has.
  static int& Depth() {
    static thread_local int depth = 0;
    return depth;
  }
};

// Lets go of the module for as long as it lives, however many locks this thread has. Nobody may have one while the
// application runs, for it may wait there for a thread that wants something of the module.
class ModuleUnlock {
public:
  ModuleUnlock() : m_nDepth(std::exchange(ModuleLock::Depth(), 0)) {
    if (m_nDepth > 0) ModuleLock::Mutex().unlock();
  }
  ~ModuleUnlock() {
    if (m_nDepth > 0) ModuleLock::Mutex().lock();
    ModuleLock::Depth() = m_nDepth;
  }
  ModuleUnlock(const ModuleUnlock&) = delete;
  ModuleUnlock& operator=(const ModuleUnlock&) = delete;

private:
  int m_nDepth;
};

// A module works on one frame at a time: an update has this mutex to its end, also while the application runs in
// between, and so has the making and the end of a node. It is taken before a ModuleLock; whoever has one may only try.
inline std::recursive_mutex& FrameMutex() {
  static std::recursive_mutex mutex;
  return mutex;
}
