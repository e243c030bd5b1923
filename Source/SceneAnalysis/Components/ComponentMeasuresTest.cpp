/*
 * Checks that measuring later gives exactly what the labelling steps gave. The constructor labels
 * a scene and keeps its measures as the expected values, Forget() strips the components to their
 * image boxes, and the tests fill them again, one by one or in a single pass, before
 * ExpectMeasured() compares.
 */
#include "SceneAnalysis/Components/ComponentMeasures.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Components/ComponentLabelling.h"
#include "SceneAnalysis/Segmentation/TestFrame.h"

namespace {

// Three components that hang together over several depths, as the labelling steps measure them.
class ComponentMeasuresTest : public testing::Test {
protected:
  ComponentMeasuresTest() {
    // With a tilt, y and z in the room both depend on height and depth, so mistakes in either
    // show.
    scene.frame.room.SetTilt(1000, 220);
    for (int i = 0; i < 5; ++i) {
      // Slabs of five rows without a gap, 20 mm apart in depth here and 30 mm in the next line, so
      // each stack stays one component. Their changing ends give every slab another extent.
      scene.Add({20 + 3 * i, 10 + 5 * i, 40 + i, 14 + 5 * i}, 1500 + 20 * i);
      scene.Add({60, 10 + 5 * i, 90 - 4 * i, 14 + 5 * i}, 3000 - 30 * i);
    }
    // A single pixel, the shortest run there is.
    scene.Add({100, 100, 100, 100}, 2000);
    scene.SetWall(4000);
    ProfileFile profile;
    ComponentLabelling labelling;
    labelling.LabelFrame(scene.frame, profile);
    labelling.MeasureComponents(scene.frame, scene.components);
    for (int label = 1; label <= scene.components.Count(); ++label)
      if (scene.components[label].isPositive) labels.push_back(label);
    measured = scene.components;
  }

  // Not in the constructor, where googletest's fatal assertions cannot be used.
  void SetUp() override { ASSERT_EQ(labels.size(), 3u); }

  // Leaves of each component only the image box, as the labelling steps do with what does not stand out.
  void Forget() {
    for (int label : labels) {
      // A fresh component has isPositive false as well, which is what makes MeasureAllComponents
      // take it up.
      Component component;
      component.bounds = measured[label].bounds;
      component.bounds.minZ = Box3D<int>::Highest;
      component.bounds.maxZ = Box3D<int>::Lowest;
      scene.components[label] = component;
    }
  }
  void ExpectMeasured() {
    for (int label : labels) {
      const Component& expected = measured[label];
      const Component& component = scene.components[label];
      EXPECT_EQ(component.pixelCount, expected.pixelCount);
      EXPECT_EQ(component.area, expected.area);
      EXPECT_EQ(component.bounds, expected.bounds);
      EXPECT_EQ(component.roomBounds, expected.roomBounds);
      EXPECT_EQ(std::tie(component.xCenter, component.yCenter, component.zCenter),
                std::tie(expected.xCenter, expected.yCenter, expected.zCenter));
      EXPECT_EQ(std::tie(component.roomX, component.roomY, component.roomZ),
                std::tie(expected.roomX, expected.roomY, expected.roomZ));
    }
  }

  TestFrame scene;
  ComponentTable measured;
  std::vector<int> labels;
};

TEST_F(ComponentMeasuresTest, OneByOneIsAsGoodAsTheLabellingSteps) {
  Forget();
  // The second round finds everything measured and must change nothing.
  for (int repetition = 0; repetition < 2; ++repetition) {
    for (int label : labels)
      MeasureComponent(scene.frame, scene.components, label);
    ExpectMeasured();
  }
}

TEST_F(ComponentMeasuresTest, AllAtOnceCountsNothingTwice) {
  Forget();
  // The pass meets three states: measured whole, just counted, and untouched. All of them must end
  // the same.
  MeasureComponent(scene.frame, scene.components, labels[0]);
  CountPixels(scene.frame, scene.components, labels[1]);
  MeasureAllComponents(scene.frame, scene.components);
  ExpectMeasured();
}

}  // namespace
