#include "NodeUtilities/ExportedNode.h"
#include "UlvBody/UlvExportedSkeletonSelectionPoseGenerator.h"
#include "UlvBody/UlvSceneAnalyzer.h"

// Last, for it takes in the whole namespace "xn", which has a SceneAnalyzer too.
#include <XnModuleCppRegistratration.h>

XN_EXPORT_MODULE(xn::Module)

namespace {

using UlvExportedSceneAnalyzer = ExportedNode<UlvSceneAnalyzer>;

XN_EXPORT_SCENE(UlvExportedSceneAnalyzer)
XN_EXPORT_USER(UlvExportedSkeletonSelectionPoseGenerator)

}  // namespace
