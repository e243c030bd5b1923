/*
 * Carries both legs from one frame to the next in two stages. Update copies the previous pose into
 * each leg that is not lost, gathers pixels and edge samples as evidence, looks for foot and knee,
 * fits the thigh and shank lines, and then decides the joints and the state. Once a pose has been
 * chosen, UpdateSideFromPose either refreshes the record or resets and reseeds it, which sets the
 * bend and reliability that the next Update works with. A lost leg is passed over until it is
 * seeded or StartSides is called.
 */
#include "Research/NewFeatureExtraction/Limbs/LegTracker.h"

#include <utility>

#include <utility>

#include "Research/NewFeatureExtraction/Limbs/LegEdges.h"
#include "Research/NewFeatureExtraction/Limbs/LegJoints.h"
#include "SensorUtilities/Reports/Log.h"

namespace {

constexpr float MinJointDepthMm = 300;
constexpr int EnoughLegPixels = 300;
constexpr Pixel SamplingPassOffsets[] = {{1, 0}, {1, 1}, {0, 1}, {0, 0}};

// The limb is a TrackedLimb or a PreviousLimb.
template <class Limb>
bool LiesBeforeCamera(const Limb& limb) {
  // A joint whose depth is NaN fails the comparison too, so such a leg does not count as tracked.
  return limb.root.Z >= MinJointDepthMm && limb.middle.Z >= MinJointDepthMm && limb.end.Z >= MinJointDepthMm;
}

XnPoint3D HipFromTorso(const Frame3D& torso, const BodyParameters& body, int side) {
  // With a hip width of 200 and a torso height of 500, the left hip is at (-100, -250, 0) in the
  // torso's frame.
  return torso.ToWorld({(side == LeftSide ? -body.hipWidth : body.hipWidth) / 2, -body.torsoHeight / 2, 0});
}

// A finer box also takes in the pixels up to the coarse ones before it.
Rect2D ConvertBox(const Rect2D& box, int fromResolution, int toResolution) {
  if (box.IsEmpty()) return box;
  if (toResolution < fromResolution) {
    const int factor = ResolutionWidths[fromResolution] / ResolutionWidths[toResolution];
    return {box.minX / factor, box.minY / factor, box.maxX / factor, box.maxY / factor};
  }
  const int factor = ResolutionWidths[toResolution] / ResolutionWidths[fromResolution];
  // Goes up to, but not onto, the neighbouring coarse pixels. With factor 2, columns 10 to 20
  // become 19 to 41, since the neighbours 9 and 21 fall on 18 and 42. Factor 1 changes nothing.
  return {(box.minX - 1) * factor + 1, (box.minY - 1) * factor + 1, (box.maxX + 1) * factor - 1,
          (box.maxY + 1) * factor - 1};
}

}  // namespace

LegTracker::LegTracker(const LegTrackerSettings& settings, int resolution)
    : m_settings(settings),
      m_nResolution(resolution),
      m_fKneeTrackingCosine(settings.KneeTrackingCosine()),
      m_reseeding(settings) {
  for (const int side : BothSides)
    m_evidence[side].side = side;
}

void LegTracker::Update(const TrackerFrame& frame, const SkeletonPose& previous, const MotionModel& motion,
                        const BodyLabels& labels, const TorsoModel& torsoModel) {
  const BodyLabelMap& labelMap = ChooseLabels(labels);
  const LegInput input{m_settings, frame.body, frame.levels[labelMap.resolution], labelMap, frame.user.id};

  PerSide<const LegOutline*> outlines{};
  for (const int side : BothSides) {
    // Also done for a lost side, so that Evidence does not go on showing an earlier frame.
    m_evidence[side].Clear();
    if (m_legs[side].state == LimbState::Lost) continue;
    PrepareSide(input, previous, side);
    outlines[side] = &m_outlines[side];
  }
  if (!outlines[LeftSide] && !outlines[RightSide]) return;

  const Rect2D legPixelBox =
      ConvertBox(SampleLegPixels(frame, labels.coarse), labels.coarse.resolution, labelMap.resolution);
  // One call gathers the edges of both legs, so both outlines and the pixel box have to be ready.
  // This is why the sides are handled in two separate loops.
  CollectEdgeSamples(input, frame.edges, legPixelBox, outlines, m_evidence);

  for (const int side : BothSides) {
    TrackedLeg& leg = m_legs[side];
    if (leg.state == LimbState::Lost) continue;
    TrackFootAndKnee(input, previous, motion.legs[side], torsoModel, side);
    if (m_evidence[side].HasPixels()) m_fitting.FitLegSegments(input, leg, m_evidence[side]);
    DecideJoints(frame.body, m_evidence[side], motion.legs[side].middle.segment.Ends(), leg);
    leg.state = NextState(leg);
  }
}

const BodyLabelMap& LegTracker::ChooseLabels(const BodyLabels& labels) {
  if (!labels.Find(m_nResolution)) {
    LogLine("FeatureExtractor", XN_LOG_WARNING)
        << "There are no body labels at LegTrackerRes; the legs are tracked at BodySegmentationUpscaledRes";
    // Remembering the fallback keeps the warning from coming back while there are labels at this
    // resolution.
    m_nResolution = labels.upscaled.resolution;
  }
  return *labels.Find(m_nResolution);
}

