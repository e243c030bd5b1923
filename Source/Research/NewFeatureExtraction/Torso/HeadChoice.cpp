#include "Research/NewFeatureExtraction/Torso/HeadChoice.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"

namespace {

// Scores of the tracked head.
constexpr float SureScore = 1;
constexpr float UnplacedScore = 0.92f;
constexpr float NearHandScore = 0.6f;
constexpr float DoubtfulScore = 0.5f;  // a fallback, or it lies on an arm
constexpr float OffUserScore = 0.3f;

// Scores of a detected head.
constexpr float DetectedScore = 0.9f;
constexpr float DetectedOnArmScore = 0.4f;
constexpr float ElongatedScore = 0.35f;

constexpr float MaxElongation = 2.1f;
constexpr float OnSurfaceMm = 40;

struct ScoredHead {
  float score = 0;
  XnPoint3D center{0, 0, 0};
};

XnPoint3D CenterOf(const HeadCandidate& head, const BodyParameters& body) {
  return head.m_position + XnVector3D{0, 0, body.headSurfaceOffset};
}

// Whether the surface that this pixel shows is the head's, and is labelled as an arm.
bool LiesOnArm(const BodyLabels& labels, const MultiResLevel& level, Pixel pixel, float headDepth) {
  const int depth = level.depth(pixel.x, pixel.y);
  if (!labels.IsValid() || depth == 0 || std::abs(static_cast<float>(depth) - headDepth) > OnSurfaceMm) return false;
  const int labelsWidth = ResolutionWidths[labels.coarse.resolution], width = level.depth.Width();
  return IsArmLabel(labels.coarse.At(pixel.x * labelsWidth / width, pixel.y * labelsWidth / width));
}

float ScoreTrackedHead(const TorsoFittingInput& input, float minHandDistanceSquared) {
  if (!input.trackedHead.valid) return 0;
  const HeadCandidate& head = input.trackedHead.candidate;
  if (head.m_placement == HeadPlacement::None) return UnplacedScore;

  const MultiResLevel& level = input.frame.levels[std::min(input.frame.workLevel, QQVGA)];
  const Pixel pixel = level.converter->ProjectTruncated(head.m_position);
  if (level.labels.ValueOrZero(pixel.x, pixel.y) != input.frame.user.id) return OffUserScore;
  if (head.m_placement != HeadPlacement::Tracked || LiesOnArm(input.labels, level, pixel, head.m_position.Z))
    return DoubtfulScore;

  const auto isNearHead = [&](const TrackedArm& arm) {
    return arm.IsOffered() && SquaredDistance3(arm.end, head.m_position) < minHandDistanceSquared;
  };
  return std::ranges::any_of(input.arms, isNearHead) ? NearHandScore : SureScore;
}

template <class SourceTest>
const HeadCandidate* NearestHead(const TorsoFittingInput& input, const XnPoint3D& expected, SourceTest isWanted) {
  const HeadCandidate* nearest = nullptr;
  float least = std::numeric_limits<float>::max();
  for (const HeadCandidate& head : input.candidates.heads) {
    const float squaredDistance = SquaredDistance3(CenterOf(head, input.frame.body), expected);
    if (isWanted(head.m_nSource) && squaredDistance < least) nearest = &head, least = squaredDistance;
  }
  return nearest;
}

ScoredHead ScoreDetectedHead(const TorsoFittingInput& input, const XnPoint3D& expected) {
  const HeadCandidate* head =
      NearestHead(input, expected, [](CandidateSource source) { return source != CandidateSource::Tracker; });
  if (!head || !input.labels.IsValid()) return {};

  const XnPoint3D center = CenterOf(*head, input.frame.body);
  const auto [smaller, larger] = std::minmax(head->m_ellipse.majorRadius, head->m_ellipse.minorRadius);
  if (larger > MaxElongation * smaller) return {ElongatedScore, center};
  const BodyLabelMap& labels = input.labels.coarse;
  const Pixel pixel = input.frame.levels[labels.resolution].converter->ProjectTruncated(head->m_position);
  return {IsArmLabel(labels.At(pixel.x, pixel.y)) ? DetectedOnArmScore : DetectedScore, center};
}

}  // namespace

HeadChoice ChooseBestHead(const TorsoFittingInput& input, const Frame3D& torso, float minHandDistanceSquared) {
  using enum HeadChoice::Evidence;
  const BodyParameters& body = input.frame.body;
  const XnPoint3D expected = HeadAboveTorso(torso, body);
  const auto isLearned = [](CandidateSource source) { return source == CandidateSource::LearnedSearch; };
  if (const HeadCandidate* learned = NearestHead(input, expected, isLearned))
    return {CenterOf(*learned, body), Certain};

  const float trackedScore = ScoreTrackedHead(input, minHandDistanceSquared);
  const ScoredHead detected = ScoreDetectedHead(input, expected);
  TrackerDebugLog::Line("ChooseBestHead: ", trackedScore, "  ", detected.score);
  if (trackedScore > detected.score) {
    const XnPoint3D center = CenterOf(input.trackedHead.candidate, body);
    TrackerDebugLog::Line("ChooseBestHead A ", center);
    return {center, trackedScore == SureScore ? Certain : Uncertain};
  }
  if (detected.score > 0) {
    TrackerDebugLog::Line("ChooseBestHead B ", detected.center);
    return {detected.center, Uncertain};
  }
  TrackerDebugLog::Line("ChooseBestHead C ", expected);
  return {expected, None};
}
