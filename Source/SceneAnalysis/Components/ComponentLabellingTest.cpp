/*
 * Draws rectangles of known depth into small frames, runs the labelling on them and checks the
 * labels, measures and user ids that come out. Label() goes through the chain in its fixed order:
 * the pixels get their labels, the components are measured, and then they are given to users.
 * Tests that depend on the past first add the earlier frame, set its user ids and call
 * RemapLabels, so that the next frame finds ids and not component numbers in its previous labels.
 * At() then leads from a pixel through its label to the component.
 */
#include "SceneAnalysis/Components/ComponentLabelling.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "SceneAnalysis/Segmentation/TestFrame.h"

namespace {

constexpr int Depth = 2000;  // mm; a pixel is 13.9 mm wide at that depth
constexpr int Wall = 4000;

class ComponentLabellingTest : public testing::Test {
protected:
  void Label() {
    ProfileFile profile;
    labelling.LabelFrame(scene.frame, profile);
    labelling.MeasureComponents(scene.frame, scene.components);
    scene.users.AssignComponentsByOverlap(scene.components);
  }
  const Component& At(int x, int y) const { return scene.components[scene.frame.labels(x, y)]; }

  TestFrame scene;
  ComponentLabelling labelling;
};

TEST_F(ComponentLabellingTest, JoinsWhatIsCloseInDepthOrInShift) {
  const struct {
    int depth, neighbour;
    bool areJoined;
  } cases[] = {{1000, 1050, true}, {1000, 1051, false}, {4000, 4090, true}, {4000, 4150, false}};
  // The boxes touch between columns 39 and 40. At 1000 mm a step of 50 mm joins and 51 mm does
  // not, while at 4000 mm even 90 mm joins: there the shift decides, which changes less per
  // millimetre the farther away things are.
  for (const auto& [depth, neighbour, areJoined] : cases) {
    scene.NextFrame();
    scene.Add({20, 20, 39, 39}, depth);
    scene.Add({40, 20, 59, 39}, neighbour);
    scene.SetWall(0);
    Label();
    EXPECT_EQ(scene.frame.labels(39, 30) == scene.frame.labels(40, 30), areJoined) << depth << " and " << neighbour;
  }
}

TEST_F(ComponentLabellingTest, OnlyWhatMayBeAPersonIsMeasured) {
  const struct {
    const char* what;
    int depth, depthBefore, userBefore;
    bool isForeground, isLabelled, isPositive, noDepth;
  } cases[] = {
      {"foreground", Depth, Wall, 0, true, true, true, false},
      {"background", Depth, Depth, 0, false, true, false, false},
      {"seen for the first time", Depth, 0, 0, false, true, true, false},
      {"a user before", Depth, Depth, 1, false, true, true, false},
      {"too far", 4500, 4500, 0, true, false, false, false},
      {"no depth", 0, Wall, 0, false, true, false, true},
      {"so near that it has no shift, like the hole around", 300, 0, 0, false, true, true, true},
  };
  for (const auto& [what, depth, depthBefore, userBefore, isForeground, isLabelled, isPositive, noDepth] : cases) {
    scene.NextFrame();
    const int before = scene.Add({0, 20, 39, 59}, depthBefore);
    // The id has to be there before RemapLabels, which writes it to the pixels of the box.
    scene.components[before].userId = userBefore;
    scene.RemapLabels();
    scene.NextFrame();
    scene.components[scene.Add({0, 20, 39, 59}, depth)].isFg = isForeground;
    scene.SetWall(Wall);
    Label();
    // What is too far gets label 0, so At() reads entry 0 of the table below, which must look
    // unmeasured.
    EXPECT_EQ(scene.frame.labels(30, 30) != 0, isLabelled) << what;
    EXPECT_EQ(At(30, 30).isPositive, isPositive) << what;
    EXPECT_EQ(At(30, 30).noDepth, noDepth) << what;
    EXPECT_EQ(At(30, 30).area > 0, isPositive && !noDepth) << what;
    // Row 59 is the last of the box. A hole runs on into the pixels without depth around it, so
    // its bounds do not end there.
    EXPECT_EQ(At(30, 30).bounds.maxY == 59, isLabelled && !noDepth) << what;
  }
}

TEST_F(ComponentLabellingTest, NothingIsLabelledOutsideOfTheActiveArea) {
  scene.Add(scene.frame.activeArea, Depth);
  scene.SetWall(Wall);
  // Shrunk after the box was drawn, so there is depth on both sides of the new border. Columns and
  // rows 10 to 99 are 90 each, which leaves 8100 pixels.
  scene.frame.activeArea = {10, 10, 99, 99};
  Label();
  EXPECT_EQ(At(50, 50).pixelCount, 90 * 90);
}

// A box of two depths, seen by a camera that looks down by 30 degrees.
TEST_F(ComponentLabellingTest, MeasuresInTheRoom) {
  // Cosine and sine of 30 degrees times 1024: 887 / 1024 is 0.866 and 512 / 1024 is 0.5.
  scene.frame.room.SetTilt(887, 512);
  scene.Add({100, 20, 109, 39}, Depth);
  scene.Add({110, 20, 119, 39}, Depth + 40);
  scene.SetWall(Wall);
  Label();
  const Component& component = At(105, 30);
  // The width of a pixel at the mean depth, about 14.03 mm. The true area is the mean of the
  // squares at 2000 and 2040 mm, some 8 mm2 more over the 400 pixels, which the tolerance of 50
  // covers.
  const double pixel = 2020 * 0.0069467;
  EXPECT_EQ(component.pixelCount, 400);
  EXPECT_NEAR(static_cast<double>(component.area), 400 * pixel * pixel, 50);
  EXPECT_EQ(component.fgArea, component.area);
  EXPECT_EQ(component.bounds, (Box3D<int>{100, 20, Depth, 119, 39, Depth + 40}));
  // Means are cut to whole numbers: columns 100 to 119 have the mean 109.5, rows 20 to 39 have
  // 29.5.
  EXPECT_EQ(component.xCenter, 109);
  EXPECT_EQ(component.yCenter, 29);
  EXPECT_EQ(component.zCenter, Depth + 20);
  // Column 109 is 29 columns from column 80, and row 29 is 31 rows above row 60, from where world
  // x and y are counted here.
  EXPECT_NEAR(component.planX, 29 * pixel, 1);
  const double y = 31 * pixel, cosine = std::sqrt(0.75), sine = 0.5;
  EXPECT_NEAR(component.roomY, cosine * y + sine * 2020, 2);
  EXPECT_NEAR(component.roomZ, cosine * 2020 - sine * y, 2);
  EXPECT_LT(component.roomBounds.minZ, component.roomZ);
  EXPECT_GT(component.roomBounds.maxZ, component.roomZ);
}

TEST_F(ComponentLabellingTest, UsersKeepWhatCoversThem) {
  const Rect2D whole = {40, 20, 99, 109};
  const Rect2D half = {40, 20, 69, 109};
  const Rect2D edge = {90, 20, 149, 109};  // a sixth of it was his
  // The old place has 60 columns. The edge box shares columns 90 to 99 with it, 10 of its own 60:
  // enough when nothing else covers him, too little when the half that stayed does. The halves
  // leave columns 70 and 71 free, so that they become two components.
  const struct {
    const char* what;
    std::vector<Rect2D> areas;
    std::vector<bool> areHis;
  } cases[] = {
      {"he stands still", {whole}, {true}},
      {"he is cut in two", {half, {72, 20, 99, 109}}, {true, true}},
      {"he moved fast", {edge}, {true}},
      {"he is there, and something moves beside him", {half, edge}, {true, false}},
      {"he is gone", {{110, 20, 149, 109}}, {false}},
  };
  SceneUser& user = scene.NewUser(whole, Depth);
  for (const auto& [what, areas, areHis] : cases) {
    // The earlier frame is built again for each case, so that no case starts from the result of
    // the one before.
    scene.NextFrame();
    scene.components[scene.Add(whole, Depth)].userId = user.id;
    scene.RemapLabels();
    scene.NextFrame();
    // The user outlives the cases, so what was gathered here in the last one has to go.
    user.ccs.Clear();
    for (const Rect2D& area : areas)
      scene.Add(area, Depth);
    scene.SetWall(Wall);
    Label();
    // Row 60 lies in all of the areas, and the left column of an area belongs to none of the
    // others in its case.
    for (std::size_t i = 0; i < areas.size(); ++i)
      EXPECT_EQ(At(areas[i].minX, 60).userId, areHis[i] ? user.id : 0) << what << ", part " << i;
  }
}

TEST_F(ComponentLabellingTest, SpeckleLeavesNobodyOut) {
  Array2D<uint16_t> depth(TestFrame::Height, TestFrame::Width), shift = depth;
  for (int i = 0; i < depth.Count(); ++i) {
    const int x = i % TestFrame::Width, y = i / TestFrame::Width;
    const bool isCeiling = y < 40, isPerson = y >= 50 && 60 <= x && x < 90;
    // The ceiling is a chessboard of 1500 and 2000 mm, so no pixel can be joined to the one
    // beside, above or below it. That makes more components than the table holds, and they come
    // before the person when the picture is read from the top.
    depth[i] = static_cast<uint16_t>(isCeiling ? 1500 + (x + y) % 2 * 500 : isPerson ? Depth : 0);
    shift[i] = scene.frame.tables->DepthToShift(depth[i]);
  }
  scene.SetWall(Wall);
  scene.frame.depth = depth;
  scene.frame.shift = shift;
  Label();
  // The table is full at 1999, as entry 0 stands for no component.
  ASSERT_EQ(scene.components.Count(), ComponentTable::Capacity - 1);
  ASSERT_TRUE(scene.components.Contains(scene.frame.labels(75, 80)));
  EXPECT_EQ(At(75, 80).pixelCount, 30 * 70);
}

TEST_F(ComponentLabellingTest, VectorAndScalarKernelsAgree) {
  // The fixed seed gives the same picture in every run.
  std::mt19937 random(5);
  Array2D<uint16_t> depth(TestFrame::Height, TestFrame::Width), shift = depth, before = depth;
  for (int i = 0; i < depth.Count(); ++i) {
    before[i] = static_cast<uint16_t>(random() % 8 == 0 ? 0 : 2000 + random() % 300);
    // Steps of 0 to 119 mm fall on both sides of the 100 mm from which a pixel counts as changed,
    // and an eighth of the pixels are holes.
    depth[i] = static_cast<uint16_t>(random() % 8 == 0 ? 0 : before[i] + random() % 120);
    shift[i] = scene.frame.tables->DepthToShift(depth[i]);
  }
  scene.SetWall(Wall);
  scene.frame.depth = depth;
  scene.frame.shift = shift;
  scene.frame.previousDepth = before;
  Label();
  // Copies, because the second run writes to the same maps and the same table.
  const std::vector<uint16_t> labels(scene.frame.labels.Data(), scene.frame.labels.Data() + depth.Count());
  const std::vector<uint8_t> edges(scene.frame.edges.Data(), scene.frame.edges.Data() + depth.Count());
  const ComponentTable components = scene.components;

  scene.frame.useSSE = false;
  Label();
  EXPECT_TRUE(std::equal(labels.begin(), labels.end(), scene.frame.labels.Data()));
  EXPECT_TRUE(std::equal(edges.begin(), edges.end(), scene.frame.edges.Data()));
  // Guards against a picture with so few components that the comparison would say little.
  ASSERT_GT(components.Count(), 100);
  for (int label = 1; label <= components.Count(); ++label)
    ASSERT_EQ(components[label].trackedArea, scene.components[label].trackedArea) << label;
}

}  // namespace
