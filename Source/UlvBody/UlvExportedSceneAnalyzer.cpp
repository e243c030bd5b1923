/*
 * Offers the framework a scene analyzer for the depth nodes it can find, and builds one on the
 * depth node of the chosen tree. The framework first enumerates, then passes the chosen tree's
 * inputs to Create, and gives the instance back to Destroy.
 */
#include "UlvExportedSceneAnalyzer.h"

#include "Events/NodeGuard.h"
#include "UlvSceneAnalyzer.h"

void UlvExportedSceneAnalyzer::GetDescription(XnProductionNodeDescription* description) {
  *description = {XN_NODE_TYPE_SCENE, "Orvane", "UlvSceneAnalyzer", {1, 5, 2, 21}};
}

XnStatus UlvExportedSceneAnalyzer::EnumerateProductionTrees(xn::Context& context, xn::NodeInfoList& trees,
                                                            xn::EnumerationErrors* errors) {
  XnProductionNodeDescription description;
  GetDescription(&description);
  return context.AutoEnumerateOverSingleInput(trees, description, nullptr, XN_NODE_TYPE_DEPTH, errors, nullptr);
}

XnStatus UlvExportedSceneAnalyzer::Create(xn::Context&, const XnChar*, const XnChar*, xn::NodeInfoList* neededTrees,
                                          const XnChar* configurationDir, xn::ModuleProductionNode** instance) {
  // Only the first input is looked at, and it must be a depth node.
  if (neededTrees == nullptr || neededTrees->Begin() == neededTrees->End()) return XN_STATUS_MISSING_NEEDED_TREE;
  xn::NodeInfo input = *neededTrees->Begin();
  if (input.GetDescription().Type != XN_NODE_TYPE_DEPTH) return XN_STATUS_MISSING_NEEDED_TREE;
  xn::DepthGenerator depth;
  if (const XnStatus status = input.GetInstance(depth); status != XN_STATUS_OK) return status;
  // The constructor throws when it can't work with the depth node, hence the guard. In that case
  // the instance pointer is not written.
  return RunGuarded(UlvSceneAnalyzer::Name, [&] {
    *instance = new UlvSceneAnalyzer(depth, configurationDir ? configurationDir : "");
    return XN_STATUS_OK;
  });
}

void UlvExportedSceneAnalyzer::Destroy(xn::ModuleProductionNode* instance) {
  delete instance;
}
