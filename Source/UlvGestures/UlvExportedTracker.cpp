/*
 * Describes the hand tracker to OpenNI, lists the depth nodes it can be built on, and makes and
 * deletes its instances. Create first takes the depth node out of the needed trees and gives up
 * with that status if there is none.
 */
#include "UlvExportedTracker.h"

#include "ModuleNode.h"
#include "NodeGuard.h"
#include "UlvTracker.h"

void UlvExportedTracker::GetDescription(XnProductionNodeDescription* description) {
  *description = {XN_NODE_TYPE_HANDS, "Orvane", "UlvHandTracker", {1, 4, 2, 5}};
}

XnStatus UlvExportedTracker::EnumerateProductionTrees(xn::Context& context, xn::NodeInfoList& trees,
                                                      xn::EnumerationErrors* errors) {
  return EnumerateOverDepthNodes(*this, context, trees, errors);
}

XnStatus UlvExportedTracker::Create(xn::Context&, const XnChar*, const XnChar*, xn::NodeInfoList* neededTrees,
                                    const XnChar* configurationDir, xn::ModuleProductionNode** instance) {
  xn::DepthGenerator depth;
  if (const XnStatus status = GetNeededDepthNode(neededTrees, depth); status != XN_STATUS_OK) return status;
  // The tracker's constructor can throw SensorError, so it runs inside RunGuarded; the instance is
  // written only once the tracker exists.
  return RunGuarded(UlvTracker::Name, [&] {
    *instance = new UlvTracker(depth, FindConfigFile(UlvTracker::Name, configurationDir));
    return XN_STATUS_OK;
  });
}

void UlvExportedTracker::Destroy(xn::ModuleProductionNode* instance) {
  delete instance;
}
