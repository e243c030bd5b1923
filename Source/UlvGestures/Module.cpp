#include <XnModuleCppInterface.h>
#include <XnModuleCppRegistratration.h>

#include "UlvExportedTracker.h"

XN_EXPORT_MODULE(xn::Module)

namespace {
XN_EXPORT_HANDS(UlvExportedTracker)
}
