/*
 * Registers two kinds of node with the framework, a device and a depth generator, which share one
 * vendor, name and version. The common template describes, creates and destroys a node of either
 * kind, and the two exporters add just the search for production trees. A depth node needs a
 * device below it, so its search asks the framework for devices that match its own description.
 */
#include <XnModuleCppInterface.h>
#include <XnModuleCppRegistratration.h>

#include "Simulation/Camera/DepthNode.h"

// A framework module with a depth camera that exists in software only.

XN_EXPORT_MODULE(xn::Module)

namespace {

// The device that the depth node belongs to.
class DeviceNode : public virtual xn::ModuleDevice, public PropertyNode {
public:
  explicit DeviceNode(const XnChar* instanceName) : PropertyNode(instanceName) {
    SetStringProperty("USBPath", "synthetic-camera");
  }
};

// Tells the framework of a kind of node, and makes such nodes.
template <class Node, XnProductionNodeType Type>
class ExportedCameraNode : public xn::ModuleExportedProductionNode {
public:
  void GetDescription(XnProductionNodeDescription* description) override {
    *description = {Type, "Orvane", "SyntheticCamera", {1, 0, 0, 0}};
  }

  XnStatus Create(xn::Context&, const XnChar* instanceName, const XnChar*, xn::NodeInfoList*, const XnChar*,
                  xn::ModuleProductionNode** instance) override {
    try {
      *instance = new Node(instanceName);
      return XN_STATUS_OK;
    } catch (const std::bad_alloc&) {
      // A lack of memory leaves here as a status, and the instance pointer is not set then.
      return XN_STATUS_ALLOC_FAILED;
    }
  }

  void Destroy(xn::ModuleProductionNode* instance) override { delete instance; }
};

class ExportedDevice : public ExportedCameraNode<DeviceNode, XN_NODE_TYPE_DEVICE> {
public:
  XnStatus EnumerateProductionTrees(xn::Context&, xn::NodeInfoList& trees, xn::EnumerationErrors*) override {
    XnProductionNodeDescription description;
    GetDescription(&description);
    // A device stands on no other node, so its tree is the description alone, without creation
    // info or needed nodes.
    return trees.Add(description, nullptr, nullptr);
  }
};

class ExportedDepth : public ExportedCameraNode<DepthNode, XN_NODE_TYPE_DEPTH> {
public:
  XnStatus EnumerateProductionTrees(xn::Context& context, xn::NodeInfoList& trees,
                                    xn::EnumerationErrors* errors) override {
    XnProductionNodeDescription description;
    GetDescription(&description);
    // Without this query the depth node would also be offered on top of devices of other modules.
    xn::Query ownDevice;
    ownDevice.SetVendor(description.strVendor);
    ownDevice.SetName(description.strName);
    return context.AutoEnumerateOverSingleInput(trees, description, nullptr, XN_NODE_TYPE_DEVICE, errors, &ownDevice);
  }
};

XN_EXPORT_DEVICE(ExportedDevice)
XN_EXPORT_DEPTH(ExportedDepth)

}  // namespace
