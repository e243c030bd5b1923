#pragma once

#include <iosfwd>

#include "Research/NewFeatureExtraction/Model/BodyPartCandidates.h"
#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"

// A torso with a head, for which arms and legs are sought. The pose has its shoulders and hips.
struct PartialPose {
  SkeletonPose pose;
  TorsoCandidate torso;  // as it was found, before it was turned towards the head
  HeadCandidate head;

  bool IsTorsoTrusted() const { return torso.m_nSource == CandidateSource::TorsoFitting; }
  // Left and right are exchanged against the tracked limbs.
  bool IsMirrored() const { return torso.m_nSource == CandidateSource::MirroredTorso; }
};

// Where a limb of a pose candidate came from.
struct LimbOrigin {
  bool fromTracker = false;  // of its own side
  CandidateSource source = CandidateSource::None;
};

// One guess of the whole body in this frame.
struct PoseCandidate {
  SkeletonPose pose;
  bool valid = false;  // only valid ones are scored and chosen

  bool trustedTorso = false;  // it was fitted, not guessed
  bool mirrored = false;      // the torso was turned back to front
  bool legsCrossed = false;
  bool legRaised = false;  // one foot is well above the other
  HeadCandidate head;
  PerSide<LimbOrigin> armOrigins;
  PerSide<LimbOrigin> legOrigins;
};

// A line for each limb: who found it, and its middle and end joint with their confidences.
std::ostream& operator<<(std::ostream& stream, const PoseCandidate& candidate);
