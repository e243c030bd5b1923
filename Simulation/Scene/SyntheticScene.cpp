/*
 * Renders a numbered frame of a scene together with its truth. Render draws the room, the boxes
 * and the people who are there into one picture, noting floor and joints as the camera sees them.
 * Sense then makes the sensor's frame of that picture, the labels are counted, and a mirrored
 * camera has it all flipped at the end. The frame and the scratch picture are members that each
 * call fills anew. BuiltInScene puts together a ready-made performance from the actions of Person.
 */
#include "Simulation/Scene/SyntheticScene.h"

#include <algorithm>

#include "Simulation/Scene/Body.h"
#include "Simulation/Scene/DepthSensor.h"
#include "Simulation/Scene/RayCaster.h"
#include "Simulation/Scene/Vector.h"

namespace Simulation {
namespace {

// In a mirror the left hand is a right hand.
void Mirror(Frame& frame) {
  for (int y = 0; y < frame.height; ++y) {
    const auto row = static_cast<std::ptrdiff_t>(y) * frame.width;
    std::reverse(frame.depth.begin() + row, frame.depth.begin() + row + frame.width);
    std::reverse(frame.labels.begin() + row, frame.labels.begin() + row + frame.width);
  }
  for (PersonTruth& person : frame.people) {
    // Relies on the order of XnSkeletonJoint, where the six joints of the left arm come right
    // before those of the right arm, in the same order. The four of each leg below are laid out
    // likewise.
    std::swap_ranges(&person.joints[XN_SKEL_LEFT_COLLAR], &person.joints[XN_SKEL_RIGHT_COLLAR],
                     &person.joints[XN_SKEL_RIGHT_COLLAR]);
    std::swap_ranges(&person.joints[XN_SKEL_LEFT_HIP], &person.joints[XN_SKEL_RIGHT_HIP],
                     &person.joints[XN_SKEL_RIGHT_HIP]);
    for (XnPoint3D& joint : person.joints)
      joint.X = -joint.X;
  }
  frame.floor.vNormal.X = -frame.floor.vNormal.X;
  frame.floor.ptPoint.X = -frame.floor.ptPoint.X;
}

void DrawRoom(const Room& room, RayCaster& picture) {
  // The normals point out of the room. There is no ceiling: the walls go up without end.
  picture.DrawWall({0, -1, 0}, {0, 0, 0});
  picture.DrawWall({0, 0, 1}, {0, 0, room.back});
  picture.DrawWall({-1, 0, 0}, {room.left, 0, 0});
  picture.DrawWall({1, 0, 0}, {room.right, 0, 0});
}

void DrawBody(const Body& body, uint16_t label, RayCaster& picture, PersonTruth& truth) {
  for (const Capsule& capsule : body.shape)
    picture.DrawCapsule(capsule, label);
  // Joints are noted even when the body is hidden; only the pixel count tells whether he is seen.
  std::ranges::transform(body.joints, truth.joints.begin(),
                         [&](const XnPoint3D& joint) { return picture.ToCamera(joint); });
}

}  // namespace

const Frame& Scene::Render(int number) {
  Frame& frame = m_frame;
  RayCaster picture(camera, m_nearness, frame.labels);
  DrawRoom(room, picture);
  for (const Box& box : boxes)
    picture.DrawBox(box);

  frame.width = camera.columns;
  frame.height = camera.rows;
  frame.id = static_cast<uint32_t>(number) + 1;
  // Multiplied before it is divided, so the rounding doesn't add up: id 1 is at 33333, id 30 at
  // exactly 1000000.
  frame.timestamp = uint64_t{frame.id} * 1000000 / Second;
  // The normal is only turned, the point is also moved: for a level camera it is {0, -800, 0}.
  frame.floor = {picture.Rotated({0, 1, 0}), picture.ToCamera({0, 0, 0})};
  // Whoever is absent keeps zeros here, and the index stays that of the scene's people.
  frame.people.assign(people.size(), {});
  for (size_t i = 0; i < people.size(); ++i) {
    if (number < people[i].appears || number >= people[i].vanishes) continue;
    const Body body(people[i], people[i].At(number));
    DrawBody(body, static_cast<uint16_t>(i + 1), picture, frame.people[i]);
  }

  Sense(picture, sensor, frame);
  // Counted after Sense, since a label stands only where he has depth.
  for (uint16_t label : frame.labels)
    if (label != 0) ++frame.people[label - 1].pixels;
  if (camera.mirror) Mirror(frame);
  return frame;
}

Scene BuiltInScene() {
  constexpr float Distance = 3000;  // any nearer, the raised hands leave the top of the picture
  Pose wide;                        // arms stretched, legs apart
  wide.arms.fill({{1, 0, 0}, {1, 0, 0.05f}});
  wide.legs.fill({{0.3f, -1, 0}, {0.3f, -1, 0}});
  Pose up = wide;
  up.arms.fill({{0.5f, 1, 0}, {0.3f, 1, 0}});
  Pose kneeUp;
  kneeUp.arms[Left] = {{0.3f, -0.3f, 1}, {0, 0.3f, 1}};
  kneeUp.legs[Right] = {{0.05f, -0.3f, 1}, {0.05f, -1, 0}};
  Pose squat;
  squat.arms.fill({{0.1f, 0, 1}, {0, 0, 1}});
  squat.legs.fill({{0.2f, -0.6f, 1}, {0.1f, -1, -0.6f}});

  // At 3000 mm the picture ends 1680 beside the middle, so he starts and ends out of sight. All in
  // all it takes 840 frames, 28 seconds.
  Person person(-2100, Distance);
  person.Wait(30).WalkTo(0, Distance).Wait(40);
  person.Take(Psi(), 90).Take({}, 30);
  person.Take(wide, 30).Take(up, 30).Take(wide, 20).Take({}, 30);
  person.Take(kneeUp, 30).Take({}, 20).Take(squat, 30).Take({}, 30);
  person.Wave(Right, 5).Take({}, 30);
  person.Push(Right).Push(Right).Take({}, 30);
  person.WalkTo(2100, Distance);

  Scene scene;
  // Stands behind his path, from 3850 to 4350, just before the back wall.
  scene.boxes = {{-1700, 4100, 700, 900, 500}};
  scene.people = {person};
  scene.sensor.noise = 0.3f;
  return scene;
}

}  // namespace Simulation
