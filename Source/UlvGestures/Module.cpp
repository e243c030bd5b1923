/*
 * Registers the OpenNI module and exports its two nodes, a gesture generator and a hand tracker,
 * each wrapped by the ExportedNode template.
 */
#include <XnModuleCppInterface.h>
#include <XnModuleCppRegistratration.h>

#include "NodeUtilities/ExportedNode.h"
#include "UlvGestures/UlvGestureGenerator.h"
#include "UlvGestures/UlvTracker.h"

XN_EXPORT_MODULE(xn::Module)

namespace {

using UlvExportedGestureGenerator = ExportedNode<UlvGestureGenerator>;
using UlvExportedTracker = ExportedNode<UlvTracker>;

XN_EXPORT_GESTURE(UlvExportedGestureGenerator)
XN_EXPORT_HANDS(UlvExportedTracker)

}  // namespace
