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

// From the directions that the person feels to those of the room.
struct Frontal {
  explicit Frontal(float heading) : sine(std::sin(heading * Degrees)), cosine(std::cos(heading * Degrees)) {}
  XnPoint3D operator()(Side side, XnPoint3D v) const {
    float right = side == Right ? v.X : -v.X;
    return {right * cosine + v.Z * sine, v.Y, right * sine - v.Z * cosine};
  }
  float sine;
  float cosine;
};

struct Segments {
  XnPoint3D upper;
  XnPoint3D lower;
};

}  // namespace

Body::Body(const Person& person, const Stance& stance) {
  const float height = person.Height();
  const float girth = person.girth;
  const Proportions size(height);
  const Frontal frontal(stance.heading);
  const XnPoint3D up = {0, 1, 0};

  std::array<Segments, 2> legs;
  float hipHeight = 0;
  for (Side side : {Left, Right}) {
    const Limb& leg = stance.pose.legs[side];
    legs[side] = {frontal(side, Unit(leg.upper)) * size.thigh, frontal(side, Unit(leg.lower)) * size.shin};
    hipHeight = std::max(hipHeight, size.ankle - legs[side].upper.Y - legs[side].lower.Y);
  }

  const XnPoint3D hips = {stance.x, hipHeight, stance.z};
  const XnPoint3D collar = hips + up * size.shoulders;
  const XnPoint3D chin = collar + up * size.neck;
  const XnPoint3D head = chin + up * (size.headHeight / 2);
  joints[XN_SKEL_HEAD] = head;
  joints[XN_SKEL_NECK] = collar;
  joints[XN_SKEL_TORSO] = hips + up * (size.shoulders / 2);
  joints[XN_SKEL_WAIST] = hips;

  const float headRadius = 0.34f * size.headHeight;
  const XnPoint3D crown = up * (size.headHeight / 2 - headRadius);
  shape.push_back({head - crown, head + crown, headRadius});
  shape.push_back({collar, chin, 0.032f * height});

  const float trunk = 0.06f * height * girth;
  for (Side side : {Left, Right}) {
    const XnPoint3D aside = frontal(side, {1, 0, 0});
    const XnPoint3D flank = aside * (0.045f * height * girth);
    shape.push_back({hips + flank + up * (0.03f * height), collar + flank - up * trunk, trunk});

    const XnPoint3D shoulder = collar + aside * (size.shoulderWidth / 2);
    const XnPoint3D elbow = shoulder + frontal(side, Unit(stance.pose.arms[side].upper)) * size.upperArm;
    const XnPoint3D along = frontal(side, Unit(stance.pose.arms[side].lower));
    const XnPoint3D wrist = elbow + along * size.forearm;
    const XnPoint3D palm = wrist + along * size.palm;
    shape.push_back({collar - up * (0.02f * height), shoulder, 0.034f * height});
    shape.push_back({shoulder, elbow, 0.028f * height * girth});
    shape.push_back({elbow, wrist, 0.023f * height * girth});
    shape.push_back({wrist, palm + along * (0.03f * height), 0.025f * height});

    const XnPoint3D hip = hips + aside * (size.hipWidth / 2);
    const XnPoint3D knee = hip + legs[side].upper;
    const XnPoint3D ankle = knee + legs[side].lower;
    const XnPoint3D sole = ankle - up * (size.ankle / 2);
    shape.push_back({hip, knee, 0.045f * height * girth});
    shape.push_back({knee, ankle, 0.031f * height * girth});
    shape.push_back({sole, sole + frontal(side, {0.2f, 0, 1}) * size.foot, size.ankle / 2});

    const int arm = side == Right ? XN_SKEL_RIGHT_SHOULDER - XN_SKEL_LEFT_SHOULDER : 0;
    joints[XN_SKEL_LEFT_SHOULDER + arm] = shoulder;
    joints[XN_SKEL_LEFT_ELBOW + arm] = elbow;
    joints[XN_SKEL_LEFT_WRIST + arm] = wrist;
    joints[XN_SKEL_LEFT_HAND + arm] = palm;
    const int leg = side == Right ? XN_SKEL_RIGHT_HIP - XN_SKEL_LEFT_HIP : 0;
    joints[XN_SKEL_LEFT_HIP + leg] = hip;
    joints[XN_SKEL_LEFT_KNEE + leg] = knee;
    joints[XN_SKEL_LEFT_ANKLE + leg] = ankle;
    joints[XN_SKEL_LEFT_FOOT + leg] = ankle;
  }
}

}  // namespace Simulation
