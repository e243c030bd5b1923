#pragma once

#include <XnModuleCppInterface.h>

#include <string>

#include "NodeUtilities/NodeGuard.h"

// The depth node that comes first among the trees a node needs.
XnStatus GetNeededDepthNode(xn::NodeInfoList* neededTrees, xn::DepthGenerator& depth);

// The path of a file in a module's configuration folder; empty without folder. What is missing is logged under the
// node's name.
std::string FindConfigFile(const char* node, const XnChar* configurationDir, const char* fileName);

// Tells the framework of a kind of node, makes it and destroys it.
template <class Node>
class ExportedNodeBase : public xn::ModuleExportedProductionNode {
public:
  void GetDescription(XnProductionNodeDescription* description) override { *description = Node::Description; }

  void Destroy(xn::ModuleProductionNode* instance) override {
    const std::lock_guard frameLock(FrameMutex());
    const ModuleLock lock;
    delete dynamic_cast<Node*>(instance);
  }

protected:
  static XnStatus Make(xn::ModuleProductionNode** instance, const auto&... arguments) {
    const std::lock_guard frameLock(FrameMutex());
    return RunGuarded(Node::Name, [&] {
      *instance = new Node(arguments...);
      return XN_STATUS_OK;
    });
  }
};

// Exports a kind of node that is made on one depth node, with the folder of its settings if there is one.
template <class Node>
class ExportedNode : public ExportedNodeBase<Node> {
public:
  XnStatus EnumerateProductionTrees(xn::Context& context, xn::NodeInfoList& trees,
                                    xn::EnumerationErrors* errors) override {
    XnProductionNodeDescription description = Node::Description;
    return context.AutoEnumerateOverSingleInput(trees, description, nullptr, XN_NODE_TYPE_DEPTH, errors, nullptr);
  }

  XnStatus Create(xn::Context&, const XnChar*, const XnChar*, xn::NodeInfoList* neededTrees,
                  const XnChar* configurationDir, xn::ModuleProductionNode** instance) override {
    xn::DepthGenerator depth;
    if (const XnStatus status = GetNeededDepthNode(neededTrees, depth); status != XN_STATUS_OK) return status;
    return this->Make(instance, depth, configurationDir);
  }
};
