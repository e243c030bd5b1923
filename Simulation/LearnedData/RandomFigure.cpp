/*
 * Draws one person at random and puts him in a scene with a camera aimed roughly at him.
 * RandomFigure draws his measures, place and heading, then the camera, and last the arms and legs,
 * whose kinds are chosen before their angles. All draws come from the one FigureDice that the
 * caller passes on, so adding, dropping or moving a draw changes every figure after it. Limbs are
 * directions as the person feels them: outwards, up and forwards.
 */
#include "Simulation/LearnedData/RandomFigure.h"

#include "Simulation/Scene/Vector.h"

// Angles are degrees. Lists in braces are drawn from left to right.
namespace Simulation {
namespace {

enum class ArmKind { Hanging, Sideways, Free };
enum class LegKind { Standing, Stride, Lifted, Bent };

// The direction of a limb that hangs, and is then swung forwards.
XnPoint3D Swing(float outwards, float angle) {
  // The result is not of unit length, as outwards comes on top; Body scales it. An angle of 0
  // points down, 90 straight ahead, and a negative one backwards.
  return {outwards, -std::cos(angle * Degrees), std::sin(angle * Degrees)};
}

// The direction of a limb that hangs, and is then raised to the side.
XnPoint3D Raise(float angle, float forwards) {
  // Here 90 is level to the side and 170 almost straight up.
  return {std::sin(angle * Degrees), -std::cos(angle * Degrees), forwards};
}

ArmKind RandomArmKind(FigureDice& dice) {
  const float draw = dice.Uniform(0, 1);
  return draw < 0.4f ? ArmKind::Hanging : draw < 0.6f ? ArmKind::Sideways : ArmKind::Free;
}

Limb HangingArm(FigureDice& dice) {
  const float outwards = dice.Uniform(0.05f, 0.45f);
  const float angle = dice.Uniform(-25, 25);
  const float lowerOutwards = outwards + dice.Uniform(-0.15f, 0.15f);
  // Never less than the upper angle, so the elbow bends only forwards.
  const float lowerAngle = angle + dice.Uniform(0, 35);
  return {Swing(outwards, angle), Swing(lowerOutwards, lowerAngle)};
}

Limb SidewaysArm(FigureDice& dice) {
  const float angle = dice.Uniform(20, 170);
  const float lowerAngle = angle + dice.Uniform(-15, 110);
  return {Raise(angle, dice.Uniform(-0.15f, 0.4f)), Raise(lowerAngle, dice.Uniform(-0.1f, 0.5f))};
}

// Any arm that is not behind the back or folded up.
Limb FreeArm(FigureDice& dice) {
  // Directions from a box would crowd towards its corners, so those outside the ball are dropped.
  // Very short ones are dropped too.
  const auto isInBall = [](XnPoint3D direction) { return 0.3f < Length(direction) && Length(direction) < 1; };
  for (;;) {
    const Limb arm{{dice.Uniform(-0.3f, 1), dice.Uniform(-1, 0.7f), dice.Uniform(-0.3f, 1)},
                   {dice.Uniform(-1, 1), dice.Uniform(-1, 1), dice.Uniform(-0.1f, 1)}};
    // A product of -0.7 is an angle of about 134 degrees between the two parts; beyond that, the
    // forearm would lie back along the upper arm. A refused arm is drawn anew as a whole, so the
    // number of draws varies.
    if (isInBall(arm.upper) && isInBall(arm.lower) && Dot(Unit(arm.upper), Unit(arm.lower)) > -0.7f) return arm;
  }
}

Limb RandomArm(ArmKind kind, FigureDice& dice) {
  return kind == ArmKind::Hanging ? HangingArm(dice) : kind == ArmKind::Sideways ? SidewaysArm(dice) : FreeArm(dice);
}

std::array<Limb, 2> RandomArms(FigureDice& dice) {
  const ArmKind left = RandomArmKind(dice);
  // The arms share a kind in about 68 of 100 figures: half by this choice, and some of the rest by
  // chance. Their angles are still drawn apart.
  const ArmKind right = dice.Chance(0.5f) ? left : RandomArmKind(dice);
  return {RandomArm(left, dice), RandomArm(right, dice)};
}

// The extent, from 0 to 1, is that of a stride or a bend.
Limb RandomLeg(LegKind kind, float extent, bool leads, FigureDice& dice) {
  // These values are for a standing leg. They also serve the other leg when one is lifted.
  float outwards = dice.Uniform(-0.03f, 0.2f);
  float angle = dice.Uniform(-5, 10);
  // The shin's angle is at most the thigh's, so the knee bends backwards.
  float lowerAngle = angle - dice.Uniform(0, 12);
  if (kind == LegKind::Stride) {
    // With an extent of 0.5, the leading thigh is at 14 to 26 degrees and the other at -14 to -2.
    angle = (leads ? 28 : -28) * extent + dice.Uniform(0, 12);
    lowerAngle = angle - dice.Uniform(0, 40);
  } else if (kind == LegKind::Lifted && leads) {
    outwards = dice.Uniform(0, 0.7f);
    angle = dice.Uniform(0, 90);
    lowerAngle = angle - dice.Uniform(0, 100);
  } else if (kind == LegKind::Bent) {
    outwards = dice.Uniform(0, 0.4f);
    // Nothing is drawn here, so both thighs have the same angle, from 20 degrees up to 90, as on a
    // chair.
    angle = 20 + 70 * extent;
    lowerAngle = dice.Uniform(-35, 5);
  }
  return {Swing(outwards, angle), Swing(outwards * dice.Uniform(0.3f, 1), lowerAngle)};
}

std::array<Limb, 2> RandomLegs(FigureDice& dice) {
  const float draw = dice.Uniform(0, 1);
  const LegKind kind = draw < 0.55f  ? LegKind::Standing
                       : draw < 0.8f ? LegKind::Stride
                       : draw < 0.9f ? LegKind::Lifted
                                     : LegKind::Bent;
  // Drawn once for both legs, so that a stride is equally wide in front and behind and just one
  // leg leads.
  const float extent = dice.Uniform(0, 1);
  const bool leftLeads = dice.Chance(0.5f);
  return {RandomLeg(kind, extent, leftLeads, dice), RandomLeg(kind, extent, !leftLeads, dice)};
}

}  // namespace

Scene RandomFigure(FigureDice& dice) {
  const float height = dice.Uniform(1100, 2000);
  const float girth = dice.Uniform(0.75f, 1.35f);
  const float z = dice.Uniform(1200, 4000);
  // In proportion to the distance, so the person is at most about 14 degrees off the middle, near
  // or far: 300 mm at 1200, 1000 mm at 4000.
  const float x = z * dice.Uniform(-0.25f, 0.25f);
  const float heading = dice.Chance(0.7f) ? dice.Uniform(-30, 30) : dice.Uniform(-90, 90);

  Scene scene;
  scene.room.back = 6000;
  scene.camera.columns = 160;
  scene.camera.rows = 120;
  scene.camera.height = dice.Uniform(600, 1700);
  // Aims at 0.65 of the person's height, then misses by up to 8 degrees. A camera at 1300 mm looks
  // level at someone of 2000 mm before that error.
  scene.camera.pitch = std::atan2(scene.camera.height - 0.65f * height, z) / Degrees + dice.Uniform(-8, 8);
  scene.sensor = {.shadow = false, .noise = 0.5f, .seed = dice.Bits()};

  // Drawn before the action is set up, so the action gives the same pose each time it runs. It
  // holds copies, as the scene outlives these locals.
  const Pose pose{RandomArms(dice), RandomLegs(dice)};
  Person& person = scene.people.emplace_back(x, z, height);
  person.girth = girth;
  person.Do(FigureFrame, [=](Stance& stance, int) {
    stance.heading = heading;
    stance.pose = pose;
  });
  return scene;
}

}  // namespace Simulation
