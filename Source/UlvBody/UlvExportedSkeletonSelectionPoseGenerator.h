#pragma once

#include "NodeUtilities/ExportedNode.h"
#include "UlvBody/UlvSkeletonSelectionPoseGenerator.h"

// Makes user nodes, each on a scene node of this module and on any gesture node that looks through the same camera.
class UlvExportedSkeletonSelectionPoseGenerator : public ExportedNodeBase<UlvSkeletonSelectionPoseGenerator> {
public:
  XnStatus EnumerateProductionTrees(xn::Context& context, xn::NodeInfoList& trees,
                                    xn::EnumerationErrors* errors) override;
  XnStatus Create(xn::Context& context, const XnChar* instanceName, const XnChar* creationInfo,
                  xn::NodeInfoList* neededTrees, const XnChar* configurationDir,
                  xn::ModuleProductionNode** instance) override;
};
