#include "Research/NewFeatureExtraction/Limbs/ElbowVoting.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Limbs/ElbowSearch.h"

namespace {

constexpr int OneQ10 = 1024;
constexpr int OneQ12 = 4096;

// A length counts as one standard deviation off when it is wrong by a tenth or a fifth.
constexpr int ForearmStrictness = 10;
constexpr int UpperArmStrictness = 5;

constexpr int MinHiddenDepthMm = 100;  // behind the point that hides it

// The fitted direction replaces the old one as the points' standard deviation grows, in forearm lengths.
constexpr float MinForearmSpread = 0.1f, FullForearmSpread = 0.3f;

Vector3DFP ScaleRounded(const Vector3DFP& v, int64_t numerator, int64_t denominator) {
  const auto scale = [&](int64_t component) {
    return static_cast<int32_t>(DivideRounded(component * numerator, denominator));
  };
  return {scale(v.X), scale(v.Y), scale(v.Z)};
}

// The exponent of a Gaussian around the expected length.
int64_t LengthExponentQ10(int64_t length, int64_t expected, int strictness) {
  constexpr int64_t HopelessQ10 = 1 << 16;
  const int64_t errorQ10 =
      std::min(std::abs(DivideRounded((length - expected) * strictness * OneQ10, expected)), HopelessQ10);
  return RoundShift<int64_t>(-errorQ10 * errorQ10 / 2, 10);
}

// 1 / (1 + 2 u^2), which stands in for the exponential.
int64_t LengthErrorWeightQ10(int64_t exponentQ10) {
  constexpr int64_t LowestExponentQ10 = -10 * OneQ10;
  if (exponentQ10 <= LowestExponentQ10) return 0;
  return (OneQ10 << 5) / RoundShift(2 * RoundShift(exponentQ10 * exponentQ10, 10) + OneQ10, 5);
}

// 1 / (1 + 512 (1 - cosine)^2)
int64_t AngleWeightQ12(int64_t cosineQ12) {
  constexpr int64_t LeastCosineQ12 = OneQ12 / 8;
  if (cosineQ12 <= LeastCosineQ12) return 0;
  const int64_t errorQ12 = OneQ12 - cosineQ12;
  return (OneQ12 << 5) / RoundShift(RoundShift(errorQ12 * errorQ12, 12) * 512 + OneQ12, 7);
}

// Where a ray leaves a sphere; nothing when it misses or only touches it.
std::optional<Vector3DFP> IntersectRayWithSphereFP(const Vector3DFP& center, int64_t radius, const Vector3DFP& origin,
                                                   const Vector3DFP& directionQ9) {
  constexpr int DroppedBits = 6;
  constexpr int64_t MaxLinearTerm = 20700, MaxConstantTerm = 26000;  // an origin about 1.3 m from the sphere
  const Vector3DFP offset = origin - center;
  const auto a = RoundShift<int64_t>(SquaredLength(directionQ9), DroppedBits);
  const auto b = RoundShift<int64_t>(2 * Dot(directionQ9, offset), DroppedBits);
  const auto c = RoundShift<int64_t>(SquaredLength(offset) - radius * radius, DroppedBits);
  if (a == 0 || std::abs(b) >= MaxLinearTerm || std::abs(c) >= MaxConstantTerm) return std::nullopt;
  const int64_t discriminant = b * b - 4 * a * c;
  if (discriminant <= 0) return std::nullopt;

  // The solutions q / 2a and 2c / q count 512 mm, so they must not be rounded on their own.
  const int64_t root = ToFixedPoint(std::sqrt(static_cast<float>(discriminant)), 0);
  const int64_t q = b > 0 ? -(b + root) : root - b;
  const bool firstIsNearer = (q << 10) / (2 * a) < (c << 11) / q;
  return origin + (firstIsNearer ? ScaleRounded(directionQ9, 2 * c, q) : ScaleRounded(directionQ9, q, 2 * a));
}

XnVector3D ExpectedForearmDirection(const ArmInput& input, const std::optional<ArmLine>& forearm) {
  const XnVector3D& before = input.arm.previous.lowerLine.direction;
  if (!forearm) return before;
  const float length = input.body.lowerArmLength;
  const float trust = RampBetween(std::sqrt(forearm->variance), MinForearmSpread * length, FullForearmSpread * length);
  return Normalize3(before + trust * (forearm->line.direction - before));
}

// Gathers the votes for one elbow, and answers their mean.
class ElbowBallot {
public:
  ElbowBallot(const TrackedArm& arm, const XnPoint3D& hand, const XnVector3D& forearmDirection)
      : m_shoulder(ToFixedPoint(arm.previous.root, 0)),
        m_hand(ToFixedPoint(hand, 0)),
        m_directionQ12(ToFixedPoint(forearmDirection, 12)),
        m_nUpperArmLength(std::max(ToFixedPoint(arm.upperLength, 0), 1)),
        m_nForearmLength(std::max(ToFixedPoint(arm.lowerLength, 0), 1)) {}

