#include "Research/NewFeatureExtraction/BodyParts/PartialPoses.h"

#include <limits>

namespace {

constexpr int UsualPoseCount = 16;
constexpr float SameHeadSquaredMm = 110 * 110;

// Of two heads at one place the tracked one stays, unless it is only a guess and the other one was seen.
class HeadMerger {
public:
  HeadMerger(std::span<const HeadCandidate> heads, const TrackedHead& trackedHead) {
    if (!trackedHead.valid) return;
    const HeadCandidate& tracked = trackedHead.candidate;
    for (const HeadCandidate& head : heads) {
      if (head.m_nSource == CandidateSource::Tracker) continue;
      if (SquaredDistance3(head.m_position, tracked.m_position) > SameHeadSquaredMm) continue;
      if (tracked.m_fConfidence == 0 && head.m_fConfidence > 0)
        m_bKeepTracked = false;
      else
        m_pDuplicate = &head;
    }
  }

  bool Keeps(const HeadCandidate& head) const {
    return head.m_nSource == CandidateSource::Tracker ? m_bKeepTracked : &head != m_pDuplicate;
  }

private:
  bool m_bKeepTracked = true;
  const HeadCandidate* m_pDuplicate = nullptr;  // only the last of several
};

// The head nearest to its place above the torso or, when none is near, an assumed one there.
HeadCandidate HeadAbove(const TrackerFrame& frame, const Frame3D& torso, std::span<const HeadCandidate> heads) {
  const BodyParameters& body = frame.body;
  const XnPoint3D expected = HeadAboveTorso(torso, body);
  const HeadCandidate* nearest = nullptr;
  float least = std::numeric_limits<float>::max();
  for (const HeadCandidate& head : heads) {
    const float squaredDistance = SquaredDistance3(head.Center(body.headSurfaceOffset), expected);
    if (squaredDistance < least) {
      nearest = &head;
      least = squaredDistance;
    }
  }
  if (nearest && least <= body.headHeight * body.headHeight) return *nearest;

  HeadCandidate assumed;
  assumed.m_nSource = CandidateSource::Assumed;
  assumed.m_position = HeadSurfaceAboveTorso(torso, body);
  if (expected.Z > 0)
    assumed.m_fRadius = frame.store.Converter(TrackedHead::Resolution).LengthToPixels(expected.Z, body.headHeight / 2);
  return assumed;
}

// A fitted torso knows better than the head, and so does one that is only held for want of another.
bool FollowsHead(const TorsoCandidate& torso) {
  return torso.m_nSource != CandidateSource::TorsoFitting && torso.m_nSource != CandidateSource::UpsideDownTorso &&
         !(torso.m_nSource == CandidateSource::Assumed && torso.m_fConfidence == 0);
}

// The torso, turned and moved within its own plane until the head stands above it.
Frame3D AlignedWithHead(const Frame3D& torso, const XnPoint3D& head, const BodyParameters& body) {
  const XnVector3D back = torso.Axis(2), toHead = head - torso.origin;
  const XnVector3D inPlane = toHead - back * Dot(back, toHead);
  const XnVector3D up = Normalize3(inPlane);
  return {torso.origin + inPlane - up * body.TorsoToHeadDistance(), FromColumns(Cross(up, back), up, back)};
}

PartialPose MakePartialPose(const TorsoCandidate& torso, const HeadCandidate& head, const BodyParameters& body) {
  SkeletonPose pose;
  pose.hasHead = pose.hasTorso = true;
  pose.head = head.Center(body.headSurfaceOffset);
  pose.headConfidence = head.m_fConfidence;
  pose.torso = FollowsHead(torso) ? AlignedWithHead(torso.m_frame, pose.head, body) : torso.m_frame;
  pose.torsoConfidence = torso.m_fConfidence;
  pose.PlaceShouldersAndHips(body);
  pose.UpdateFixedPoint();
  return {pose, torso, head};
}

}  // namespace

PartialPoses::PartialPoses() {
  m_poses.reserve(UsualPoseCount);
}

std::span<const PartialPose> PartialPoses::Update(const TrackerFrame& frame, std::span<const TorsoCandidate> torsos,
                                                  std::span<const HeadCandidate> heads,
                                                  const TrackedHead& trackedHead) {
  m_poses.clear();
  const HeadMerger merger(heads, trackedHead);
  for (const TorsoCandidate& torso : torsos) {
    if (torso.m_nSource == CandidateSource::UpsideDownTorso) {
      m_poses.push_back(MakePartialPose(torso, HeadAbove(frame, torso.m_frame, heads), frame.body));
      continue;
    }
    for (const HeadCandidate& head : heads)
      if (merger.Keeps(head)) m_poses.push_back(MakePartialPose(torso, head, frame.body));
  }
  return m_poses;
}
