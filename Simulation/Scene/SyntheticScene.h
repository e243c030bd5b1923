#pragma once

#include <XnTypes.h>

#include <array>
#include <climits>
#include <cstdint>
#include <functional>
#include <vector>

// Synthetic rooms and people for tests: what a depth camera would see of them, together with the truth.
//
//   using namespace Simulation;
//   Scene scene;                                       // an empty room, the camera 800 mm above the floor
//   Person ann(-2200, 2700);                           // starts beside the picture
//   ann.Wait(30).WalkTo(0, 2700).Take(Psi(), 60).Wave(Right);
//   scene.people.push_back(ann);
//   for (int i = 0; i < ann.Length(); ++i) Check(scene.Render(i));
//
// A frame depends on nothing but its number and the scene, and the scene is plain data that a test may change between
// two frames: push a box about, knock the camera, put something before the lens.
//
// Places in the room are in mm from the point of the floor below the camera: x to its right, y up, z away from it.
// At a distance of z the picture ends 0.56 z beside its middle. Times are frames.
namespace Simulation {

constexpr int Second = 30;  // frames

// Of a person who faces the camera, the side of the smaller x.
enum Side { Left, Right };

// The directions of an arm's or leg's two halves, as the person feels them: X outwards, Y up, Z forwards.
struct Limb {
  XnPoint3D upper;
  XnPoint3D lower;
};

struct Pose {
  std::array<Limb, 2> arms = {Hanging, Hanging};  // by Side
  std::array<Limb, 2> legs = {Straight, Straight};

  static constexpr Limb Hanging = {{0.15f, -1, 0}, {0.1f, -1, 0.1f}};
  static constexpr Limb Straight = {{0.05f, -1, 0}, {0.05f, -1, 0}};
};

Pose Psi();                                                // upper arms level, forearms raised
Limb ReachFor(const XnPoint3D& palm, float personHeight);  // the arm with the palm there, in mm from the shoulder

// A person at one moment. The lower foot stands on the floor, whatever the legs do.
struct Stance {
  float x;
  float z;
  float heading = 0;  // degrees: 0 faces the camera, 90 to its right
  Pose pose = {};
};

// A person and what he does. Each action starts where the last one ended; after the last he stands still.
class Person {
public:
  Person(float x, float z, float height = 1750);

  Person& Wait(int frames);
  Person& WalkTo(float x, float z);            // looks where he goes, and back to the camera in the next action
  Person& Turn(float heading);                 // also the way he turns to after walking, from now on
  Person& Take(const Pose& pose, int frames);  // is there after 15 frames and holds it for the rest
  Person& Wave(Side side, int times = 4, float width = 250);
  Person& Push(Side side, float distance = 280);
  // Anything else: gets the stance at the end of the last action and the frames since then, from 1 to the given number.
  Person& Do(int frames, std::function<void(Stance&, int)> change);

  int Length() const { return m_nLength; }
  Stance At(int frame) const;
  float Height() const { return m_fHeight; }

  float girth = 1;         // 1.3 is a heavy person
  float speed = 35;        // mm a frame, of the walks that are added from now on
  int appears = 0;         // the first frame in which he is there
  int vanishes = INT_MAX;  // the first in which he is not there any more

private:
  struct Action {
    int start;
    Stance from;
    std::function<void(Stance&, int)> change;
  };
  Person& Add(int frames, std::function<void(Stance&, int)> change);

  float m_fHeight;
  float m_fFacing = 0;
  int m_nLength = 0;
  Stance m_start;
  std::vector<Action> m_actions;
};

// Something that is no person, with its sides along those of the room. One around the camera blocks the view.
struct Box {
  float x;  // of the middle
  float z;
  float width;
  float height;
  float depth;
  float bottom = 0;
};

// Walls; the camera stands between them.
struct Room {
  float back = 4400;
  float left = -2600;
  float right = 2600;
};

struct Camera {
  float height = 800;
  float pitch = 0;  // degrees, down
  float pan = 0;    // degrees, to the right
  int columns = 640;
  int rows = 480;
  bool mirror = false;  // the picture and all truth as in a mirror
};

struct Sensor {
  bool shadow = true;    // no depth where the light, 75 mm to the right of the lens, does not reach
  bool quantise = true;  // depths as coarse as the device's shifts
  float noise = 0;       // standard deviation, in steps of the shift
  uint32_t seed = 1;
};

struct PersonTruth {
  int pixels = 0;                         // that show him; 0 when hidden, beside the picture or not there
  std::array<XnPoint3D, 25> joints = {};  // by XnSkeletonJoint, seen from the camera; Left is the side as above
};

// Truth is in mm seen from the camera, as the framework reports it: x right, y up, z away, also when it is tilted.
struct Frame {
  int width = 0;
  int height = 0;
  uint32_t id = 0;               // starts at 1
  uint64_t timestamp = 0;        // microseconds, a 30th of a second after the last frame
  std::vector<uint16_t> depth;   // mm, 0 where the sensor sees none
  std::vector<uint16_t> labels;  // the person's number, from 1, where he has depth
  std::vector<PersonTruth> people;
  XnPlane3D floor = {};
};

struct Scene {
  Camera camera;
  Room room;
  Sensor sensor;
  std::vector<Box> boxes;
  std::vector<Person> people;

  // The result changes with the next call: copy what you keep.
  const Frame& Render(int frame);

private:
  Frame m_frame;
  std::vector<float> m_nearness;  // scratch
};

// What the free-running camera shows, over and over: after a second of empty room a person walks in, raises the
// forearms, moves arms and legs, waves, pushes a hand forward and leaves. It lasts people[0].Length() frames.
Scene BuiltInScene();

}  // namespace Simulation
