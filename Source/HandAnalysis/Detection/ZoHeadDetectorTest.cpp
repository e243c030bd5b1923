/*
 * Draws persons, balls, an arm and a wall into depth scenes and checks which of them pass for a
 * head. One test hands over a blob of pixels, the others a position in the world in mm. Each case
 * of the table gets a scene of its own, so nothing drawn for one case can change the answer for
 * the next.
 */
#include "HandAnalysis/Detection/ZoHeadDetector.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "HandAnalysis/TestPerson.h"

namespace {

constexpr TestPerson Person;

TEST(ZoHeadDetectorTest, FindsHeadsOnATorsoOfTheirOwn) {
  // The raised hand's lambda captures the hand, so a plain function pointer could not hold it.
  struct Case {
    const char* what;
    std::function<void(TestDepthScene&)> add;
    XnPoint3D position;
    bool isHead;
  };
  const XnPoint3D hand = {-330, 380, 1700};
  const Case cases[] = {
      {"a person", [](TestDepthScene& scene) { Person.AddTo(scene); }, Person.head, true},
      {"a ball", [](TestDepthScene& scene) { scene.AddBall(Person.head, 100); }, Person.head, false},
      {"a raised hand",
       [&](TestDepthScene& scene) {
         Person.AddTo(scene);
         AddArm(scene, hand, {-330, 100, 1750});
         scene.AddLimb({-330, 100, 1750}, Person.Shoulder(-1), 45);
       },
       hand, false},
      {"one of two heads on one torso",
       [](TestDepthScene& scene) {
         for (const float x : {-160.0f, 160.0f})
           TestPerson{.head = {x, 350, 1800}}.AddTo(scene);
       },
       {-160, 350, 1800},
       false},
      {"a head before a near wall",
       [](TestDepthScene& scene) {
         // The wall goes in first: Fill sets the whole map and would wipe out a person drawn
         // before it.
         scene.Depth().Fill(2000);
         Person.AddTo(scene);
       },
       Person.head, false},
  };
  for (const Case& c : cases) {
    TestDepthScene scene;
    c.add(scene);
    // The depth map holds surfaces, not middles, so the tested point lies 80 mm nearer to the
    // camera: for the hand, z goes from 1700 to 1620.
    const XnPoint3D front = c.position - XnVector3D{0, 0, 80};
    EXPECT_EQ(ZoHeadDetector::DetectAtPosition(scene.Frame(1), front, false), c.isHead) << c.what;
  }
}

TEST(ZoHeadDetectorTest, MovesToTheMiddleOfTheHead) {
  TestDepthScene scene;
  Person.AddTo(scene);
  const XnPoint3D ear = {-85, 350, 1750};
  EXPECT_FALSE(ZoHeadDetector::DetectAtPosition(scene.Frame(1), ear, false));
  EXPECT_TRUE(ZoHeadDetector::DetectAtPosition(scene.Frame(1), ear, true));
}

TEST(ZoHeadDetectorTest, LooksOnlyAtThePixelsOfTheBlob) {
  TestDepthScene scene;
  Person.AddTo(scene);
  const ZoDepthMapContainer frame = scene.Frame(1);
  // The head, and as much of the trunk below it.
  ZoHeadDetector::Blob blob;
  blob.pixelBox = {72, 24, 88, 119};
  blob.position = Person.head - XnVector3D{0, 0, 80};
  EXPECT_FALSE(ZoHeadDetector::Detect(frame, blob));
  Array2D<uint32_t> mask(120, 160, 0);
  // Sets rows 0 to 39. Of the box's rows 24 to 119, only 16 of 96 are left for the second call.
  std::fill(mask.Row(0), mask.Row(40), 1u);
  blob.mask = mask;
  EXPECT_TRUE(ZoHeadDetector::Detect(frame, blob));
}

TEST(ZoHeadDetectorTest, RefusesImpossiblePositions) {
  TestDepthScene scene;
  Person.AddTo(scene);
  // Comparisons with NaN are false, so a check such as z < 0 does not catch it.
  for (const XnPoint3D& p : {XnPoint3D{0, 0, 0}, {0, 0, -100}, {NAN, 0, 1000}, {0, 0, NAN}, {0, 0, 20000}})
    EXPECT_FALSE(ZoHeadDetector::DetectAtPosition(scene.Frame(1), p, true)) << p;
}

}  // namespace
