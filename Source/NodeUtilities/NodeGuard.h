#pragma once

#include <XnStatusCodes.h>

#include <exception>
#include <mutex>

#include "SensorUtilities/Reports/Log.h"

// The nodes of a module share its frame store and its detectors, also those of contexts on different threads. Getters
// do not take this mutex: applications call them under locks of their own.
inline std::recursive_mutex& ModuleMutex() {
  static std::recursive_mutex mutex;
  return mutex;
}

// Runs what a node does for the framework. The framework and its clients know no exceptions: one that comes out is
// reported under the node's name and answered with an error status.
template <class Work>
XnStatus RunGuarded(const char* node, Work work) {
  const std::lock_guard lock(ModuleMutex());
  try {
    return work();
  } catch (const std::exception& error) {
    ReportError(node, error.what());
    return XN_STATUS_ERROR;
  }
}
