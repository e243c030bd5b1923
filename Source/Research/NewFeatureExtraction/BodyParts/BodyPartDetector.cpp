/*
 * Adds the heads, hands and feet found in one frame to lists that may already hold tracked ones.
 * Unless IsDue says no, Update puts each extreme point through the head and hand tests and makes
 * feet from what the medial axis offers. AddHead, AddHand and AddFoot compare a find with the list
 * so far, so earlier entries decide what is still added. Nothing is remembered from frame to
 * frame.
 */
#include "Research/NewFeatureExtraction/BodyParts/BodyPartDetector.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/BodyParts/HandCheck.h"
#include "Research/NewFeatureExtraction/BodyParts/HeadCheck.h"
#include "Research/NewFeatureExtraction/BodyParts/LimbGeometry.h"
#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"

void BodyPartDetector::Update(const TrackerFrame& frame, const DetectionGate& gate, const MedialAxisResult& medialAxis,
                              const HandFilterResult& narrowParts, BodyPartCandidates& candidates) const {
  // Comes first, so that a frame that isn't due leaves the lists as they were.
  if (!IsDue(frame.id, gate)) return;
  FindHeadsAndHands(frame, m_candidateSettings.useMedialAxisForExtremes ? medialAxis.extremePoints : narrowParts.tips,
                    candidates);
  if (m_candidateSettings.addMedialAxisFootCandidates2)
    for (const MedialAxisFootCandidate& foot : medialAxis.feet)
      AddFoot(foot, frame.body.lowerLegLength, candidates.feet);
}

// Before calibration, only the learned search stops detection. Afterwards each frame is due until
// a pose is chosen, then those whose number the rate divides: with 3, frame 2 is left out and
// frame 3 is not. The rate must not be 0.
bool BodyPartDetector::IsDue(uint32_t frameId, const DetectionGate& gate) const {
  if (!gate.isCalibrated) return !gate.inLearnedSearch;
  return !gate.hasChosenPose || static_cast<int32_t>(frameId) % m_candidateSettings.BodyPartDetectionRate == 0;
}

void BodyPartDetector::FindHeadsAndHands(const TrackerFrame& frame, const std::vector<XnPoint3D>& extremePoints,
                                         BodyPartCandidates& candidates) const {
  const DetectorView view = DetectorView::Of(frame, m_nResolution);
  for (size_t i = 0; i < extremePoints.size(); ++i) {
    TrackerDebugLog::Line("extreme point ", i, ' ', extremePoints[i]);
    const std::optional<ExtremePointInfo> blob = AnalyseExtremePoint(m_settings, view, extremePoints[i]);
    if (!blob) continue;
    // Y grows upwards, so a head lies no lower than the center of mass. The hand test follows in
    // either case, and one blob can become both head and hand.
    if (blob->ellipseCenter.Y >= frame.user.com.Y)
      if (const auto head = DetectHead(m_settings, view, frame.body, *blob)) AddHead(*head, candidates.heads);
    if (const auto hand = DetectHand(m_settings, view, frame.body, *blob))
      AddHand(*hand, frame.body.lowerArmLength, candidates.hands);
  }
}

void BodyPartDetector::AddHead(const HeadCandidate& head, std::vector<HeadCandidate>& heads) const {
  // A tracked head keeps a detected neighbour out only with a confidence of 1 and if similar ones
  // aren't allowed. Other listed heads do so whatever their confidence.
  const auto makesNeedless = [&](const HeadCandidate& listed) {
    const bool isSure = listed.m_fConfidence == 1 && !m_candidateSettings.allowSimilarCandidatesToTrackedOnes;
    return (listed.m_nSource != CandidateSource::Tracker || isSure) &&
           SquaredDistance3(head.m_position, listed.m_position) < m_candidateSettings.SameHeadDistanceSquared();
  };
  if (std::ranges::none_of(heads, makesNeedless)) heads.push_back(head);
}

void BodyPartDetector::AddHand(const HandCandidate& hand, float lowerArmLength,
                               std::vector<HandCandidate>& hands) const {
  const float limit = m_candidateSettings.SameHandDistanceSquared();
  // Hands at one place with opposite directions are different: with forearms of 300 mm their
  // elbows are 600 mm apart.
  const XnPoint3D elbow = MiddleJointOf(hand, lowerArmLength);
  const auto isSame = [&](const HandCandidate& listed) {
    return SquaredDistance3(hand.m_position, listed.m_position) < limit &&
           SquaredDistance3(elbow, MiddleJointOf(listed, lowerArmLength)) < limit;
  };
  if (m_candidateSettings.allowSimilarCandidates || std::ranges::none_of(hands, isSame)) hands.push_back(hand);
}

void BodyPartDetector::AddFoot(const MedialAxisFootCandidate& found, float lowerLegLength,
                               std::vector<FootCandidate>& feet) const {
  FootCandidate foot;
  foot.m_nSource = CandidateSource::MedialAxis;
  foot.m_fConfidence = 1;
  foot.m_position = found.foot;
  foot.m_direction = found.axis;
  const XnPoint3D knee = MiddleJointOf(foot, lowerLegLength);
  // The foot alone isn't enough: one at Z 600 with direction (0, 0, 1) has its knee nearer to the
  // camera by the whole lower leg.
  if (foot.m_position.Z < MinLegDepthMm || knee.Z < MinLegDepthMm) return;

  const auto isSame = [&](const FootCandidate& listed) {
    return IsSameLegCandidate(foot.m_position, knee, listed.m_position, MiddleJointOf(listed, lowerLegLength),
                              m_candidateSettings.SameFootDistanceSquared());
  };
  if (m_candidateSettings.allowSimilarCandidates || std::ranges::none_of(feet, isSame)) feet.push_back(foot);
}
