#include "HandAnalysis/Tracking/HandSegmenter.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "HandAnalysis/HandRays.h"
#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/Quaternion.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr float ProbeDistanceMm = 150.0f;  // from the hand to where its arm is looked for
constexpr float ArmHalfWidthMm = 100.0f;   // an arm has an edge on both sides within this distance
constexpr int ProbeDepthWindowMm = 300;    // an arm is not farther in front of the hand or behind it
constexpr int SideJumpMm = 50;             // a depth step that is an edge of the arm
constexpr int RayJumpMm = 150;             // a depth step behind which there is another surface
constexpr int SmoothStepMm = 50;           // no larger steps on a continuous path from the hand to its arm
constexpr int BehindHandMm = 150;          // the hand of an arm that is farther behind it points at the camera
constexpr int SpreadMarginMm = 100;        // among the probes, only those this little behind the nearest are the arm
constexpr int MaxSpreadRays = HandRayCount / 4;
constexpr int NoDepth = 10000;  // stands for the depth (mm) of a probe that has none

int Wrapped(int ray) {
  return (ray + HandRayCount) % HandRayCount;
}

// Pixels between two samples of a walk.
int WalkStep(const ZoDepthMapContainer& frame) {
  return frame.Resolution() == HighestHandResolution ? 2 : 1;
}

// Goes from a point until the depth ends or jumps away from the camera. Nothing when it goes on over the whole length
// (pixels).
std::optional<ImagePoint> FindEdge(const ZoDepthMapContainer& frame, ImagePoint from, ImagePoint direction,
                                   int startDepth, float length) {
  const int step = WalkStep(frame);
  int previous = startDepth;
  for (int t = 0; static_cast<float>(t) <= length; t += step) {
    const ImagePoint p = from + direction * static_cast<float>(t);
    const int depth = DepthAt(frame, p);
    if (depth == 0 || depth - previous > RayJumpMm) return p;
    previous = depth;
  }
  return std::nullopt;
}

// The pixel at which a ray looks for the arm, and what is there.
struct Probe {
  bool isArm = false;
  bool isContinuous = false;  // the path from the hand has no step in depth
  ImagePoint point;
  int depth = 0;  // mm
};

// Looks for the arm on rays around a hand.
class ForearmSearch {
public:
  ForearmSearch(const ZoDepthMapContainer& frame, const XnPoint3D& position)
      : m_frame(frame),
        m_position(position),
        m_fPixelMm(frame.converter->PixelSizeFactor() * position.Z),
        m_center(ToImage(frame, position)) {}

  void FindProbes(const ZorHandPartition* partition, uint32_t handId);
  void WalkToProbes();
  int NearestArm() const;  // a ray, -1 for none
  bool HasContinuousPath(int arm) const;
  bool IsNarrow(int arm) const;
  std::optional<XnPoint3D> RelocateAlongArm(int arm) const;

  const Probe& operator[](int ray) const { return m_probes[ray]; }

private:
  bool HasEdgeBeside(const Probe& probe, ImagePoint side) const {
    const auto isEdge = [&](float pixels) {
      const int depth = DepthAt(m_frame, probe.point + side * pixels);
      return depth == 0 || depth > probe.depth + SideJumpMm;
    };
    const float halfWidth = ArmHalfWidthMm / m_fPixelMm;
    return isEdge(halfWidth) || isEdge(halfWidth / 2);
  }
  std::optional<ImagePoint> FindArmSide(const Probe& probe, ImagePoint side) const;

  const ZoDepthMapContainer& m_frame;
  const XnPoint3D& m_position;
  float m_fPixelMm;  // what a pixel covers at the hand
  ImagePoint m_center;
  std::array<Probe, HandRayCount> m_probes;
};