  void VoteFor(const Vector3DFP& elbow) {
    const int32_t forearmLength = RoundedLength(m_hand - elbow);
    const int64_t exponentQ10 =
        LengthExponentQ10(forearmLength, m_nForearmLength, ForearmStrictness) + UpperArmExponentQ10(elbow);
    if (const int64_t weightQ10 = LengthErrorWeightQ10(exponentQ10))
      Add(elbow, weightQ10 * DirectionWeightQ12(elbow, forearmLength));
  }

  // Votes for the place on the camera's ray through a point that is a forearm's length behind the hand.
  void VoteBehind(const Vector3DFP& point) {
    const Vector3DFP rayQ9 = UnitVector(ScaleRounded(point, OneQ10, std::max(RoundedLength(point), 1)), 9);
    const std::optional<Vector3DFP> elbow = IntersectRayWithSphereFP(m_hand, m_nForearmLength, point, rayQ9);
    if (!elbow || elbow->Z - point.Z < MinHiddenDepthMm) return;

    const Vector3DFP forearm = m_hand - *elbow;
    const int64_t fitQ10 = RoundShift(
        LengthErrorWeightQ10(UpperArmExponentQ10(*elbow)) * DirectionWeightQ12(*elbow, RoundedLength(forearm)), 12);
    const int64_t facingCosineQ12 = RoundShift(Dot(UnitVector(-*elbow, 12), UnitVector(forearm, 12)), 12);
    Add(*elbow, fitQ10 * AngleWeightQ12(facingCosineQ12));
  }

  std::optional<XnPoint3D> Result() const {
    if (m_nTotal == 0) return std::nullopt;
    const auto mean = [&](int64_t sum) { return static_cast<float>(sum / m_nTotal); };
    return XnPoint3D{mean(m_nSumX), mean(m_nSumY), mean(m_nSumZ)};
  }

private:
  int64_t UpperArmExponentQ10(const Vector3DFP& elbow) const {
    return LengthExponentQ10(RoundedLength(elbow - m_shoulder), m_nUpperArmLength, UpperArmStrictness);
  }
  int64_t DirectionWeightQ12(const Vector3DFP& elbow, int32_t forearmLength) const {
    return AngleWeightQ12(DivideRounded(Dot(m_hand - elbow, m_directionQ12), std::max(forearmLength, 1)));
  }
  void Add(const Vector3DFP& elbow, int64_t weight) {
    m_nSumX += weight * elbow.X;
    m_nSumY += weight * elbow.Y;
    m_nSumZ += weight * elbow.Z;
    m_nTotal += weight;
  }

  Vector3DFP m_shoulder;
  Vector3DFP m_hand;
  Vector3DFP m_directionQ12;
  int32_t m_nUpperArmLength;
  int32_t m_nForearmLength;
  int64_t m_nSumX = 0, m_nSumY = 0, m_nSumZ = 0, m_nTotal = 0;
};

}  // namespace

std::optional<XnPoint3D> SearchElbowByVoting(const ArmInput& input, const std::optional<ArmLine>& forearm,
                                             const XnPoint3D& hand) {
  if (input.arm.middleVisibility != LimbVisibility::Full) return std::nullopt;

  ElbowBallot ballot(input.arm, hand, ExpectedForearmDirection(input, forearm));
  for (const ArmPixel& pixel : input.points.pixels) {
    ballot.VoteFor(input.level.converter->PixelToWorldFixedPoint(pixel.x, pixel.y, pixel.rounded.Z));
    if (pixel.onForearm) ballot.VoteBehind(pixel.rounded);
  }
  const std::optional<XnPoint3D> elbow = ballot.Result();
  return elbow && CheckElbowOfTrackedHand(input, *elbow) ? elbow : std::nullopt;
}
