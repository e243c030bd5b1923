#include "Research/NewFeatureExtraction/Torso/TorsoFitting.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"
#include "Research/NewFeatureExtraction/Torso/DepthNormals.h"

namespace {

constexpr size_t MinUpperSamples = 13;
constexpr float HandNearTorsoMm = 120;
constexpr float ObstructedConfidence = 0.5f;

std::optional<Frame3D> ChooseInitialPlace(const TorsoFittingInput& input) {
  if (input.previous && input.previous->pose.hasTorso) return input.previous->pose.torso;
  if (input.learnedTorso) return *input.learnedTorso;
  if (input.trackedHead.valid || !input.candidates.heads.empty()) return Frame3D{input.detection.position};
  return std::nullopt;
}

// Too little is seen of somebody who comes out from behind another to tell his front from his back.
std::optional<Frame3D> ChooseInitialFrame(const TorsoFittingInput& input) {
  std::optional<Frame3D> frame = ChooseInitialPlace(input);
  if (frame && input.orientationWhenHidden) frame->orientation = *input.orientationWhenHidden;
  return frame;
}

// False when a hand may lie on the chest or a shoulder, where it would be taken for the torso.
bool CheckHandsClearOfTorso(const TorsoFittingInput& input) {
  if (!input.previous) return true;
  const SkeletonPose& previous = input.previous->pose;
  const float nearHeadSquared = input.frame.body.headHeight * input.frame.body.headHeight;
  const auto distanceFromTorso = [&](const XnPoint3D& hand) {
    return input.model.surface.GetSignedDistance(input.motion.torso.predicted.ToLocal(hand));
  };
  const auto isAway = [&](const HandCandidate& hand) {
    return distanceFromTorso(hand.m_position) > HandNearTorsoMm ||
           SquaredDistance3(hand.m_position, previous.head) > nearHeadSquared;
  };
  const auto wasInTheWay = [&](const LimbPose& arm) {
    return arm.present && distanceFromTorso(arm.end) < HandNearTorsoMm &&
           SquaredDistance3(arm.end, previous.head) < nearHeadSquared;
  };

  if (std::ranges::any_of(previous.arms, wasInTheWay)) return false;
  if (input.candidates.hands.empty()) return std::ranges::all_of(previous.arms, &LimbPose::present);
  return std::ranges::any_of(input.candidates.hands, isAway);
}

void LogResult(const Frame3D& torso) {
  if (!TrackerDebugLog::IsGood()) return;
  TrackerDebugLog::Line("ICP Result:\n");
  TrackerDebugLog::Line("origin = ", torso.origin);
  TrackerDebugLog::Line("orientation = ");
  for (int k = 0; k < 3; ++k) {
    const XnVector3D row = GetRow(torso.orientation, k);
    TrackerDebugLog::Line("\t", row.X, " \t", row.Y, " \t", row.Z, " ");
  }
}

}  // namespace

TorsoFitting::TorsoFitting(const TorsoFittingSettings& settings, const TorsoCandidateSettings& candidateSettings,
                           const ResolutionSettings& resolutions)
    : m_settings(settings),
      m_candidateSettings(candidateSettings),
      m_nResolution(resolutions.handFilterRes),
      m_icp(settings, resolutions) {
  m_wholeSamples.reserve(ReservedSampleCount);
  m_upperSamples.reserve(ReservedSampleCount);
}

