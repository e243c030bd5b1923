/*
 * Picks the head for the torso's fit from three sources. A head of the learned search wins
 * outright; otherwise the tracked head and the nearest detected one each get a score, and the
 * higher one is taken. The scores are only ranks, so their order across both groups decides every
 * contest. If both are 0, the place above the given torso serves, without evidence.
 */
#include "Research/NewFeatureExtraction/Torso/HeadChoice.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"

namespace {

// Scores of the tracked head.
constexpr float SureScore = 1;
// Just above DetectedScore, so an unplaced tracked head still beats a good detection.
constexpr float UnplacedScore = 0.92f;
constexpr float NearHandScore = 0.6f;
// Loses to a good detection but beats one on an arm or with an elongated ellipse.
constexpr float DoubtfulScore = 0.5f;  // a fallback, or it lies on an arm
// Below every score of a detected head, so this one is taken only where nothing was detected.
constexpr float OffUserScore = 0.3f;

// Scores of a detected head.
constexpr float DetectedScore = 0.9f;
constexpr float DetectedOnArmScore = 0.4f;
constexpr float ElongatedScore = 0.35f;

constexpr float MaxElongation = 2.1f;
constexpr float OnSurfaceMm = 40;

// A score of 0 means that there is no head, and the center then has no meaning.
struct ScoredHead {
  float score = 0;
  XnPoint3D center{0, 0, 0};
};

float ScoreTrackedHead(const TorsoFittingInput& input, float minHandDistanceSquared) {
  if (!input.trackedHead.valid) return 0;
  const HeadCandidate& head = input.trackedHead.candidate;
  if (head.m_nPlacement == HeadPlacement::None) return UnplacedScore;

  const int resolution = std::min(input.frame.workLevel, QQVGA);
  const MultiResLevel& level = input.frame.levels[resolution];
  const Pixel pixel = level.converter->ProjectTruncated(head.m_position);
  // Comes before the test for a fallback, so a fallback beside the user gets the lower score.
  // Outside the picture the label reads as 0.
  if (level.labels.ValueOrZero(pixel.x, pixel.y) != input.frame.user.id) return OffUserScore;
  if (head.m_nPlacement != HeadPlacement::Tracked) return DoubtfulScore;
  const float depth = level.depth(pixel.x, pixel.y);
  const bool isOnSurface = depth != 0 && std::abs(depth - head.m_position.Z) <= OnSurfaceMm;
  // An arm label counts only if the visible surface is at the head's depth; otherwise the arm may
  // just pass in front of it.
  if (isOnSurface && IsArmLabel(input.labels.coarse.At(pixel, resolution))) return DoubtfulScore;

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
    // Measured at the head's center, as "expected" is one, while m_position lies on the surface.
    const float squaredDistance = SquaredDistance3(head.Center(input.frame.body.headSurfaceOffset), expected);
    // At equal distances the first candidate stays.
    if (isWanted(head.m_nSource) && squaredDistance < least) {
      nearest = &head;
      least = squaredDistance;
    }
  }
  return nearest;
}

ScoredHead ScoreDetectedHead(const TorsoFittingInput& input, const XnPoint3D& expected) {
  // The tracker's own candidates are left out, since the tracked head is scored separately and
  // would compete with itself.
  const HeadCandidate* head =
      NearestHead(input, expected, [](CandidateSource source) { return source != CandidateSource::Tracker; });
  if (!head || !input.labels.IsValid()) return {};

  const XnPoint3D center = head->Center(input.frame.body.headSurfaceOffset);
  const auto [smaller, larger] = std::minmax(head->m_ellipse.majorRadius, head->m_ellipse.minorRadius);
  // Radii of 22 and 10 are too elongated, as 22 > 21, while 20 and 10 pass. This precedes the arm
  // test, so an elongated head on an arm gets 0.35.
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
    return {learned->Center(body.headSurfaceOffset), Certain};

  const float trackedScore = ScoreTrackedHead(input, minHandDistanceSquared);
  const ScoredHead detected = ScoreDetectedHead(input, expected);
  TrackerDebugLog::Line("ChooseBestHead: ", trackedScore, "  ", detected.score);
  // Scores of the two groups are equal only when both are 0, and then neither head is taken.
  if (trackedScore > detected.score) {
    const XnPoint3D center = input.trackedHead.candidate.Center(body.headSurfaceOffset);
    TrackerDebugLog::Line("ChooseBestHead A ", center);
    // The exact comparison works because the constant is returned unchanged.
    return {center, trackedScore == SureScore ? Certain : Uncertain};
  }
  if (detected.score > 0) {
    TrackerDebugLog::Line("ChooseBestHead B ", detected.center);
    return {detected.center, Uncertain};
  }
  TrackerDebugLog::Line("ChooseBestHead C ", expected);
  return {expected, None};
}
