// A gesture node that stands on a hands node, as some makers have it, and on the camera only through that.
#include <XnModuleCppInterface.h>
#include <XnModuleCppRegistratration.h>

#include "NodeUtilities/ExportedNode.h"
#include "UlvGestures/UlvGestureGenerator.h"

XN_EXPORT_MODULE(xn::Module)

namespace {

// Only the description is new. The behaviour and the constructors are those of the base class.
struct GestureOnHands : UlvGestureGenerator {
  static constexpr XnProductionNodeDescription Description = {
      XN_NODE_TYPE_GESTURE, "Test", "GestureOnHands", {1, 0, 0, 0}};
  using UlvGestureGenerator::UlvGestureGenerator;
};

class ExportedGestureOnHands : public ExportedNodeBase<GestureOnHands> {
public:
  XnStatus EnumerateProductionTrees(xn::Context& context, xn::NodeInfoList& trees,
                                    xn::EnumerationErrors* errors) override {
    XnProductionNodeDescription description = GestureOnHands::Description;
    // Each hands node that can be found yields one tree, with that node as its single input.
    return context.AutoEnumerateOverSingleInput(trees, description, nullptr, XN_NODE_TYPE_HANDS, errors, nullptr);
  }
  XnStatus Create(xn::Context&, const XnChar*, const XnChar*, xn::NodeInfoList* neededTrees,
                  const XnChar* configurationDir, xn::ModuleProductionNode** instance) override {
    // Since the trees were enumerated over a single input, the first needed node is the hands
    // node. The camera is not in this list: it is looked up among the nodes that the hands node
    // needs itself.
    const xn::NodeInfo hands = *neededTrees->Begin();
    xn::DepthGenerator depth;
    const XnStatus status = GetNeededDepthNode(&hands.GetNeededNodes(), depth);
    // Without a depth node nothing is made, and the caller gets the status of the search.
    return status == XN_STATUS_OK ? Make(instance, depth, configurationDir) : status;
  }
};

XN_EXPORT_GESTURE(ExportedGestureOnHands)

}  // namespace
