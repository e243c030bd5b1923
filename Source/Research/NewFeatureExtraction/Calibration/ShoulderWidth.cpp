#include "Research/NewFeatureExtraction/Calibration/ShoulderWidth.h"

#include <algorithm>
#include <cmath>

#include "Research/NewFeatureExtraction/Calibration/HeadTop.h"
#include "Research/NewFeatureExtraction/Calibration/LimbPairs.h"
#include "Research/NewFeatureExtraction/Model/BodyParameters.h"

namespace {

constexpr float MaxTipHeightDifferenceMm = 200;
constexpr float UpperArmPerShoulderWidth = BodyProportions::UpperArmLength / BodyProportions::ShoulderWidth;

// The way from elbow to elbow is between these multiples of a forearm with its hand.
constexpr float MinElbowSpan = 1.9820162f;
constexpr float MaxElbowSpan = 2.6984537f;

// Multiples of the way from the top of the head down to the shoulders.
constexpr float HeadAndNeck = BodyProportions::NeckHeight + BodyProportions::AdultHeadHeight;
constexpr float HalfShouldersPerDrop = 0.5f * BodyProportions::ShoulderWidth / HeadAndNeck;
constexpr float UpperArmPerDrop = BodyProportions::UpperArmLength / HeadAndNeck;

bool AreLevel(const XnPoint3D& tip, const XnPoint3D& otherTip) {
  return std::abs(tip.Y - otherTip.Y) <= MaxTipHeightDifferenceMm;
}

// Goes inwards from both elbows until what is left between goes with the way gone as shoulders do with upper arms.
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

std::optional<UpperBody> MeasureByArms(const RaisedArm& left, const RaisedArm& right) {
  const std::optional<float> width = WidthAlongUpperArms(left, right);
  if (!width) return std::nullopt;
  const float upperArm = UpperArmPerShoulderWidth * *width;
  const auto fits = [&](const RaisedArm& arm) {
    return MinForearmRatio * upperArm <= arm.length && arm.length <= MaxForearmRatio * upperArm;
  };
  if (!fits(left) || !fits(right)) return std::nullopt;
  const XnPoint3D center = Midpoint(left.elbowCorner + upperArm * left.upperArmDirection,
                                    right.elbowCorner - upperArm * right.upperArmDirection);
  return UpperBody{UpperBody::Method::Arms, *width, {left, right}, center, std::nullopt};
}

bool AreSpreadAndRaised(const RaisedArm& a, const RaisedArm& b, float pixelSizeMm) {
  const float length = (a.length + b.length) / 2;
  const float doubt = std::max(std::abs(a.length - b.length), 2 * pixelSizeMm);
  const float span = Distance3(a.elbowCorner, b.elbowCorner);
  return (length - doubt) * MinElbowSpan <= span && span <= (length + doubt) * MaxElbowSpan &&
         a.IsHandWellAboveElbow() && b.IsHandWellAboveElbow();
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

  for (auto a = m_arms.begin(); a != m_arms.end(); ++a) {
    for (auto b = a + 1; b != m_arms.end(); ++b) {
      if (!AreOppositeArms(*a, *b, input) || !AreLevel(a->tip.world, b->tip.world)) continue;
      const bool isLeftFirst = a->elbowCorner.X < b->elbowCorner.X;
      if (const auto body = isLeftFirst ? MeasureByArms(*a, *b) : MeasureByArms(*b, *a)) return *body;
    }
  }
  return {};
}

UpperBody ShoulderWidth::MeasureShoulderWidthFromHead(const MeasurementInput& input, std::span<LimbPair> pairs) {
  m_arms.clear();
  for (LimbPair& pair : pairs)
    if (const std::optional<RaisedArm> arm = FindArmByForearm(input, pair)) m_arms.push_back(*arm);

  UpperBody body;
  for (auto a = m_arms.begin(); a != m_arms.end(); ++a) {
    for (auto b = a + 1; b != m_arms.end(); ++b) {
      if (!AreOppositeArms(*a, *b, input) || !AreLevel(a->tipPoint, b->tipPoint)) continue;
      if (!AreSpreadAndRaised(*a, *b, input.PixelSizeMm())) continue;
      const bool isLeftFirst = a->tipPoint.X < b->tipPoint.X;
      if (MeasureByHead(input, {isLeftFirst ? *a : *b, isLeftFirst ? *b : *a}, body)) return body;
    }
  }
  return body;
}
