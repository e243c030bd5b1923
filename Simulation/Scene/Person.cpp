/*
 * Keeps what a person does as a list of actions and works out his stance at a frame from it. Each
 * action holds its first frame, the stance he had then and a function that changes a copy of that
 * stance by the frames since. At finds the action of a frame and runs that one function alone, so
 * frames can be asked for in any order. The actions themselves have to be added in order of time,
 * as each builds on the end of the one before. Walks head where they go, while the other actions
 * turn him back to m_fFacing.
 */
#include <algorithm>

#include "Simulation/Scene/Body.h"
#include "Simulation/Scene/Vector.h"

namespace Simulation {
namespace {

constexpr int BlendFrames = 15;      // from one pose to the next
constexpr int TurnFrames = 12;       // from one heading to the next
constexpr float StepLength = 0.37f;  // of the height

// From 0 to 1 with a soft start and end.
float Ease(int frame, int frames) {
  // The clamp lets callers pass frames beyond the end, which give 1. A quarter of the way, t =
  // 0.25, gives 0.156, and half gives 0.5.
  const float t = std::clamp(static_cast<float>(frame) / static_cast<float>(frames), 0.0f, 1.0f);
  return t * t * (3 - 2 * t);
}

// From one direction to the other at an even pace, about a unit long.
XnPoint3D BlendDirection(XnPoint3D a, XnPoint3D b, float share) {
  a = Unit(a);
  b = Unit(b);
  // Rounding can take the product just past 1, where acos gives NaN.
  const float angle = std::acos(std::clamp(Dot(a, b), -1.0f, 1.0f));
  // At an angle of 0 both sines below are 0, and the sum would have no direction.
  if (angle < 0.001f) return b;
  return a * std::sin((1 - share) * angle) + b * std::sin(share * angle);
}

Pose Blend(const Pose& a, const Pose& b, float share) {
  const auto blend = [share](const Limb& from, const Limb& to) {
    return Limb{BlendDirection(from.upper, to.upper, share), BlendDirection(from.lower, to.lower, share)};
  };
  Pose result;
  for (Side side : {Left, Right}) {
    result.arms[side] = blend(a.arms[side], b.arms[side]);
    result.legs[side] = blend(a.legs[side], b.legs[side]);
  }
  return result;
}

// The shorter way round.
float BlendHeading(float from, float to, float share) {
  // The remainder lies within -180 to 180: from 170 to -170 it is 20, not -340. The result may
  // pass 180, which the sines and cosines of a heading don't mind.
  return from + share * std::remainder(to - from, 360.0f);
}

// A limb's half that swings forwards by an angle.
XnPoint3D Swing(float radians) {
  return {0.06f, -std::cos(radians), std::sin(radians)};
}

// How arms and legs are while walking, by the phase in radians: half a turn is a step. All swings are radians.
Pose Stride(float phase) {
  Pose pose;
  for (Side side : {Left, Right}) {
    // The right side is half a turn behind, so the legs take turns.
    const float own = side == Left ? phase : phase + 180 * Degrees;
    const float thigh = 0.38f * std::sin(own) + 0.08f;
    // At a phase of 0 the left thigh passes the vertical at 0.08 and the knee is bent most, by
    // 0.9, while the right knee keeps its least bend of 0.15.
    const float bend = 0.15f + 0.75f * std::max(0.0f, std::cos(own));  // while the leg comes forwards
    pose.legs[side] = {Swing(thigh), Swing(thigh - bend)};
    // The sign is the opposite of the thigh's: an arm swings against the leg of its own side.
    const float arm = -0.35f * std::sin(own);
    pose.arms[side] = {Swing(arm), Swing(arm + 0.3f)};
    pose.arms[side].upper.X = Pose::Hanging.upper.X;
  }
  return pose;
}

// Where a raised hand is, from the shoulder.
XnPoint3D RaisedHand(float personHeight) {
  return XnPoint3D{0.06f, 0.03f, 0.19f} * personHeight;
}

}  // namespace

Pose Psi() {
  Pose pose;
  // One limb serves both sides, because X points outwards on either.
  pose.arms.fill({{1, 0, 0.05f}, {0, 1, 0.05f}});
  return pose;
}

// Solves the triangle of shoulder, elbow and palm, whose sides are the upper arm, the forearm with
// the palm, and the distance. A palm out of reach gives an almost straight arm that points at it.
Limb ReachFor(const XnPoint3D& palm, float personHeight) {
  const Proportions size(personHeight);
  const float upper = size.upperArm;
  const float lower = size.forearm + size.palm;
  const XnPoint3D towardsPalm = Unit(palm);
  // The elbow neither folds up nor is quite straight.
  const float distance = std::clamp(Length(palm), 1.2f * std::abs(upper - lower), 0.999f * (upper + lower));
  const XnPoint3D down = {0.3f, -1, -0.1f};  // where the elbow wants to be
  // What is left of down at right angles to the line to the palm: the elbow sinks that way.
  const XnPoint3D aside = Unit(down - towardsPalm * Dot(down, towardsPalm));
  // The foot of the elbow's height on that line. With sides of 300 and 400 and a distance of 500
  // it lies at 180, and the elbow 240 beside it. The clamped distance keeps the root below real.
  const float along = (distance * distance + upper * upper - lower * lower) / (2 * distance);
  const XnPoint3D elbow = towardsPalm * along + aside * std::sqrt(upper * upper - along * along);
  return {elbow, towardsPalm * distance - elbow};
}

Person::Person(float x, float z, float height) : m_fHeight(height), m_start{x, z} {}

Person& Person::Add(int frames, std::function<void(Stance&, int)> change) {
  // At runs before m_nLength grows, so it gives the stance in which the last action ended.
  m_actions.push_back({m_nLength, At(m_nLength), std::move(change)});
  m_nLength += frames;
  return *this;
}

Stance Person::At(int frame) const {
  frame = std::clamp(frame, 0, m_nLength);
  // A frame on the border belongs to the earlier action: after Wait(30), frame 30 is the last of
  // the wait and 31 is frame 1 of what follows. Frame 0 is thus the start itself, and an action of
  // 0 frames never runs.
  const auto next =
      std::find_if(m_actions.begin(), m_actions.end(), [=](const Action& action) { return action.start >= frame; });
  if (next == m_actions.begin()) return m_start;
  const Action& action = *std::prev(next);
  Stance stance = action.from;
  action.change(stance, frame - action.start);
  return stance;
}

Person& Person::Do(int frames, std::function<void(Stance&, int)> change) {
  // The heading is copied now, so a later Turn leaves this action as it is.
  return Add(frames, [facing = m_fFacing, change = std::move(change)](Stance& stance, int frame) {
    stance.heading = BlendHeading(stance.heading, facing, Ease(frame, TurnFrames));
    change(stance, frame);
  });
}

Person& Person::Wait(int frames) {
  return Do(frames, [](Stance&, int) {});
}

Person& Person::Turn(float heading) {
  m_fFacing = heading;
  return Wait(TurnFrames);
}

Person& Person::Take(const Pose& pose, int frames) {
  return Do(frames, [pose, blend = std::min(frames, BlendFrames)](Stance& stance, int frame) {
    stance.pose = Blend(stance.pose, pose, Ease(frame, blend));
  });
}

Person& Person::WalkTo(float x, float z) {
  const Stance from = At(m_nLength);
  const float distance = std::hypot(x - from.x, z - from.z);
  // At least one frame, or a walk to where he already stands would divide by zero below.
  const int frames = std::max(1, static_cast<int>(std::ceil(distance / speed)));
  // Walking towards the camera gives 0, towards larger x 90.
  const float heading = std::atan2(x - from.x, from.z - z) / Degrees;
  // Half a turn a step: at 1750 mm a step is 647.5 mm, so 35 mm a frame are 9.7 degrees.
  const float phasePerFrame = speed / (StepLength * m_fHeight) * 180 * Degrees;
  // Add instead of Do, which would turn him to m_fFacing.
  Add(frames, [=](Stance& stance, int frame) {
    const float share = static_cast<float>(frame) / static_cast<float>(frames);
    stance.x += share * (x - stance.x);
    stance.z += share * (z - stance.z);
    stance.heading = BlendHeading(stance.heading, heading, Ease(frame, TurnFrames));
    const Pose stride = Stride(phasePerFrame * static_cast<float>(frame));
    // The inner blend lets the stride die down to the resting pose over the last 12 frames, the
    // outer one leads into it from the pose before. A walk of less than 12 frames keeps some of
    // that pose.
    stance.pose = Blend(stance.pose, Blend(Pose(), stride, Ease(frames - frame, TurnFrames)), Ease(frame, TurnFrames));
  });
  return *this;
}

Person& Person::Wave(Side side, int times, float width) {
  constexpr int Period = 18;
  const XnPoint3D middle = RaisedHand(m_fHeight);
  // Taken from the end of the last action, so the other arm and the legs stay as they are.
  Pose raised = At(m_nLength).pose;
  raised.arms[side] = ReachFor(middle, m_fHeight);
  Take(raised, 2 * BlendFrames);
  // The height is copied: with a captured this, the function would still point to the old person
  // after a copy.
  return Do(times * Period, [=, height = m_fHeight](Stance& stance, int frame) {
    // Whole periods start and end at 0, so the hand doesn't jump at either end.
    const float aside = width / 2 * std::sin(static_cast<float>(frame) * 360 / Period * Degrees);
    stance.pose.arms[side] = ReachFor(middle + XnPoint3D{aside, 0, 0}, height);
  });
}

Person& Person::Push(Side side, float distance) {
  constexpr int Frames = 20;  // there and back
  const XnPoint3D start = RaisedHand(m_fHeight);
  Pose raised = At(m_nLength).pose;
  raised.arms[side] = ReachFor(start, m_fHeight);
  Take(raised, 2 * BlendFrames);
  Do(Frames, [=, height = m_fHeight](Stance& stance, int frame) {
    // From 0 to the full distance at frame 10 and back to 0 at frame 20; a quarter of the way in,
    // at frame 5, it is half the distance.
    const float forwards = distance / 2 * (1 - std::cos(static_cast<float>(frame) * 360 / Frames * Degrees));
    stance.pose.arms[side] = ReachFor(start + XnPoint3D{0, 0, forwards}, height);
  });
  return Wait(BlendFrames);
}

}  // namespace Simulation
