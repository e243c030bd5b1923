#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Model/BodyPartCandidates.h"

// Where the torso's model lies in this frame: by the fitting, or else by the calibration that has just ended or the
// learned search. Every frame begins without one.
using FittedTorso = std::optional<TorsoCandidate>;

inline TorsoCandidate MakeTorsoCandidate(const Frame3D& frame, CandidateSource source, float confidence) {
  TorsoCandidate candidate;
  candidate.m_nSource = source;
  candidate.m_fConfidence = confidence;
  candidate.m_frame = frame;
  return candidate;
}
