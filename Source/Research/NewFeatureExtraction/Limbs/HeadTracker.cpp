/*
 * Carries the last head into the new frame by repeated fits: rays from the estimated center find
 * the outline, an ellipse through their ends gives a new center, and a walk over the depth map
 * gives its depth. Update takes the result of Follow, or else a head placed above the torso. A
 * failure sets flags in the shared visibility that keep Follow from trying again while they are
 * set. It also makes later searches tolerate a start that floats before the face.
 */
#include "Research/NewFeatureExtraction/Limbs/HeadTracker.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Limbs/HeadRays.h"
#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"

namespace {

constexpr int SurfaceToleranceMm = 40;
// This is more than the gap below, so an estimate that was put behind an arm is not moved again
// while the depth seen there stays the same.
constexpr int HeadBehindArmMm = 90;
constexpr int MinGapBehindArmMm = 80;

constexpr float MinRayLengthMm = 25;
constexpr float RayLengthInRadii = 1.3f;
constexpr int RayLengthInLeastLengths = 3;
constexpr int MinMotionSteps = 3;
constexpr int MinRaySteps = 10;
constexpr int MaxRaySteps = 1000;  // longer than any ray in the picture

// Where the head is taken to be, from one step of the fit to the next.
struct HeadEstimate {
  ImagePoint center;
  float depth = 0;
  Ellipse2D outline;  // before the first fit, only its larger radius

  XnPoint3D ToWorld(const WorldPointConverter& converter) const {
    return converter.ProjectiveToRealWorld(center.x, center.y, depth);
  }
};

// Lengths in pixels grow without limit as the depth nears zero; the clamp keeps the walks finite.
int ToSteps(float pixels) {
  return std::clamp(Truncate(pixels), 0, MaxRaySteps);
}

// One frame, as the steps of the fit read it.
struct HeadSearch {
  const WorldPointConverter& converter;
  UserPixelTest picture;
  Rect2D bounds;
  const BodyParameters& body;
  const BodyLabelMap& labels;
  const PerSide<LimbOrigin>& armOrigins;
  bool hasGuessed;  // some head before was a guess, which may float before the face
  bool cutByTop;

  // One pass of the fit. The head comes by value because FindSurfaceDepth may correct its depth,
  // and it has to run first: the lengths and size limits below are scaled by that depth.
  std::optional<HeadEstimate> Step(HeadEstimate head, int extraSteps) const {
    const int surfaceDepth = FindSurfaceDepth(head);
    const int least = ToSteps(converter.LengthToPixels(head.depth, MinRayLengthMm));
    // With a least length of 4 and a radius of 20 pixels this is max(12, 26) = 26, and 29 with 3
    // extra steps.
    const int inner =
        std::max(RayLengthInLeastLengths * least, ToSteps(RayLengthInRadii * head.outline.majorRadius)) + extraSteps;
    const HeadRays rays =
        CastHeadRays(picture, bounds, head.center, surfaceDepth, {least, inner, std::max(inner, MinRaySteps)});
    // More than 16 of the 32 rays missing in a row leave too short an arc to trust where the
    // picture cuts the head.
    if (cutByTop && LongestGap(rays) > HeadRayCount / 2) return std::nullopt;

    const std::optional<Ellipse2D> outline = FitHeadEllipse(rays);
    // The limits are in mm, so they are turned into pixels at the depth of the head, after any
    // correction for an arm.
    if (!outline || outline->majorRadius < converter.LengthToPixels(head.depth, body.minHeadRadius) ||
        outline->majorRadius > converter.LengthToPixels(head.depth, body.maxHeadRadius))
      return std::nullopt;

    const std::optional<int> depth = EstimateCenterDepth(picture.depth, head.center, surfaceDepth, outline->center,
                                                         ToSteps(RayLengthInRadii * outline->majorRadius), rays);
    // The next pass scales lengths by this depth, so it must be positive.
    if (!depth || *depth <= 0) return std::nullopt;
    return HeadEstimate{outline->center, static_cast<float>(*depth), *outline};
  }

  // The depth from which the rays start. An arm before the face pushes the estimate itself back.
  int FindSurfaceDepth(HeadEstimate& head) const {
    // After a guess, an estimate of 1950 over a seen depth of 2000 is more than 40 mm too near and
    // becomes 2000. Over a tracked arm at 1900, an estimate of 1900 becomes 1990, while one of
    // 1980 or more stays. The arm case also changes the head itself, the other just the returned
    // start.
    const Pixel pixel = Truncate(head.center);
    const int seen = picture.depth.ValueOrZero(pixel.x, pixel.y);
    int depth = Truncate(head.depth);
    if (hasGuessed && depth < seen - SurfaceToleranceMm && picture.Contains(pixel)) depth = seen;
    if (IsArmOverHead(pixel) && depth - seen < MinGapBehindArmMm) {
      depth = seen + HeadBehindArmMm;
      head.depth = static_cast<float>(depth);
    }
    return depth;
  }

