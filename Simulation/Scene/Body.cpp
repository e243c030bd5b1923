/*
 * Turns a person's height, girth and stance into capsules and joint positions in the room. The
 * legs are measured first, because their reach gives the height of the hips; the collar follows
 * from the hips, and head, trunk, arms and legs are then hung on these two points. Build carries
 * the measures and the turn into the room to each of the helpers, which append to the same Body.
 * Lengths come from the proportions alone, as the pose gives only directions.
 */
#include "Simulation/Scene/Body.h"

#include <algorithm>

#include "Simulation/Scene/Vector.h"

namespace Simulation {

// Small people have larger heads for their size.
Proportions::Proportions(float height)
    : headHeight(150 + 0.045f * height),
      neck(0.045f * height),
      shoulders(0.47f * height - headHeight - neck),
      shoulderWidth(0.2f * height),
      hipWidth(0.1f * height),
      upperArm(0.172f * height),
      forearm(0.157f * height),
      palm(0.045f * height),
      thigh(0.245f * height),
      shin(0.245f * height),
      ankle(0.04f * height),
      foot(0.1f * height) {}

namespace {

constexpr XnPoint3D Up = {0, 1, 0};

// Radii of the body's parts, as shares of its height.
constexpr float NeckRadius = 0.032f;
// The trunk, arms and legs also grow with girth; the head, neck, collar, hands and feet don't.
constexpr float TrunkRadius = 0.06f;
constexpr float CollarRadius = 0.034f;
constexpr float UpperArmRadius = 0.028f;
constexpr float ForearmRadius = 0.023f;
constexpr float HandRadius = 0.025f;
constexpr float ThighRadius = 0.045f;
constexpr float ShinRadius = 0.031f;

// Turns the directions that a person feels, outwards, up and forwards, into those of the room.
struct PersonToRoom {
  // At heading 0 the person faces smaller z: forwards becomes (0, 0, -1). At 90 he faces larger x.
  explicit PersonToRoom(float heading) : sine(std::sin(heading * Degrees)), cosine(std::cos(heading * Degrees)) {}
  XnPoint3D operator()(Side side, XnPoint3D felt) const {
    // Outwards is to the right for the right side and to the left for the left, so one pose
    // direction serves both sides as mirror images.
    const float right = side == Right ? felt.X : -felt.X;
    return {right * cosine + felt.Z * sine, felt.Y, right * sine - felt.Z * cosine};
  }
  float sine;
  float cosine;
};

// What all parts of a body need to know of its owner.
struct Build {
  // The size is made from the member height, so height must stay declared before it.
  Build(const Person& person, const Stance& stance)
      : height(person.Height()), girth(person.girth), size(height), toRoom(stance.heading) {}
  float height;
  float girth;
  Proportions size;
  PersonToRoom toRoom;
};

// From the hip to the knee, and on to the ankle.
struct LegSegments {
  XnPoint3D thigh;
  XnPoint3D shin;
};

// Unit drops the length of the pose's directions, so a loosely built one can't stretch the leg.
LegSegments MeasureLeg(const Build& build, Side side, const Limb& leg) {
  return {build.toRoom(side, Unit(leg.upper)) * build.size.thigh,
          build.toRoom(side, Unit(leg.lower)) * build.size.shin};
}

void AddHead(const Build& build, const XnPoint3D& collar, Body& body) {
  const float headHeight = build.size.headHeight;
  const XnPoint3D chin = collar + Up * build.size.neck;
  const XnPoint3D head = chin + Up * (headHeight / 2);
  const float headRadius = 0.34f * headHeight;
  // The capsule's ends stay one radius inside the head, so its full length is the head's height.
  // For 240 mm the radius is 81.6 and the ends are 38.4 from the middle.
  const XnPoint3D crown = Up * (headHeight / 2 - headRadius);
  body.shape.push_back({head - crown, head + crown, headRadius});
  body.shape.push_back({collar, chin, NeckRadius * build.height});
  body.joints[XN_SKEL_HEAD] = head;
  // The neck joint is at the collar, the lower end of the neck.
  body.joints[XN_SKEL_NECK] = collar;
}

void AddTrunk(const Build& build, Side side, const XnPoint3D& hips, const XnPoint3D& collar, Body& body) {
  const float radius = TrunkRadius * build.height * build.girth;
  // The trunk is two upright capsules, one for each side. This offset is less than their radius,
  // so they overlap in the middle; at a girth of 1 they are 0.21 of the height wide, 420 mm for
  // 2000.
  const XnPoint3D flank = build.toRoom(side, {1, 0, 0}) * (0.045f * build.height * build.girth);
  // The upper end is lowered by the radius, so a stout trunk doesn't rise above the collar.
  body.shape.push_back({hips + flank + Up * (0.03f * build.height), collar + flank - Up * radius, radius});
}

void AddArm(const Build& build, Side side, const Limb& arm, const XnPoint3D& collar, Body& body) {
  // The names are bound by position, so they must follow the order of Build's members.
  const auto& [height, girth, size, toRoom] = build;
  const XnPoint3D shoulder = collar + toRoom(side, {1, 0, 0}) * (size.shoulderWidth / 2);
  const XnPoint3D elbow = shoulder + toRoom(side, Unit(arm.upper)) * size.upperArm;
  const XnPoint3D along = toRoom(side, Unit(arm.lower));
  const XnPoint3D wrist = elbow + along * size.forearm;
  const XnPoint3D palm = wrist + along * size.palm;
  body.shape.push_back({collar - Up * (0.02f * height), shoulder, CollarRadius * height});
  body.shape.push_back({shoulder, elbow, UpperArmRadius * height * girth});
  body.shape.push_back({elbow, wrist, ForearmRadius * height * girth});
  // The hand reaches past the middle of the palm, where its joint is, and keeps the forearm's
  // direction.
  body.shape.push_back({wrist, palm + along * (0.03f * height), HandRadius * height});

  // The joints of an arm follow each other in the same order on both sides, so one distance leads
  // from each left joint to its right one. The legs do the same with their own distance.
  const int offset = side == Right ? XN_SKEL_RIGHT_SHOULDER - XN_SKEL_LEFT_SHOULDER : 0;
  body.joints[XN_SKEL_LEFT_SHOULDER + offset] = shoulder;
  body.joints[XN_SKEL_LEFT_ELBOW + offset] = elbow;
  body.joints[XN_SKEL_LEFT_WRIST + offset] = wrist;
  body.joints[XN_SKEL_LEFT_HAND + offset] = palm;
}

void AddLeg(const Build& build, Side side, const LegSegments& leg, const XnPoint3D& hips, Body& body) {
  const auto& [height, girth, size, toRoom] = build;
  const XnPoint3D hip = hips + toRoom(side, {1, 0, 0}) * (size.hipWidth / 2);
  const XnPoint3D knee = hip + leg.thigh;
  const XnPoint3D ankle = knee + leg.shin;
  // Half the ankle's height is both the drop and the foot's radius, so a standing foot just
  // touches the floor. With an ankle at 80 mm, the middle is at 40 and the radius is 40.
  const XnPoint3D sole = ankle - Up * (size.ankle / 2);
  body.shape.push_back({hip, knee, ThighRadius * height * girth});
  body.shape.push_back({knee, ankle, ShinRadius * height * girth});
  // The toes follow the person's heading, a little outwards, however the shin is turned.
  body.shape.push_back({sole, sole + toRoom(side, {0.2f, 0, 1}) * size.foot, size.ankle / 2});

  const int offset = side == Right ? XN_SKEL_RIGHT_HIP - XN_SKEL_LEFT_HIP : 0;
  body.joints[XN_SKEL_LEFT_HIP + offset] = hip;
  body.joints[XN_SKEL_LEFT_KNEE + offset] = knee;
  body.joints[XN_SKEL_LEFT_ANKLE + offset] = ankle;
  // The foot joint has the ankle's place, not that of the toes.
  body.joints[XN_SKEL_LEFT_FOOT + offset] = ankle;
}

}  // namespace

Body::Body(const Person& person, const Stance& stance) {
  const Build build(person, stance);
  std::array<LegSegments, 2> legs;
  float hipHeight = 0;  // the longer leg stands
  for (Side side : {Left, Right}) {
    legs[side] = MeasureLeg(build, side, stance.pose.legs[side]);
    // Y is negative for a part that points down, so subtracting adds its drop. At 2000 mm a
    // straight leg gives 80 + 490 + 490 = 1060, and one with a level thigh 570; the larger wins,
    // and the other foot hangs in the air.
    hipHeight = std::max(hipHeight, build.size.ankle - legs[side].thigh.Y - legs[side].shin.Y);
  }

  const XnPoint3D hips = {stance.x, hipHeight, stance.z};
  // On straight legs the parts add up to the person's height: for 2000 mm, hips at 1060, then 610
  // to the collar, 90 of neck and 240 of head.
  const XnPoint3D collar = hips + Up * build.size.shoulders;
  joints[XN_SKEL_TORSO] = hips + Up * (build.size.shoulders / 2);
  joints[XN_SKEL_WAIST] = hips;
  AddHead(build, collar, *this);
  for (Side side : {Left, Right}) {
    AddTrunk(build, side, hips, collar, *this);
    AddArm(build, side, stance.pose.arms[side], collar, *this);
    AddLeg(build, side, legs[side], hips, *this);
  }
}

}  // namespace Simulation
