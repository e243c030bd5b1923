/*
 * Draws flat rectangles into a synthetic depth scene and checks which pixels HandEdgeMaps keeps as
 * narrow. The fixture runs the three steps in the order in which they depend on each other; the
 * last test calls them itself, since it needs a region of its own. A kept pixel holds its depth, a
 * rejected one 0.
 */
#include "HandAnalysis/Detection/HandEdgeMaps.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"

namespace {

constexpr int MaxDepth = 4200;

class HandEdgeMapsTest : public testing::Test {
protected:
  void Find(const NarrowObjects& objects) {
    const ZoDepthMapContainer frame = m_scene.Frame(1);
    Rect2D region = frame.Bounds();
    m_edges.ComputeSobel(frame, region);
    m_edges.ComputeVerticalDistance(frame, region);
    // Zeroed beforehand, because the last two rows and the last column are not written.
    m_found.Assign(frame.Height(), frame.Width(), 0);
    m_edges.ComputeDistanceFromEdges(frame, region, objects, MaxDepth, m_found);
  }

  TestDepthScene m_scene;
  HandEdgeMaps m_edges;
  Array2D<uint16_t> m_found;
};

// At 1 m a pixel covers 6.95 mm: 150 mm are 21.6 pixels.
TEST_F(HandEdgeMapsTest, FindsWhatIsNarrow) {
  struct Case {
    int width, depth;
    bool isNarrow;
  };
  // The limit is in mm, not in pixels: 20 pixels at 1 m are 139 mm and pass, while 12 at 2 m are
  // 167 mm and 10 at 2.43 m are 169 mm.
  for (const Case& c : {Case{10, 1000, true},
                        {20, 1000, true},
                        {23, 1000, false},
                        {12, 2000, false},
                        {9, 2000, true},
                        {10, 2430, false}}) {
    m_scene.Clear();
    m_scene.Depth().Fill({60, 20, 60 + c.width - 1, 119}, static_cast<uint16_t>(c.depth));
    Find({.minStep = 80});
    for (int x = 60; x < 60 + c.width; ++x)
      EXPECT_EQ(m_found(x, 60), c.isNarrow ? c.depth : 0) << c.width << ' ' << c.depth << ' ' << x;
    EXPECT_EQ(m_found(40, 60), 0);
    EXPECT_EQ(m_found(65, 10), 0);
  }
}

TEST_F(HandEdgeMapsTest, KeepsTheTopOfWhatIsNarrow) {
  m_scene.Depth().Fill({60, 20, 80, 119}, 1000);
  Find({.minStep = 150, .nearTopEdge = true});
  // The upper edge is at row 20. Row 40 lies 20 pixels below it, within the 21.6 that 150 mm
  // cover; row 44 lies 24 below.
  for (const auto& [y, expected] : {std::pair{19, 0}, {20, 1000}, {40, 1000}, {44, 0}, {100, 0}})
    EXPECT_EQ(m_found(70, y), expected) << y;
}

TEST_F(HandEdgeMapsTest, TakesNoDepthForFar) {
  m_scene.Depth().Fill(0);
  m_scene.Depth().Fill({60, 20, 75, 80}, 800);
  Find({.minStep = 150, .nearTopEdge = true});
  EXPECT_EQ(m_found(70, 30), 800);
  EXPECT_EQ(m_found(50, 30), 0);
}

TEST_F(HandEdgeMapsTest, WorksOnGroupsOfEightColumns) {
  m_scene.Depth().Fill({12, 0, 20, 119}, 1000);
  const ZoDepthMapContainer frame = m_scene.Frame(1);
  // Column 13 falls into the group 8 to 15 and column 50 into 48 to 55. The object's left step, at
  // column 12, is thus inside the widened region.
  Rect2D region = {13, 10, 50, 90};
  m_edges.ComputeSobel(frame, region);
  EXPECT_EQ(region, (Rect2D{8, 10, 55, 90}));
  m_found.Assign(frame.Height(), frame.Width(), 0);
  m_edges.ComputeDistanceFromEdges(frame, region, {.minStep = 80}, MaxDepth, m_found);
  EXPECT_EQ(m_found(15, 50), 1000) << "its left side lies before the region that was asked for";
}

}  // namespace
