#include "Research/NewFeatureExtraction/Calibration/ShoulderWidth.h"

#include <algorithm>
#include <cmath>

#include "Research/NewFeatureExtraction/Calibration/HeadTop.h"
#include "Research/NewFeatureExtraction/Calibration/LimbPairs.h"
#include "Research/NewFeatureExtraction/Model/BodyParameters.h"

namespace {

constexpr float MaxTipHeightDifferenceMm = 200;
constexpr float UpperArmPerShoulderWidth = BodyProportions::UpperArmLength / BodyProportions::ShoulderWidth;

// The distance from elbow to elbow is between these multiples of a forearm with its hand.
constexpr float MinElbowSpan = 1.9820162f;
constexpr float MaxElbowSpan = 2.6984537f;

// Multiples of the drop from the top of the head to the shoulders.
constexpr float HeadAndNeck = BodyProportions::NeckHeight + BodyProportions::AdultHeadHeight;
constexpr float HalfShouldersPerDrop = 0.5f * BodyProportions::ShoulderWidth / HeadAndNeck;
constexpr float UpperArmPerDrop = BodyProportions::UpperArmLength / HeadAndNeck;

bool AreLevel(const XnPoint3D& tip, const XnPoint3D& otherTip) {
  return std::abs(tip.Y - otherTip.Y) <= MaxTipHeightDifferenceMm;
}

// Goes inwards from both elbows until the rest between them is to the distance gone as shoulders are to an upper arm.
std::optional<float> WidthAlongUpperArms(const RaisedArm& left, const RaisedArm& right) {
  const XnVector3D between = left.elbowCorner - right.elbowCorner;
  const XnVector3D closing = left.upperArmDirection + right.upperArmDirection;
  const float quadratic = SquaredLength(closing) - 1 / (UpperArmPerShoulderWidth * UpperArmPerShoulderWidth);
  const float halfLinear = Dot(closing, between);
  const float discriminant = halfLinear * halfLinear - quadratic * SquaredLength(between);
  if (discriminant < 0) return std::nullopt;
  // The smaller positive root, in the form that holds without a quadratic term too.
  const float denominator = std::sqrt(discriminant) - halfLinear;
  if (denominator <= 0) return std::nullopt;
  return Length(between + SquaredLength(between) / denominator * closing);
}

bool MeasureByArms(const PerSide<RaisedArm>& arms, UpperBody& body) {
  const auto& [left, right] = arms;
  const std::optional<float> width = WidthAlongUpperArms(left, right);
  if (!width) return false;
  const float upperArm = UpperArmPerShoulderWidth * *width;
  const auto fits = [&](const RaisedArm& arm) {
    return MinForearmRatio * upperArm <= arm.length && arm.length <= MaxForearmRatio * upperArm;
  };
  if (!fits(left) || !fits(right)) return false;
  const XnPoint3D center = Midpoint(left.elbowCorner + upperArm * left.upperArmDirection,
                                    right.elbowCorner - upperArm * right.upperArmDirection);
  body = {UpperBody::Method::Arms, *width, arms, center, std::nullopt};
  return true;
}

bool AreSpreadAndRaised(const PerSide<RaisedArm>& arms, float pixelSizeMm) {
  const auto& [left, right] = arms;
  const float length = (left.length + right.length) / 2;
  const float doubt = std::max(std::abs(left.length - right.length), 2 * pixelSizeMm);
  const float span = Distance3(left.elbowCorner, right.elbowCorner);
  return (length - doubt) * MinElbowSpan <= span && span <= (length + doubt) * MaxElbowSpan &&
         left.IsHandWellAboveElbow() && right.IsHandWellAboveElbow();
}

// The turn of the plane of z and another axis that takes z out of a vector which points backwards along that axis.
struct TurnOutOfDepth {
  TurnOutOfDepth(const XnVector3D& vector, float XnVector3D::*otherAxis) : axis(otherAxis) {
    const float length = std::sqrt(vector.*axis * vector.*axis + vector.Z * vector.Z);
    sine = vector.Z / length;
    cosine = std::abs(vector.*axis) / length;
  }
  XnVector3D operator()(const XnVector3D& v) const {
    XnVector3D turned = v;
    turned.*axis = v.*axis * cosine - v.Z * sine;
    turned.Z = v.*axis * sine + v.Z * cosine;
    return turned;
  }

