/*
 * Checks rendered frames against numbers worked out by hand and against the truth that comes with
 * them. The first tests cover the shift tables, the room, and how joints and floor fit the picture
 * for several cameras. The next ones cover the shadow of the light, a blocked view and repeated
 * frames. The last ones follow a hand and the built-in person through time. Since Render returns a
 * reference to a frame that it reuses, tests that compare frames copy what they need.
 */
#include "Simulation/Scene/SyntheticScene.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Simulation/Scene/DeviceModel.h"
#include "Simulation/Scene/Vector.h"

namespace Simulation {
namespace {

// 2 * tan(HorizontalView / 2) / 640.
constexpr float PixelSize = 0.00173667f;  // of 640 columns, at a distance of 1

uint16_t DepthAt(const Frame& frame, int x, int y) {
  return frame.depth[static_cast<size_t>(y) * frame.width + x];
}
uint16_t LabelAt(const Frame& frame, int x, int y) {
  return frame.labels[static_cast<size_t>(y) * frame.width + x];
}

TEST(SyntheticSceneTest, HasTheTablesOfTheDevice) {
  const std::vector<uint16_t> toShift = Device::DepthToShift();
  const std::vector<uint16_t> toDepth = Device::ShiftToDepth();
  // ShiftTimesDepth is about 345489, so 1000 mm lie 345.5 below infinity and 2000 mm 172.7: the
  // shift rises by 172, from 744 to 916.
  EXPECT_EQ((std::vector{toShift[500], toShift[1000], toShift[2000], toShift[4000], toShift[10000]}),
            (std::vector<uint16_t>{399, 744, 916, 1003, 1054}));
  EXPECT_EQ(toDepth[0], 0);
  EXPECT_EQ(toDepth[744], 1000);
  EXPECT_EQ(toDepth[1055], 0);  // beyond the maximum
  EXPECT_EQ(toDepth[1090], 0);  // beyond infinity
}

TEST(SyntheticSceneTest, RoomHasItsMeasures) {
  Scene scene;
  // Without the coarse steps the depths can be compared to the millimetre.
  scene.sensor.quantise = false;
  const Frame& frame = scene.Render(0);
  EXPECT_EQ(DepthAt(frame, 320, 240), 4400);
  // Depth is measured along the camera's axis, not along the ray, so the corner is no farther than
  // the middle. The side walls would be met there only at 4678 mm.
  EXPECT_EQ(DepthAt(frame, 0, 0), 4400);
  // Row 479 looks down by 239 pixels, and the floor is 800 mm below: it is met at 1927 mm.
  EXPECT_NEAR(DepthAt(frame, 100, 479), 800 / (239 * PixelSize), 1);
  EXPECT_THAT(frame.depth, testing::Each(testing::Gt(0)));

  scene.sensor.quantise = true;
  EXPECT_EQ(DepthAt(scene.Render(0), 320, 240), Device::ShiftToDepth()[Device::DepthToShift()[4400]]);
}

// Joints, floor and picture must tell the same story however the camera stands.
void ExpectTruthFitsThePicture(const Camera& camera) {
  Scene scene;
  scene.camera = camera;
  scene.people = {Person(-200, 2500), Person(700, 3200, 1200)};
  // Take blends over 15 frames, so in frame 15 the forearms are fully raised.
  scene.people[0].Take(Psi(), 15);
  const Frame& frame = scene.Render(15);
  // Fewer columns share the same view, so at 320 a pixel is twice as large.
  const float pixelSize = PixelSize * 640 / static_cast<float>(frame.width);
  for (int person : {0, 1})
    for (int joint : {XN_SKEL_HEAD, XN_SKEL_TORSO, XN_SKEL_LEFT_HAND, XN_SKEL_RIGHT_KNEE}) {
      // Projects the joint into the picture, where the pixel has to carry this person's label.
      const XnPoint3D place = frame.people[person].joints[joint];
      const int x = static_cast<int>(std::lround(frame.width / 2 + place.X / place.Z / pixelSize));
      const int y = static_cast<int>(std::lround(frame.height / 2 - place.Y / place.Z / pixelSize));
      EXPECT_EQ(LabelAt(frame, x, y), person + 1) << "joint " << joint;
      // The joint lies inside the body, so the surface may be from 0 to 140 mm nearer.
      EXPECT_NEAR(DepthAt(frame, x, y), place.Z - 70, 70) << "joint " << joint;
    }
  const auto& joints = frame.people[0].joints;
  // He faces the camera, so left has the smaller X, in the mirror too.
  EXPECT_LT(joints[XN_SKEL_LEFT_HAND].X, joints[XN_SKEL_RIGHT_HAND].X);

  // A pixel near the lower edge, which shows the floor. It is taken back to a place in space that
  // has to lie on the floor's plane, give or take 10 mm.
  const int x = frame.width / 4, y = frame.height - 5;
  const float depth = DepthAt(frame, x, y);
  const XnPoint3D onFloor = {static_cast<float>(x - frame.width / 2) * pixelSize * depth,
                             static_cast<float>(frame.height / 2 - y) * pixelSize * depth, depth};
  EXPECT_NEAR(Dot(frame.floor.vNormal, onFloor - frame.floor.ptPoint), 0, 10);
  // The floor's point is straight below the camera, so the product is minus the height however the
  // camera is turned.
  EXPECT_NEAR(Dot(frame.floor.vNormal, frame.floor.ptPoint), -scene.camera.height, 0.1);
}

TEST(SyntheticSceneTest, TruthFitsThePicture) {
  for (const auto& [name, camera] : {std::pair<const char*, Camera>{"level", {}},
                                     {"tilted", {.height = 1500, .pitch = 15}},
                                     {"panned", {.pan = -8}},
                                     {"small", {.columns = 320, .rows = 240}},
                                     {"mirrored", {.pan = 5, .mirror = true}}}) {
    SCOPED_TRACE(name);
    ExpectTruthFitsThePicture(camera);
  }
}

TEST(SyntheticSceneTest, LightFromTheRightLeavesShadowOnTheLeft) {
  Scene scene;
  // The front is at 1525 - 25 = 1500 mm, and the box is tall enough to cross the middle row of a
  // camera at 800.
  scene.boxes = {{.x = 0, .z = 1525, .width = 600, .height = 1600, .depth = 50}};
  const int left = static_cast<int>(320 - 300 / (1500 * PixelSize));
  // The light's offset of 75 mm shifts the shadow by 75 / depth at either surface, and the
  // difference is its width: 18.98 pixels, cut to 18.
  const int expected = static_cast<int>(75 / PixelSize * (1 / 1500.0 - 1 / 4400.0));
  for (bool mirror : {false, true}) {
    scene.camera.mirror = mirror;
    const Frame& frame = scene.Render(0);
    int before = 0;
    int after = 0;
    // Pixels without depth in the middle row, split at the box's left edge, column 204. Mirrored,
    // the shadow moves to the other side of the box and thus to the other count.
    for (int x = 0; x < 640; ++x)
      if (DepthAt(frame, x, 240) == 0) ++(x <= left ? before : after);
    EXPECT_NEAR(mirror ? after : before, expected, 1);
    EXPECT_EQ(mirror ? before : after, 0);
  }
}

TEST(SyntheticSceneTest, SomethingAroundTheCameraBlocksTheView) {
  Scene scene;
  // The camera is inside the box, so rays meet it at the near plane of 1 mm, and no depth may come
  // out.
  scene.boxes = {{.x = 0, .z = 0, .width = 300, .height = 2000, .depth = 300}};
  EXPECT_THAT(scene.Render(0).depth, testing::Each(0));
}

TEST(SyntheticSceneTest, SameNumberGivesSameFrame) {
  Scene scene = BuiltInScene();
  // Copies, because the next Render overwrites the frame. Frame 101 in between shows that nothing
  // carries over, the noise included.
  const Frame first = scene.Render(100);
  const Frame other = scene.Render(101);
  EXPECT_EQ(scene.Render(100).depth, first.depth);
  EXPECT_NE(other.depth, first.depth);
}

TEST(SyntheticSceneTest, PushMovesTheHandForwards) {
  Scene scene;
  scene.people = {Person(0, 2000)};
  scene.people[0].Push(Left, 200);
  float nearest = 2000;
  float raised = 0;
  for (int i = 0; i < scene.people[0].Length(); ++i) {
    const float z = scene.Render(i).people[0].joints[XN_SKEL_LEFT_HAND].Z;
    // The hand is up and still at frame 30, where the push begins. It is farthest forwards ten
    // frames later, and for a person facing the camera forwards means a smaller Z.
    if (i == 30) raised = z;
    nearest = std::min(nearest, z);
  }
  EXPECT_NEAR(raised - nearest, 200, 1);
}

// The analysis takes anything that appears at once for a knock on the camera.
TEST(SyntheticSceneTest, BuiltInPersonMovesWithoutJumps) {
  Scene scene = BuiltInScene();
  scene.camera.columns = 320;
  scene.camera.rows = 240;
  // A copy, as are the later ones at the end of the loop: a reference would show the new frame
  // after the next Render.
  PersonTruth last = scene.Render(0).people[0];
  int seen = 0;
  for (int i = 1; i < scene.people[0].Length(); ++i) {
    const PersonTruth& person = scene.Render(i).people[0];
    // He waits beside the picture for the first 30 frames.
    if (i <= 30) {
      ASSERT_EQ(person.pixels, 0);
    }
    if (person.pixels > 0) ++seen;
    // The walk covers 35 mm a frame, so the waist gets a tighter limit than swinging hands and
    // feet.
    ASSERT_LT(Length(person.joints[XN_SKEL_WAIST] - last.joints[XN_SKEL_WAIST]), 50) << i;
    for (size_t joint = 0; joint < person.joints.size(); ++joint)
      ASSERT_LT(Length(person.joints[joint] - last.joints[joint]), 150) << i;
    last = person;
  }
  // By the end he has walked out of the picture. He is in it for most of the 840 frames.
  EXPECT_EQ(last.pixels, 0);
  EXPECT_GT(seen, 700);
}

}  // namespace
}  // namespace Simulation
