/*
 * Pairs scene nodes with gesture nodes into trees for a user node, and later builds the user node
 * from the chosen tree. Enumeration rebuilds the gesture tree so that it stands on the scene's own
 * depth entry, because both must look through one camera. Create then picks the instances out of
 * the needed nodes by type and reaches the depth node through the scene.
 */
#include "UlvBody/UlvExportedSkeletonSelectionPoseGenerator.h"

#include <cstring>
#include <optional>

namespace {

constexpr const XnProductionNodeDescription& Description = UlvSkeletonGenerator::Description;

bool IsDepth(const xn::NodeInfo& tree) {
  return tree.GetDescription().Type == XN_NODE_TYPE_DEPTH;
}

// At any depth of the tree: a gesture node may stand on a hands node.
std::optional<xn::NodeInfo> FindDepth(const xn::NodeInfo& tree) {
  // The search goes depth first and ends at the first depth node, which may be the given tree
  // itself.
  if (IsDepth(tree)) return tree;
  xn::NodeInfoList& needed = tree.GetNeededNodes();
  for (auto entry = needed.Begin(); entry != needed.End(); ++entry)
    if (std::optional<xn::NodeInfo> depth = FindDepth(*entry)) return depth;
  return {};
}

// Separately enumerated entries are different objects even for one camera, so they are compared by
// vendor, name, version and instance name.
bool NameTheSameNode(const xn::NodeInfo& a, const xn::NodeInfo& b) {
  const XnProductionNodeDescription &first = a.GetDescription(), &second = b.GetDescription();
  return std::strcmp(first.strVendor, second.strVendor) == 0 && std::strcmp(first.strName, second.strName) == 0 &&
         xnVersionCompare(&first.Version, &second.Version) == 0 &&
         std::strcmp(a.GetInstanceName(), b.GetInstanceName()) == 0;
}

// Tells a tree whose node has already been created from one that is so far just a proposal.
bool Exists(const xn::NodeInfo& tree) {
  xn::ProductionNode node;
  return tree.GetInstance(node) == XN_STATUS_OK && node.IsValid();
}

// Trees that were enumerated apart would each open the camera. Those that share an entry share its node.
XnStatus AddOnDepth(xn::NodeInfoList& list, xn::NodeInfo tree, xn::NodeInfo& depth) {
  // Any depth entry is exchanged for the shared one, so the caller must have made sure that both
  // name the same node.
  if (IsDepth(tree)) return list.AddNode(depth);
  // A node that exists already has its inputs, and a tree without depth has nothing to exchange;
  // both go in unchanged.
  if (Exists(tree) || !FindDepth(tree)) return list.AddNode(tree);
  xn::NodeInfoList below;
  xn::NodeInfoList& needed = tree.GetNeededNodes();
  // Builds the inputs first, then the node on them: a gesture node on a hands node on depth
  // becomes new entries for gesture and hands, with the scene's depth entry at the bottom.
  for (auto entry = needed.Begin(); entry != needed.End(); ++entry)
    if (const XnStatus status = AddOnDepth(below, *entry, depth); status != XN_STATUS_OK) return status;
  XnProductionNodeDescription description = tree.GetDescription();
  return list.Add(description, tree.GetCreationInfo(), &below);
}

// Adds nothing for two trees on different cameras.
XnStatus AddUserTree(xn::NodeInfoList& trees, xn::NodeInfo scene, xn::NodeInfo gestures) {
  std::optional<xn::NodeInfo> depth = FindDepth(scene);
  const std::optional<xn::NodeInfo> gestureDepth = FindDepth(gestures);
  // A gesture tree without a depth node fits any scene, so it is not turned away here.
  if (!depth || (gestureDepth && !NameTheSameNode(*depth, *gestureDepth))) return XN_STATUS_OK;

  xn::NodeInfoList needed;
  XnStatus status = AddOnDepth(needed, gestures, *depth);
  // The scene goes in as it is, since the shared depth entry was taken from it.
  if (status == XN_STATUS_OK) status = needed.AddNode(scene);
  XnProductionNodeDescription description = Description;
  return status == XN_STATUS_OK ? trees.Add(description, nullptr, &needed) : status;
}

}  // namespace

XnStatus UlvExportedSkeletonSelectionPoseGenerator::EnumerateProductionTrees(xn::Context& context,
                                                                             xn::NodeInfoList& trees,
                                                                             xn::EnumerationErrors* errors) {
  // Equal minimum and maximum admit a single version. The user node works directly on the scene
  // node's analyzer object, so both have to come from the same module.
  xn::Query ownModule;
  ownModule.SetVendor(Description.strVendor);
  ownModule.SetMinVersion(Description.Version);
  ownModule.SetMaxVersion(Description.Version);
  xn::NodeInfoList scenes, gestures;
  XnStatus status = context.EnumerateProductionTrees(XN_NODE_TYPE_SCENE, &ownModule, scenes, errors);
  if (status == XN_STATUS_OK)
    status = context.EnumerateProductionTrees(XN_NODE_TYPE_GESTURE, nullptr, gestures, errors);
  // Tries every scene with every gesture node: two scenes and three gesture nodes give up to six
  // trees. The first failure ends both loops and is returned.
  for (auto scene = scenes.Begin(); status == XN_STATUS_OK && scene != scenes.End(); ++scene)
    for (auto gesture = gestures.Begin(); status == XN_STATUS_OK && gesture != gestures.End(); ++gesture)
      status = AddUserTree(trees, *scene, *gesture);
  return status;
}

XnStatus UlvExportedSkeletonSelectionPoseGenerator::Create(xn::Context&, const XnChar*, const XnChar*,
                                                           xn::NodeInfoList* neededTrees,
                                                           const XnChar* configurationDir,
                                                           xn::ModuleProductionNode** instance) {
  xn::DepthGenerator depth;
  xn::SceneAnalyzer scene;
  xn::GestureGenerator gestures;
  if (neededTrees != nullptr)
    for (auto entry = neededTrees->Begin(); entry != neededTrees->End(); ++entry) {
      const xn::NodeInfo tree = *entry;
      // The inputs may come in any order. A failure here is not reported at once; it shows below
      // as a gesture handle that is not valid.
      if (tree.GetDescription().Type == XN_NODE_TYPE_GESTURE) tree.GetInstance(gestures);
      if (tree.GetDescription().Type == XN_NODE_TYPE_SCENE && tree.GetInstance(scene) == XN_STATUS_OK)
        GetNeededDepthNode(&tree.GetNeededNodes(), depth);
    }
  // A valid depth node implies a scene node, because depth is looked up only after the scene
  // instance was obtained.
  if (depth.IsValid() && gestures.IsValid()) return Make(instance, depth, scene, gestures, configurationDir);
  ReportError(UlvSkeletonGenerator::Name, "A user node needs a scene node on a depth node, and a gesture node");
  return XN_STATUS_MISSING_NEEDED_TREE;
}
