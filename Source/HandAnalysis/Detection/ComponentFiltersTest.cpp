/*
 * Checks the measuring and the four filters on a synthetic frame with one labelled rectangle.
 * SetComponent builds the labels, depths and measurements anew, after which a test adds
 * surroundings or motion and calls a filter. The cases sit just on either side of a limit, at a
 * depth where a pixel has about 48.3 square millimetres.
 */
#include "HandAnalysis/Detection/ComponentFilters.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"

namespace {

// One component in front of a wall: a box of pixels at 1 m, where a pixel covers 6.95 mm.
class ComponentFiltersTest : public testing::Test {
protected:
  static constexpr int Depth = 1000;

  void SetComponent(const Rect2D& box) {
    // Rows come first here, while Rect2D::Whole takes the width first.
    m_labels.Assign(120, 160, 0);
    m_scene.Clear();
    m_labels.Fill(box, 1);
    m_scene.Depth().Fill(box, Depth);
    // Room for labels 0 and 1, and a fresh start, since measuring adds to what is there.
    m_components.Reset(2);
    ComputeComponentProperties(m_scene.Frame(1), m_labels, Rect2D::Whole(160, 120), m_components);
  }

  TestDepthScene m_scene;
  Array2D<uint16_t> m_labels;
  ZoPointBox m_components;
};

TEST_F(ComponentFiltersTest, MeasuresComponents) {
  SetComponent({80, 50, 89, 59});
  const ZoCandidate& c = m_components[1];
  const float pixel = m_scene.Frame(1).converter->PixelSize(Depth);
  EXPECT_EQ(c.pixelCount, 100);
  EXPECT_NEAR(c.area, 100 * pixel * pixel, 1);
  EXPECT_EQ(c.pixelBox, (Rect2D{80, 50, 89, 59}));
  // The optical axis is at column 80 and row 60, with Y pointing up. The mean column 84.5 gives
  // 4.5 pixels, and the mean row 54.5 gives 60 - 54.5 = 5.5.
  EXPECT_NEAR(c.position.X, 4.5 * pixel, 0.01);
  EXPECT_NEAR(c.position.Y, 5.5 * pixel, 0.01);
  EXPECT_EQ(c.position.Z, Depth);
  EXPECT_NEAR(c.worldBox.minX, 0, 0.01);
  EXPECT_NEAR(c.worldBox.maxY, 10 * pixel, 0.01);
}

TEST_F(ComponentFiltersTest, RejectsSmallOnes) {
  struct Case {
    int width, height;  // pixels
    bool stays;
  };
  // 6 by 6 pixels have enough area, 36 * 48.3 = 1739, but span 34.75 mm and fail on size.
  for (const Case& c : {Case{7, 7, true}, {5, 40, false}, {40, 5, false}, {6, 6, false}, {7, 40, true}}) {
    SetComponent({80, 50, 80 + c.width - 1, 50 + c.height - 1});
    EXPECT_EQ(FilterTooSmall(m_components, 1), c.stays) << c.width << ' ' << c.height;
    EXPECT_EQ(m_components[1].Exists(), c.stays);
  }
}

TEST_F(ComponentFiltersTest, RejectsWhatHasMatterAbove) {
  struct Case {
    int top;
    Rect2D above;
    int depth;
    bool stays;
  };
  // 2500 square millimetres are 52 pixels.
  const Case cases[] = {{50, {80, 30, 84, 39}, 1000, true},  {50, {80, 30, 85, 39}, 1000, false},
                        {50, {80, 30, 99, 39}, 1074, false}, {50, {80, 30, 99, 39}, 1075, true},
                        {50, {30, 30, 49, 39}, 1000, true},  {0, {80, 30, 99, 39}, 1000, true}};
  // Five by ten pixels above are 2415 square millimetres and stay; six by ten are 2898 and do not.
  // Depth 1075 is just no longer nearer than 1000 + 75. Columns 30 to 49 lie left of the window,
  // which begins at 80 - 21 = 59.
  for (const Case& c : cases) {
    // Needed for each case, as a rejected component is gone; it also clears the scene, so the
    // matter above is added afterwards.
    SetComponent({80, c.top, 89, c.top + 9});
    m_scene.Depth().Fill(c.above, static_cast<uint16_t>(c.depth));
    EXPECT_EQ(FilterByImageBounds(m_scene.Frame(1), m_components, 1), c.stays) << c.above.maxX << ' ' << c.depth;
  }
}

TEST_F(ComponentFiltersTest, RejectsWhatIsNotIsolated) {
  constexpr int MaxDepth = 4200;
  SetComponent({80, 50, 89, 59});
  EXPECT_TRUE(ConstJumpFilter(m_scene.Frame(1), m_labels, MaxDepth, m_components, 1));
  // A wall to the right, 21 pixels from the left six of the ten columns.
  m_scene.Depth().Fill({101, 0, 106, 119}, Depth + 50);
  // Those six columns see a step of 50 mm, not above 100. The other four make a share of 0.4,
  // below the 0.6 required.
  EXPECT_FALSE(ConstJumpFilter(m_scene.Frame(1), m_labels, MaxDepth, m_components, 1));
}

TEST_F(ComponentFiltersTest, RejectsWhatHardlyMoves) {
  struct Case {
    int width, movingRows;  // of ten
    uint16_t value;
    bool stays;
  };
  // 400 square millimetres are 8.3 pixels.
  for (const Case& c :
       {Case{10, 5, 1, true}, {10, 4, 1, false}, {10, 10, 0, false}, {1, 9, 1, true}, {1, 8, 1, false}}) {
    SetComponent({80, 50, 80 + c.width - 1, 59});
    Array2D<uint16_t> motion(120, 160, 0);
    // Fills whole rows across the image; pixels outside the component do not count, because their
    // label differs.
    std::fill(motion.Row(50), motion.Row(50 + c.movingRows), c.value);
    // Five of ten rows are exactly the share of 0.5 and pass. In the column one pixel wide, nine
    // pixels have 435 square millimetres and pass, but eight have 386 and fail despite a share of
    // 0.8.
    EXPECT_EQ(HandsMovementFilter(m_scene.Frame(1), m_labels, motion, 1, m_components, 1), c.stays)
        << c.width << ' ' << c.movingRows;
  }
}

}  // namespace