  float XnVector3D::*axis;
  float sine;
  float cosine;
};

// With the head's top at the origin and the user upright and facing the camera: the height, below 0, of a shoulder that
// is an upper arm's length away from this elbow. "outwards" is the sign of its x.
std::optional<float> ShoulderLevel(const XnPoint3D& elbow, float outwards) {
  constexpr float Quadratic = 1 + HalfShouldersPerDrop * HalfShouldersPerDrop - UpperArmPerDrop * UpperArmPerDrop;
  const float halfLinear = elbow.Y - outwards * HalfShouldersPerDrop * elbow.X;
  const float discriminant = halfLinear * halfLinear - Quadratic * SquaredLength(elbow);
  if (!(discriminant >= 0)) return std::nullopt;
  return (halfLinear + std::sqrt(discriminant)) / Quadratic;
}

std::optional<float> SolveShoulderWidth(const PerSide<RaisedArm>& arms, const XnPoint3D& headTop,
                                        const XnPoint3D& center) {
  const TurnOutOfDepth upright(center - headTop, &XnVector3D::Y);
  const XnPoint3D leftElbow = upright(arms[LeftSide].elbowCorner - headTop);
  const XnPoint3D rightElbow = upright(arms[RightSide].elbowCorner - headTop);
  const TurnOutOfDepth facing(leftElbow - rightElbow, &XnVector3D::X);

  const std::optional<float> left = ShoulderLevel(facing(leftElbow), -1);
  const std::optional<float> right = ShoulderLevel(facing(rightElbow), 1);
  if (!left || !right) return std::nullopt;
  return -HalfShouldersPerDrop * (*left + *right);
}

// A head's top that was found stays for the frame, also when the arms around it give no width.
bool MeasureByHead(const MeasurementInput& input, const PerSide<RaisedArm>& arms, UpperBody& body) {
  const HeadWindow window(input, arms, Midpoint(arms[LeftSide].elbowCorner, arms[RightSide].elbowCorner).Y);
  if (!window.IsEmpty()) body.headTop = window.FindHighestPoint(input.contours);
  if (body.headTop && !window.IsInTheMiddle(*body.headTop)) body.headTop.reset();
  if (!body.headTop) return false;

  const std::optional<float> width = SolveShoulderWidth(arms, *body.headTop, input.Center());
  if (!width) return false;
  body.method = UpperBody::Method::ArmsAndHead;
  body.shoulderWidth = *width;
  body.arms = arms;
  return true;
}

// Measures the first two arms that may belong to one body and give a result. "place" is the point of an arm that tells
// the left one from the right one.
void MeasureByOppositeArms(std::span<const RaisedArm> arms, const MeasurementInput& input, XnPoint3D RaisedArm::*place,
                           auto&& measure) {
  for (auto a = arms.begin(); a != arms.end(); ++a) {
    for (auto b = a + 1; b != arms.end(); ++b) {
      if (!AreOppositeArms(*a, *b, input)) continue;
      const bool isLeftFirst = ((*a).*place).X < ((*b).*place).X;
      if (measure(isLeftFirst ? PerSide<RaisedArm>{*a, *b} : PerSide<RaisedArm>{*b, *a})) return;
    }
  }
}

}  // namespace

ShoulderWidth::ShoulderWidth(bool clampElbow) : m_bClampElbow(clampElbow) {
  m_arms.reserve(LimbPairs::MaxPairs);
}

UpperBody ShoulderWidth::Measure(const MeasurementInput& input, std::span<LimbPair> pairs) {
  const UpperBody byArms = MeasureShoulderWidthFromArms(input, pairs);
  if (byArms.method != UpperBody::Method::None || input.contours.cutAtTop) return byArms;
  return MeasureShoulderWidthFromHead(input, pairs);
}

UpperBody ShoulderWidth::MeasureShoulderWidthFromArms(const MeasurementInput& input, std::span<LimbPair> pairs) {
  m_arms.clear();
  for (LimbPair& pair : pairs)
    if (const std::optional<RaisedArm> arm = FindArmByCorner(input, m_bClampElbow, pair)) m_arms.push_back(*arm);

  UpperBody body;
  MeasureByOppositeArms(m_arms, input, &RaisedArm::elbowCorner, [&](const PerSide<RaisedArm>& arms) {
    return AreLevel(arms[LeftSide].tip.world, arms[RightSide].tip.world) && MeasureByArms(arms, body);
  });
  return body;
}

UpperBody ShoulderWidth::MeasureShoulderWidthFromHead(const MeasurementInput& input, std::span<LimbPair> pairs) {
  m_arms.clear();
  for (LimbPair& pair : pairs)
    if (const std::optional<RaisedArm> arm = FindArmByForearm(input, pair)) m_arms.push_back(*arm);

  UpperBody body;
  MeasureByOppositeArms(m_arms, input, &RaisedArm::tipPoint, [&](const PerSide<RaisedArm>& arms) {
    return AreLevel(arms[LeftSide].tipPoint, arms[RightSide].tipPoint) &&
           AreSpreadAndRaised(arms, input.PixelSizeMm()) && MeasureByHead(input, arms, body);
  });
  return body;
}
