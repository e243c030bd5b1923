#pragma once

#include <XnModuleCppInterface.h>

#include <string>

#include "Events/NodeGuard.h"

XnStatus GetNeededDepthNode(xn::NodeInfoList* neededTrees, xn::DepthGenerator& depth);

// The path of "Velk.ini" in this folder; a file that is missing is logged under the node's name. Empty without folder.
std::string FindConfigFile(const char* node, const XnChar* configurationDir);

// Tells the framework of a kind of node and makes it. The nodes of this module are built on one depth node each.
template <class Node>
class ExportedNode : public xn::ModuleExportedProductionNode {
public:
  void GetDescription(XnProductionNodeDescription* description) override { *description = Node::Description; }

  XnStatus EnumerateProductionTrees(xn::Context& context, xn::NodeInfoList& trees,
                                    xn::EnumerationErrors* errors) override {
    XnProductionNodeDescription description = Node::Description;
    return context.AutoEnumerateOverSingleInput(trees, description, nullptr, XN_NODE_TYPE_DEPTH, errors, nullptr);
  }

  XnStatus Create(xn::Context&, const XnChar*, const XnChar*, xn::NodeInfoList* neededTrees,
                  const XnChar* configurationDir, xn::ModuleProductionNode** instance) override {
    xn::DepthGenerator depth;
    if (const XnStatus status = GetNeededDepthNode(neededTrees, depth); status != XN_STATUS_OK) return status;
    return RunGuarded(Node::Name, [&] {
      *instance = new Node(depth, FindConfigFile(Node::Name, configurationDir));
      return XN_STATUS_OK;
    });
  }

  void Destroy(xn::ModuleProductionNode* instance) override { delete instance; }
};