void TorsoFitting::FitTorso(const TorsoFittingInput& input, FittedTorso& fitted) {
  if (!m_candidateSettings.addSampledTorsoCandidates && !m_candidateSettings.addTorsoCandidateFromFitting) return;
  const std::optional<Frame3D> initial = ChooseInitialFrame(input);
  if (!initial) return;
  const HeadChoice head = ChooseBestHead(input, *initial, m_candidateSettings.MinLegalHandHeadDistanceSquared());
  TrackerDebugLog::Line("head at ", head.center);
  BuildConstraints(input, head);
  if (!m_candidateSettings.addTorsoCandidateFromFitting) return;

  const bool areHandsClear = CheckHandsClearOfTorso(input);
  const TorsoSampleArea area{input, m_nResolution, *initial, head.center};
  std::optional<Frame3D> torso =
      head.evidence == HeadChoice::Evidence::None ? FitWithoutHead(area) : FitWithHead(area, areHandsClear);
  if (!torso) return;

  torso->orientation = OrthonormalizeFrameAxes(torso->orientation);
  LogResult(*torso);
  fitted = MakeTorsoCandidate(*torso, CandidateSource::TorsoFitting, areHandsClear ? 1 : ObstructedConfidence);
}

void TorsoFitting::BuildConstraints(const TorsoFittingInput& input, const HeadChoice& head) {
  const BodyParameters& body = input.frame.body;
  m_constraints.Clear();
  if (head.evidence == HeadChoice::Evidence::Certain) {
    TrackerDebugLog::Line("Using head constraint at ", head.center);
    const Vector3DFP aboveTorso{0, Truncate(body.TorsoToHeadDistance()), 0};
    if (m_settings.UseHeadConstraint)
      m_constraints.Add({TorsoConstraint::Type::Head, ToFixedPoint(head.center, 0), aboveTorso});
  }
  for (const int side : BothSides) {
    const TrackedArm& arm = input.arms[side];
    if (arm.state == LimbState::Tracked && arm.elbowConstraintActive) AddElbowConstraint(arm, side, body);
  }
}

void TorsoFitting::AddElbowConstraint(const TrackedArm& arm, int side, const BodyParameters& body) {
  TrackerDebugLog::Line("Using ", side == LeftSide ? "L" : "R", " elbow constraint at ", arm.middle);
  if (!m_settings.UseElbowConstraints) return;

  const int32_t halfWidth = Truncate(body.shoulderWidth / 2);
  const Vector3DFP shoulder{side == LeftSide ? -halfWidth : halfWidth, Truncate(body.torsoHeight / 2), 0};
  const int32_t seen = ToFixedPoint(Distance3(arm.middle, arm.root), 0), known = ToFixedPoint(body.upperArmLength, 0);
  TorsoConstraint constraint{TorsoConstraint::Type::Elbow, ToFixedPoint(arm.middle, 0), shoulder, std::min(seen, known),
                             std::max(seen, known)};
  if (m_settings.ElbowConstraintFixedLength)
    constraint.minDistanceMm = constraint.maxDistanceMm = Truncate(body.upperArmLength);
  m_constraints.Add(constraint);
}

// The second step goes by the shoulders, unless hands may hide them.
std::optional<Frame3D> TorsoFitting::FitWithHead(const TorsoSampleArea& area, bool areHandsClear) {
  ComputeDepthMapPointSamples(area, m_settings, m_wholeSamples, m_upperSamples);
  const bool useUpper = areHandsClear && m_upperSamples.size() >= MinUpperSamples;
  ComputeDepthMapNormals(area.Level(), area.input.frame.user.id, m_wholeSamples);
  if (useUpper) ComputeDepthMapNormals(area.Level(), area.input.frame.user.id, m_upperSamples);
  return m_icp.RunStaggeredICP({area.input, area.head, m_constraints}, area.torso,
                               {m_wholeSamples, m_candidateSettings.icpTypeStep1},
                               {useUpper ? m_upperSamples : m_wholeSamples, m_candidateSettings.icpTypeStep2});
}

std::optional<Frame3D> TorsoFitting::FitWithoutHead(const TorsoSampleArea& area) {
  ComputeMaskedDepthSamples(area, m_settings, m_wholeSamples);
  ComputeDepthMapNormals(area.Level(), area.input.frame.user.id, m_wholeSamples);
  return m_icp.RunICP({area.input, area.head, m_constraints}, area.torso,
                      {m_wholeSamples, m_candidateSettings.icpTypeStep1});
}
