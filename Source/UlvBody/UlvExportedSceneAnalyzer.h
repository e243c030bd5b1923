/*
 * Declares the factory through which the framework describes, enumerates, creates and destroys
 * scene analyzer nodes; it has no state of its own, so the nodes it makes share nothing through
 * it.
 */
#pragma once

#include <XnModuleCppInterface.h>

// Tells the framework of the scene analyzer node and makes it.
class UlvExportedSceneAnalyzer : public xn::ModuleExportedProductionNode {
public:
  void GetDescription(XnProductionNodeDescription* description) override;
  XnStatus EnumerateProductionTrees(xn::Context& context, xn::NodeInfoList& trees,
                                    xn::EnumerationErrors* errors) override;
  XnStatus Create(xn::Context& context, const XnChar* instanceName, const XnChar* creationInfo,
                  xn::NodeInfoList* neededTrees, const XnChar* configurationDir,
                  xn::ModuleProductionNode** instance) override;
  // Takes an instance that Create has made with new, and ends its life.
  void Destroy(xn::ModuleProductionNode* instance) override;
};
