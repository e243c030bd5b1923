/*
 * Judges crossed forearms from half a second of joint positions rather than from one frame. Update
 * adds a confident frame to the four tracks, and IsHandsCrossed then compares their averages,
 * provided that they are steady. A frame with a doubtful joint adds no points.
 */
#include "UlvBody/UlvCrossHandsTracks.h"

#include <algorithm>

namespace {

constexpr float DoubtfulConfidence = 0.5f;
constexpr int MinPoints = 3;
constexpr float MaxDeviationMm = 50;

bool IsSteady(const UlvTimedPointsCollector& track) {
  if (track.Count() < MinPoints) return false;
  // The worst axis decides, and exactly 50 mm still counts as steady.
  const XnVector3D deviation = track.GetStandardDeviation();
  return std::max({deviation.X, deviation.Y, deviation.Z}) <= MaxDeviationMm;
}

}  // namespace

UlvCrossHandsTracks::Verdict UlvCrossHandsTracks::Update(const Joints& joints, XnUInt64 time) {
  if (std::ranges::any_of(joints, [](const auto& joint) { return joint.fConfidence <= DoubtfulConfidence; })) {
    // The tracks get their points together, so the left hand's count stands for the others. While
    // it still has three recent points the answer is Unsure, after that NotCrossed.
    m_tracks[LeftHand].RemoveOlderThan(time);
    return m_tracks[LeftHand].Count() < MinPoints ? Verdict::NotCrossed : Verdict::Unsure;
  }
  for (int joint = 0; joint < JointCount; ++joint)
    m_tracks[joint].AddPoint(joints[joint].position, time);
  return IsHandsCrossed() ? Verdict::Crossed : Verdict::NotCrossed;
}

void UlvCrossHandsTracks::Clear() {
  for (Track& track : m_tracks)
    track.Clear();
}

// The hands lie the other way round than the elbows, each above the other arm's elbow.
bool UlvCrossHandsTracks::IsHandsCrossed() const {
  if (!std::ranges::all_of(m_tracks, IsSteady)) return false;
  const XnPoint3D leftHand = m_tracks[LeftHand].GetAveragePoint(), rightHand = m_tracks[RightHand].GetAveragePoint();
  const XnPoint3D leftElbow = m_tracks[LeftElbow].GetAveragePoint(),
                  rightElbow = m_tracks[RightElbow].GetAveragePoint();
  return leftHand.X > rightHand.X && rightElbow.X > leftElbow.X && rightHand.Y > leftElbow.Y &&
         leftHand.Y > rightElbow.Y;
}
