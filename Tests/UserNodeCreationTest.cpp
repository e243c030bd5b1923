// How a user node is made: on which camera, with which nodes below it, and when it cannot be.

#include <gmock/gmock.h>

#include "TestRegistry.h"
#include "TestUserClient.h"

namespace {

using testing::ElementsAre;

// Creates user nodes in several ways and looks at the nodes that come into being below them. Two
// helpers do the looking: one counts the existing nodes of a type in a context, the other walks
// down a node's tree and names the depth nodes it reaches. Together they show whether a camera was
// opened twice or the wrong one was taken.
int CountNodes(xn::Context& context, XnProductionNodeType type) {
  xn::NodeInfoList nodes;
  context.EnumerateExistingNodes(nodes, type);
  int count = 0;
  for (auto node = nodes.Begin(); node != nodes.End(); ++node)
    ++count;
  return count;
}

// One name for each way down to a depth node.
std::vector<std::string> DepthNodesBelow(const xn::NodeInfo& tree) {
  if (tree.GetDescription().Type == XN_NODE_TYPE_DEPTH) return {tree.GetInstanceName()};
  std::vector<std::string> names;
  // Names are not made unique: a depth node that is needed by two branches appears twice.
  xn::NodeInfoList& needed = tree.GetNeededNodes();
  for (auto node = needed.Begin(); node != needed.End(); ++node)
    std::ranges::copy(DepthNodesBelow(*node), std::back_inserter(names));
  return names;
}

TEST(UserNodeCreationTest, OpensTheCameraOnce) {
  xn::Context context = MakeContext();
  xn::UserGenerator node;
  ASSERT_EQ(CreateUserNode(node, context), XN_STATUS_OK);
  EXPECT_EQ(CountNodes(context, XN_NODE_TYPE_DEVICE), 1);
  EXPECT_EQ(CountNodes(context, XN_NODE_TYPE_DEPTH), 1);
}

TEST(UserNodeCreationTest, OpensTheCameraOnceForAGestureNodeThatStandsOnAHandsNode) {
  TestRegistry registry;
  registry.AddModule(GESTURE_ON_HANDS_MODULE);
  xn::Context context = MakeContext();
  xn::NodeInfoList trees;
  Check(context.EnumerateProductionTrees(XN_NODE_TYPE_USER, nullptr, trees), "user nodes");
  int created = 0;
  for (auto tree = trees.Begin(); tree != trees.End(); ++tree) {
    xn::NodeInfo info = *tree;
    // The first node that a user node needs is its gesture node, by which the tree is chosen.
    const xn::NodeInfo gestures = *info.GetNeededNodes().Begin();
    if (gestures.GetDescription().strName != std::string("GestureOnHands")) continue;
    // This node is created straight from its tree and not through CreateUserNode, so the leak has
    // to be excused here.
    const IgnoreLeaks ignoreLeaks;
    xn::UserGenerator node;
    ASSERT_EQ(context.CreateProductionTree(info, node), XN_STATUS_OK);
    EXPECT_EQ(CountNodes(context, XN_NODE_TYPE_DEVICE), 1);
    EXPECT_EQ(CountNodes(context, XN_NODE_TYPE_DEPTH), 1);
    ++created;
  }
  // Without this the test would also pass if no tree had matched.
  EXPECT_EQ(created, 1);
}

TEST(UserNodeCreationTest, AllThatItNeedsIsOnTheCameraThatWasAskedFor) {
  for (const bool firstHasNodes : {false, true}) {
    TestCamera first;
    TestCamera second({}, first.context);
    xn::UserGenerator firstNode, node;
    xn::Query onFirst, onSecond;
    onFirst.AddNeededNode(first.depth.GetName());
    onSecond.AddNeededNode(second.depth.GetName());
    // In the second round, nodes on the first camera already exist and must not be picked up.
    if (firstHasNodes) Check(CreateUserNode(firstNode, first.context, &onFirst), "user node");
    ASSERT_EQ(CreateUserNode(node, first.context, &onSecond), XN_STATUS_OK);

    const std::string depth = second.depth.GetName();
    // Two ways lead down, and both must end at the second camera.
    EXPECT_THAT(DepthNodesBelow(node.GetInfo()), ElementsAre(depth, depth));
    EXPECT_EQ(CountNodes(first.context, XN_NODE_TYPE_DEPTH), 2);
  }
}

TEST(UserNodeCreationTest, CannotBeMadeWithoutTheJointLimits) {
  TestRegistry registry;
  registry.Configure("h.dat", "cut");
  TestCamera camera;
  xn::UserGenerator node;
  EXPECT_NE(CreateUserNode(node, camera.context), XN_STATUS_OK);
}

}  // namespace