void ForearmSearch::FindProbes(const ZorHandPartition* partition, uint32_t handId) {
  const int handDepth = static_cast<int>(m_position.Z);
  for (int i = 0; i < HandRayCount; ++i) {
    Probe& probe = m_probes[i];
    const ImagePoint ray = HandRayDirections()[i];
    probe.point = m_center + ray * (ProbeDistanceMm / m_fPixelMm);
    probe.depth = DepthAt(m_frame, probe.point);
    if (probe.depth == 0) probe.depth = NoDepth;
    if (std::abs(probe.depth - handDepth) > ProbeDepthWindowMm) continue;
    if (partition != nullptr &&
        partition->BelongsToOtherThan(handId, static_cast<int>(probe.point.x), static_cast<int>(probe.point.y)))
      continue;
    probe.isArm = HasEdgeBeside(probe, {-ray.y, ray.x}) && HasEdgeBeside(probe, {ray.y, -ray.x});
  }
}

void ForearmSearch::WalkToProbes() {
  const int step = WalkStep(m_frame);
  const float length = ProbeDistanceMm / m_fPixelMm;
  const int centerDepth = DepthAt(m_frame, m_center);
  for (int i = 0; i < HandRayCount; ++i) {
    Probe& probe = m_probes[i];
    if (!probe.isArm) continue;
    probe.isContinuous = true;
    int previous = centerDepth;
    for (int t = 0; static_cast<float>(t) <= length; t += step) {
      const int depth = DepthAt(m_frame, m_center + HandRayDirections()[i] * static_cast<float>(t));
      if (depth != 0 && depth - previous > RayJumpMm) {
        probe.isArm = probe.isContinuous = false;
        break;
      }
      if (depth == 0 || std::abs(depth - previous) > SmoothStepMm) probe.isContinuous = false;
      previous = depth;
    }
  }
}

int ForearmSearch::NearestArm() const {
  int nearest = -1;
  for (int i = 0; i < HandRayCount; ++i)
    if (m_probes[i].isArm && (nearest < 0 || m_probes[i].depth < m_probes[nearest].depth)) nearest = i;
  return nearest;
}

// Among the arm's neighbouring rays there is a continuous one, unless there is none at all.
bool ForearmSearch::HasContinuousPath(int arm) const {
  const auto isContinuous = [](const Probe& probe) { return probe.isContinuous; };
  if (std::none_of(m_probes.begin(), m_probes.end(), isContinuous)) return true;
  for (const int direction : {-1, 1})
    for (int i = 0; i < HandRayCount; ++i) {
      const Probe& probe = m_probes[Wrapped(arm + direction * i)];
      if (!probe.isArm) break;
      if (probe.isContinuous) return true;
    }
  return false;
}

bool ForearmSearch::IsNarrow(int arm) const {
  int first = 0;
  int last = 0;
  for (int i = 0; i < HandRayCount; ++i) {
    if (!m_probes[i].isArm || m_probes[i].depth >= m_probes[arm].depth + SpreadMarginMm) continue;
    const int offset = Wrapped(i - arm + HandRayCount / 2) - HandRayCount / 2;
    first = std::min(first, offset);
    last = std::max(last, offset);
  }
  return last - first <= MaxSpreadRays;
}

std::optional<ImagePoint> ForearmSearch::FindArmSide(const Probe& probe, ImagePoint side) const {
  const int halfWidth = static_cast<int>(ArmHalfWidthMm / m_fPixelMm);
  for (int s = 1; s <= halfWidth + 1; ++s) {
    const ImagePoint p = probe.point + side * static_cast<float>(s);
    const int depth = DepthAt(m_frame, p);
    if (depth == 0 || depth > probe.depth + SideJumpMm) return p;
  }
  return std::nullopt;
}