  // Only the labels of an arm that was tracked are trusted.
  bool IsArmOverHead(Pixel pixel) const {
    const BodyLabel label = labels.At(pixel, TrackedHead::Resolution);
    // The label has to be known as an arm's before its side is used as an index.
    return IsArmLabel(label) && armOrigins[SideOfLabel(label)].fromTracker;
  }
};

// The old head, where the torso suggests it.
HeadCandidate GuessHead(const PoseCandidate& previous, const BodyParameters& body) {
  // The copy keeps the old ellipse and radius, so a later fit still has a size to start from.
  HeadCandidate head = previous.head;
  head.m_nSource = CandidateSource::Tracker;
  head.m_nPlacement = HeadPlacement::Fallback;
  head.m_fConfidence = 0;
  head.m_position = HeadSurfaceAboveTorso(previous.pose.torso, body);
  return head;
}

}  // namespace

TrackedHead HeadTracker::Update(const TrackerFrame& frame, const PoseCandidate& previous, const MotionModel& motion,
                                const BodyLabels& labels, HeadVisibility& visibility,
                                std::vector<HeadCandidate>& heads) {
  const std::optional<HeadCandidate> followed = Follow(frame, previous, motion, labels, visibility);
  if (followed) {
    TrackerDebugLog::Line("head tracked at ", followed->m_position);
  } else {
    // Follow has read these flags already, so they take effect from the next call on.
    visibility.lostAfterCut |= visibility.cutByTop;
    visibility.lost = true;
    m_bHasGuessed = true;
  }

  // Validity depends on the setting and not on the fit: a guess is offered like a tracked head,
  // with confidence 0.
  const TrackedHead head{m_bUseTrackedCandidates, followed ? *followed : GuessHead(previous, frame.body)};
  if (head.valid) heads.push_back(head.candidate);
  return head;
}

std::optional<HeadCandidate> HeadTracker::Follow(const TrackerFrame& frame, const PoseCandidate& previous,
                                                 const MotionModel& motion, const BodyLabels& labels,
                                                 const HeadVisibility& visibility) const {
  // Once lost, the head has to be detected anew: a fit might be of anything round.
  if (m_settings.maxIterations > 0 && (visibility.lostAfterCut || visibility.lost)) return std::nullopt;
  const MultiResLevel& level = frame.levels[TrackedHead::Resolution];
  const XnPoint3D& before = previous.head.m_position;
  const XnVector3D movement = motion.head.segment.end - motion.head.segment.start;
  // Both the old depth and the moved one must lie before the camera, as the first is projected and
  // the second scales the first pass.
  if (!level.converter || before.Z <= 0 || before.Z + movement.Z <= 0) return std::nullopt;

  const WorldPointConverter& converter = *level.converter;
  const int topRow = std::max(frame.store.GetResolutionEntry(TrackedHead::Resolution).minY, 1);
  // The labels come from the coarser of the two levels, while the depth keeps the resolution of
  // the head.
  const ConstMap userLabels = frame.levels[std::min(frame.workLevel, TrackedHead::Resolution)].labels;
  const HeadSearch search{.converter = converter,
                          .picture = {userLabels, level.depth, frame.user.id},
                          .bounds = {1, topRow, level.depth.Width() - 1, level.depth.Height() - 1},
                          .body = frame.body,
                          .labels = labels.coarse,
                          .armOrigins = previous.armOrigins,
                          .hasGuessed = m_bHasGuessed,
                          .cutByTop = visibility.cutByTop};
  // The old depth scales the motion to pixels, with at least 3 steps even for a head at rest.
  const int motionSteps = std::max(ToSteps(converter.LengthToPixels(before.Z, Length(movement))), MinMotionSteps);

  // The center starts at the old pixel and only the depth takes the motion; the longer rays of the
  // first pass make up for the shift in the picture.
  HeadEstimate head{converter.Project(before), before.Z + movement.Z, previous.head.m_ellipse};
  head.outline.majorRadius = previous.head.m_fRadius;
  // A single failed pass loses the head. Running out of passes does not: the last estimate then
  // counts as tracked. With no passes at all, the head is the old one at its moved depth.
  for (int i = 0; i < m_settings.maxIterations; ++i) {
    const std::optional<HeadEstimate> next = search.Step(head, i == 0 ? motionSteps : 0);
    if (!next) return std::nullopt;
    const float moved = Distance3(next->ToWorld(converter), head.ToWorld(converter));
    head = *next;
    if (moved <= m_settings.distanceThresholdRW) break;
  }
  return HeadCandidate{{.m_nSource = CandidateSource::Tracker, .m_fConfidence = 1},
                       HeadPlacement::Tracked,
                       head.ToWorld(converter),
                       head.outline,
                       head.outline.majorRadius};
}
