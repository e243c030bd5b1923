#include <XnModuleCppInterface.h>
#include <XnModuleCppRegistratration.h>

#include "UlvExportedSceneAnalyzer.h"

XN_EXPORT_MODULE(xn::Module)

namespace {
XN_EXPORT_SCENE(UlvExportedSceneAnalyzer)
}