// Follows the arm to its far end and answers the hand there.
std::optional<XnPoint3D> ForearmSearch::RelocateAlongArm(int arm) const {
  constexpr float MaxLimbMm = 500.0f;
  constexpr float HandFromEndMm = 100.0f;
  constexpr float MaxHandRadiusMm = 200.0f;

  const ImagePoint ray = HandRayDirections()[arm];
  const std::optional<ImagePoint> oneSide = FindArmSide(m_probes[arm], {-ray.y, ray.x});
  const std::optional<ImagePoint> otherSide = FindArmSide(m_probes[arm], {ray.y, -ray.x});
  if (!oneSide || !otherSide) return std::nullopt;

  const ImagePoint alongLimb = Normalized((*oneSide + *otherSide) * 0.5f - m_center);
  const std::optional<ImagePoint> end =
      FindEdge(m_frame, m_center, alongLimb, DepthAt(m_frame, m_center), MaxLimbMm / m_fPixelMm);
  if (!end) return std::nullopt;
  const ImagePoint hand = *end - alongLimb * (HandFromEndMm / m_fPixelMm);
  const int depth = DepthAt(m_frame, hand);
  if (depth == 0) return std::nullopt;

  const float radius = m_frame.converter->LengthToPixels(static_cast<float>(depth), MaxHandRadiusMm);
  for (int i = arm - HandRayCount / 4; i <= arm + HandRayCount / 4; ++i)
    if (!FindEdge(m_frame, hand, HandRayDirections()[Wrapped(i)], depth, radius)) return std::nullopt;
  return ToWorld(m_frame, hand, depth);
}

}  // namespace

std::optional<XnPoint3D> HandSegmenter::Track(const ZoDepthMapContainer& frame, const ZorHandPartition* partition,
                                              const XnPoint3D& position, uint32_t handId) {
  constexpr float AnchorDistanceMm = 300.0f;
  // The hand has turned as if it hung on a stick that was held behind it.
  if (m_lastPosition) TurnDirection(Normalize3(position - (*m_lastPosition - m_direction * AnchorDistanceMm)));

  const std::optional<Arm> arm = FindArmDirection(frame, partition, position, handId);
  if (arm) {
    XnVector3D found = arm->direction;
    if (found.Z > 0) found = Normalize3({found.X, found.Y, 0});
    if (arm->hand || !m_lastPosition)
      m_direction = found;
    else
      TurnDirection(found);
  }
  m_lastPosition = arm && arm->hand ? *arm->hand : position;
  return arm ? arm->hand : std::nullopt;
}

// Turns by half of the angle to the target, but by no more than 30 degrees.
void HandSegmenter::TurnDirection(const XnVector3D& target) {
  constexpr float MaxTurnRad = std::numbers::pi_v<float> / 6;
  XnVector3D axis = Cross(m_direction, target);
  if (Length(axis) < 1e-8f) axis = Perpendicular(m_direction);
  const float angle = std::min(ClampedAcos(Dot(m_direction, target)) * 0.5f, MaxTurnRad);
  m_direction = RotateAboutAxis(m_direction, Normalize3(axis), angle);
}

std::optional<HandSegmenter::Arm> HandSegmenter::FindArmDirection(const ZoDepthMapContainer& frame,
                                                                  const ZorHandPartition* partition,
                                                                  const XnPoint3D& position, uint32_t handId) {
  if (!(position.Z > 0)) return std::nullopt;
  ForearmSearch search(frame, position);
  search.FindProbes(partition, handId);
  search.WalkToProbes();
  const int arm = search.NearestArm();
  if (arm < 0 || !search.HasContinuousPath(arm) || !search.IsNarrow(arm)) return std::nullopt;

  const Probe& probe = search[arm];
  if (static_cast<float>(probe.depth) > position.Z + BehindHandMm) return Arm{-Normalize3(position), std::nullopt};

  const XnVector3D direction = Normalize3(position - ToWorld(frame, probe.point, probe.depth));
  static const float Downward = -std::sin(20 * std::numbers::pi_v<float> / 180);
  if (probe.isContinuous && direction.Z >= 0 && direction.Y < Downward)
    if (const std::optional<XnPoint3D> end = search.RelocateAlongArm(arm)) return Arm{Normalize3(*end - position), end};
  return Arm{direction, std::nullopt};
}
