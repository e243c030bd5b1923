/*
 * Collects the torsos that may be used for a frame, each with its source and confidence. Update
 * first gathers the upright choices from the fit, the previous pose and the detector, then appends
 * turned copies of those that point the wrong way. The returned span views the member vector,
 * which the next call refills.
 */
#include "Research/NewFeatureExtraction/BodyParts/TorsoCandidates.h"

namespace {

constexpr int MostTorsos = 12;  // three, each turned round in both ways
constexpr int UpAxis = 1, BackAxis = 2;
constexpr float ReversedCosine = -0.70710677f;  // within 45 degrees of the opposite direction

constexpr float HeldBackConfidence = 0.5f;
constexpr float MirroredConfidence = 0.5f;
constexpr float UpsideDownConfidence = 0.75f;

}  // namespace

TorsoCandidates::TorsoCandidates(const TorsoCandidateSettings& settings) : m_settings(settings) {
  m_torsos.reserve(MostTorsos);
}

std::span<const TorsoCandidate> TorsoCandidates::Update(const FittedTorso& fitted, const Frame3D& detected,
                                                        const std::optional<PoseCandidate>& previous,
                                                        const MotionModel& motion) {
  m_torsos.clear();
  const bool useFitted = fitted && m_settings.addTorsoCandidateFromFitting;
  if (useFitted) m_torsos.push_back(*fitted);
  // A fit within the rotation limit makes the previous torso needless. Testing useFitted first
  // keeps an empty fit from being dereferenced.
  if (previous && !(useFitted && motion.IsRotationWithinLimit(fitted->m_frame)))
    m_torsos.push_back(
        MakeTorsoCandidate(previous->pose.torso, CandidateSource::Assumed, useFitted ? HeldBackConfidence : 0));
  if ((!useFitted || m_settings.alwaysUseTorsoDetectorCandidate) && detected.origin != XnPoint3D{0, 0, 0})
    m_torsos.push_back(MakeTorsoCandidate(detected, CandidateSource::TorsoDetector, 1));

  // The second call also sees the copies made by the first, so one torso can become four.
  if (m_settings.backfacingTorsoFix) AddTurnedRound(BackAxis, CandidateSource::MirroredTorso, MirroredConfidence);
  if (m_settings.upsidedownTorsoFix) AddTurnedRound(UpAxis, CandidateSource::UpsideDownTorso, UpsideDownConfidence);
  return m_torsos;
}

// Adds a copy of each torso whose axis points against the world's, with half a turn that reverses that axis and the
// sides.
void TorsoCandidates::AddTurnedRound(int wrongAxis, CandidateSource source, float confidence) {
  // The count is taken before the loop, so the copies appended here are not turned again.
  for (size_t i = 0, count = m_torsos.size(); i < count; ++i) {
    const Frame3D frame = m_torsos[i].m_frame;
    if (Dot(frame.Axis(wrongAxis), GetColumn(IdentityMatrix3x3, wrongAxis)) >= ReversedCosine) continue;
    const auto turned = [&](int axis) { return axis == wrongAxis ? -frame.Axis(axis) : frame.Axis(axis); };
    // Two axes are negated, never one or three, so the result stays a rotation with determinant 1.
    const XnMatrix3X3 orientation = FromColumns(-frame.Axis(0), turned(UpAxis), turned(BackAxis));
    m_torsos.push_back(MakeTorsoCandidate({frame.origin, orientation}, source, confidence));
  }
}
