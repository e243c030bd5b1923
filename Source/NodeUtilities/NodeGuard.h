#pragma once

#include <XnStatusCodes.h>

#include <exception>

#include "NodeUtilities/ModuleLock.h"
#include "SensorUtilities/Reports/Log.h"

// Runs what a node does for the framework. The framework and its clients know no exceptions: one that comes out is
// reported under the node's name and answered with an error status.
template <class Work>
XnStatus RunGuarded(const char* node, Work work) {
  const ModuleLock lock;
  try {
    return work();
  } catch (const std::exception& error) {
    ReportError(node, error.what());
    return XN_STATUS_ERROR;
  }
}