void LegTracker::PrepareSide(const LegInput& input, const SkeletonPose& previous, int side) {
  TrackedLeg& leg = m_legs[side];
  // If the last pose lacks this leg, the older copy stays, and the hip and outline below are built
  // from it.
  if (previous.legs[side].present) {
    leg.previous = CopyPreviousLimb(previous.torso, previous.legs[side]);
    leg.previousHipCorner = previous.hipCorners[side];
  }
  m_evidence[side].hipFromTorso = HipFromTorso(leg.previous.torsoFrame, input.body, side);
  m_outlines[side].Update(input, leg.previous);
}

// Every other pixel of every other row, and those in between as long as there are few. Answers the box around them.
Rect2D LegTracker::SampleLegPixels(const TrackerFrame& frame, const BodyLabelMap& labels) {
  const MultiResLevel& level = frame.levels[labels.resolution];
  const Rect2D userBox = labels.box;
  Rect2D legPixelBox;
  if (userBox.IsEmpty()) return legPixelBox;
  for (const Pixel& offset : SamplingPassOffsets) {
    for (int y = userBox.minY + offset.y; y <= userBox.maxY; y += 2) {
      for (int x = userBox.minX + offset.x; x <= userBox.maxX; x += 2) {
        const BodyLabel label = labels.map(x, y);
        if (!IsLegLabel(label) || level.labels(x, y) != frame.user.id) continue;
        LegEvidence& leg = m_evidence[SideOfLabel(label)];
        ++leg.pixelCount;
        legPixelBox.Add(x, y);
        if (label == LowerLegLabel(leg.side))
          leg.shankPixelsQ4.push_back(level.converter->PixelToWorldFixedPoint(x, y, level.depth(x, y), LegPointBits));
      }
    }
    // Tested only after a whole pass, so the samples stay evenly spread over both legs. With 1000
    // leg pixels, a pass finds about 250, and sampling ends after the second with about 500.
    if (m_evidence[LeftSide].pixelCount + m_evidence[RightSide].pixelCount >= EnoughLegPixels) break;
  }
  return legPixelBox;
}

void LegTracker::TrackFootAndKnee(const LegInput& input, const SkeletonPose& previous, const LimbMotion& motion,
                                  const TorsoModel& torsoModel, int side) {
  TrackedLeg& leg = m_legs[side];
  LegEvidence& evidence = m_evidence[side];
  evidence.trackedFoot = m_footAndKnee.TrackFoot(input, leg, evidence, motion.end.segment.Ends());
  // The knee is sought only when both the state from the last reseeding and the angle in the
  // previous pose say that it is bent; otherwise middleTracked becomes false unless the evidence
  // already held a knee.
  if (leg.bend == LimbBend::Bent && leg.previous.bendCosine < m_fKneeTrackingCosine)
    evidence.trackedKnee =
        m_footAndKnee.TrackKnee(input, leg, side, motion.middle.segment.Ends(), previous, torsoModel);
  leg.endTracked = evidence.trackedFoot.has_value();
  leg.middleTracked = evidence.trackedKnee.has_value();
}

LimbState LegTracker::NextState(const TrackedLeg& leg) const {
  if (LiesBeforeCamera(leg)) return LimbState::Tracked;
  // Held keeps the leg in the next Update, which tries again from the previous pose. Lost takes it
  // out.
  return m_settings.allowLostLegs && LiesBeforeCamera(leg.previous) ? LimbState::Held : LimbState::Lost;
}

void LegTracker::Reset() {
  for (TrackedLeg& leg : m_legs)
    leg.MarkLost();
}

void LegTracker::StartSides(const BodyParameters& body) {
  for (TrackedLeg& leg : m_legs) {
    leg.state = LimbState::Seeded;
    leg.bend = LimbBend::Bent;
    leg.upperLength = body.upperLegLength;
    leg.lowerLength = body.lowerLegLength;
  }
}

void LegTracker::SwapSides() {
  // The evidence is not swapped, because the side stored in each record has to match its index.
  // The swap has to come before UpdateSideFromPose, which compares the chosen foot with the record
  // of the same side.
  std::swap(m_legs[LeftSide], m_legs[RightSide]);
  std::swap(m_outlines[LeftSide], m_outlines[RightSide]);
}

void LegTracker::ResetSide(const BodyParameters& body, int side) {
  TrackedLeg& leg = m_legs[side];
  leg.MarkLost();
  leg.upperLength = body.upperLegLength;
  leg.lowerLength = body.lowerLegLength;
}

void LegTracker::UpdateSideFromPose(const MultiResLevel& level, const BodyParameters& body, const BodyLabels& labels,
                                    int side, const SkeletonPose& pose, bool reseed) {
  // Refresh does not touch the state, so a lost leg stays lost on this path even if the pose
  // contains one.
  if (!reseed) return m_reseeding.Refresh(level, labels.coarse, pose, side, m_legs[side]);
  ResetSide(body, side);
  // Without a leg in the pose, the side stays as ResetSide left it, lost and with the body's
  // lengths.
  if (pose.legs[side].present) m_reseeding.Reseed(level, pose, side, m_legs[side]);
}
