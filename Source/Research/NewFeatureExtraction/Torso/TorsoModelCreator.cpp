/*
 * Builds a torso model from one depth frame, either from head candidates or from a skeleton that
 * is already known. Both runs find the user's torso region, stack empty slices around the torso's
 * middle, gather depth points for each slice and turn these into radii; FinishModel then checks
 * the radii and adds bounds and point samples. The region and the slice points are members that a
 * run overwrites, so FindRegion has to succeed before the box or the masks are read.
 */
#include "Research/NewFeatureExtraction/Torso/TorsoModelCreator.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Model/CalibrationData.h"
#include "Research/NewFeatureExtraction/Model/FrameCut.h"
#include "Research/NewFeatureExtraction/Torso/CalibrationTorsoFrame.h"
#include "Research/NewFeatureExtraction/Torso/SliceProfiles.h"

namespace {

constexpr int MinMeasuredSlices = 10;  // a torso only a few pixels wide leaves fewer, and cannot be fitted
constexpr float MaxRadiusMm = 10000;

// Of the heads in the box's columns and not below the center of mass, the one nearest to the middle of the box's top.
const HeadCandidate* FindHead(std::span<const HeadCandidate> heads, const WorldPointConverter& converter,
                              const Rect2D& torsoBox, const XnPoint3D& com) {
  const Rect2D allowed{torsoBox.minX, 0, torsoBox.maxX, converter.ProjectTruncated(com).y};
  // The middle of the box's top edge, set at the depth of the center of mass so that distances can
  // be compared in space. The columns are halved as integers: 40 and 81 give 60.
  const XnPoint3D top = converter.ProjectiveToRealWorld(static_cast<float>((torsoBox.minX + torsoBox.maxX) / 2),
                                                        static_cast<float>(torsoBox.minY), com.Z);
  const HeadCandidate* nearest = nullptr;
  for (const HeadCandidate& head : heads) {
    const Pixel pixel = converter.ProjectTruncated(head.m_position);
    if (!allowed.Contains(pixel.x, pixel.y)) continue;
    if (!nearest || SquaredDistance3(head.m_position, top) < SquaredDistance3(nearest->m_position, top))
      nearest = &head;
  }
  return nearest;
}

void StackSlices(const BodyParameters& body, bool includeHead, TorsoModel& model) {
  // Counted from the torso's middle: half the torso, the neck, half the head, then the head's
  // radius. Heights of 500, 60 and 240 with a radius of 110 give 540; without the head the top is
  // at 310.
  const float top = includeHead ? (body.headHeight + body.torsoHeight) / 2 + body.neckHeight + body.maxHeadRadius
                                : body.neckHeight + body.torsoHeight / 2;
  model.SetSliceCount(TorsoModel::SliceCount, -body.torsoHeight / 2, top);
}

// Joints above the model count as below it.
JointPairSlice SliceOf(const XnPoint3D& center, float widthMm, const Frame3D& torso, const TorsoModel& model) {
  const float height = torso.ToLocal(center).Y;
  return {model.CoversHeight(height) ? model.GetSliceIndex(height) : 0, widthMm / 2};
}

}  // namespace

// m_region is built from m_nResolution and m_settings, so it must stay declared after them.
TorsoModelCreator::TorsoModelCreator(const FeatureExtractorSettings& settings)
    : m_settings(settings.torsoModelCreator),
      m_nResolution(settings.resolutions.handFilterRes),
      m_nSampleRows(settings.torsoFitting.TorsoModelPointSamplesNumVerticalDivisions),
      m_nSamplesPerRow(settings.torsoFitting.TorsoModelPointSamplesNumAngleDivisions),
      m_region(m_nResolution, m_settings.fixIDSharing) {}

TorsoModelCreator::Result TorsoModelCreator::Run(const TrackerFrame& frame, const TorsoDetection& detection,
                                                 std::span<const HeadCandidate> heads, TorsoModel& model) {
  const MultiResLevel& level = frame.levels[m_nResolution];
  if (frame.user.com.Z <= 0) return {{}, CalibrationFailure::NoUser};
  if (heads.empty()) return {{}, CalibrationFailure::HeadProb};
  uint32_t failureBits = FrameCutFailureBits(level.region, frame.user.boundsPix[m_nResolution]);
  // A user cut off by the picture's edge ends this run at once, before any region is sought.
  if (failureBits != 0 || !FindRegion(frame, detection, failureBits)) return {{}, failureBits};

  const HeadCandidate* head = FindHead(heads, *level.converter, m_region.Box(), frame.user.com);
  if (!head) return {{}, CalibrationFailure::HeadProb};
  const XnPoint3D headCenter = head->Center(frame.body.headSurfaceOffset);
  // The outline is collected before IncludeHead changes the region, so the frame does not depend
  // on whether the head is included.
  const Frame3D torso = ComputeCalibrationTorsoFrame(m_region.CollectOutlinePoints(level), headCenter, frame.body,
                                                     m_settings.torsoCalibrationFrameManualDZ);
  if (m_settings.includeHead) m_region.IncludeHead(level, level.converter->ProjectTruncated(head->m_position));

  StackSlices(frame.body, m_settings.includeHead, model);
  FitSlices(level, torso, model);
  if (!FinishModel(frame.body, model, failureBits)) return {{}, failureBits};
  return {torso, failureBits};
}

TorsoModelCreator::Result TorsoModelCreator::Run(const TrackerFrame& frame, const TorsoDetection& detection,
                                                 const GuidingSkeleton& skeleton, TorsoModel& model) {
  const MultiResLevel& level = frame.levels[m_nResolution];
  if (frame.user.com.Z <= 0) return {{}, CalibrationFailure::NoUser};
  uint32_t failureBits = FrameCutFailureBits(level.region, frame.user.boundsPix[m_nResolution]);
  // The bits of a cut-off user are kept but do not stop the run. A result may therefore hold both
  // a torso and bits, and only the torso tells of success.
  if (!FindRegion(frame, detection, failureBits)) return {{}, failureBits};

  const Frame3D& torso = skeleton.joints.pose.torso;
  StackSlices(frame.body, false, model);
  GatherSlicePoints(level, m_region.TorsoMask(), detection.box, torso, model, m_slices);
  const JointPairSlice shoulders =
      SliceOf(skeleton.joints.GetShoulderCenter().position, skeleton.body.shoulderWidth, torso, model);
  const JointPairSlice hips = SliceOf(skeleton.joints.GetHipCenter().position, skeleton.body.hipWidth, torso, model);
  // FinishModel works on the radii, so it is reached only when they could be computed. If they
  // could not, the bits may still be 0.
  if (!ComputeSliceRadii(m_slices, shoulders, hips, model) || !FinishModel(frame.body, model, failureBits))
    return {{}, failureBits};
  return {torso, failureBits};
}

bool TorsoModelCreator::FindRegion(const TrackerFrame& frame, const TorsoDetection& detection, uint32_t& failureBits) {
  // A region may be found and yet have an empty box. That fails too, but without setting a bit.
  if (m_region.Find(frame, detection)) return !m_region.Box().IsEmpty();
  failureBits |= CalibrationFailure::TorsoProb;
  return false;
}

void TorsoModelCreator::FitSlices(const MultiResLevel& level, const Frame3D& torso, TorsoModel& model) {
  const bool parabolas = m_settings.oldExtractionMethod;
  GatherSlicePoints(level, parabolas ? m_region.TorsoMask() : m_region.UserMask(), m_region.Box(), torso, model,
                    m_slices);
  for (int i = 0; i < TorsoModel::SliceCount; ++i)
    model.slices[i] =
        parabolas ? FitFrontParabola(m_slices[i]) : FitSliceEllipse(m_slices[i], m_settings.frontRadiusScale, i);
}

bool TorsoModelCreator::FinishModel(const BodyParameters& body, TorsoModel& model, uint32_t& failureBits) const {
  const auto isTooWide = [&](const TorsoSlice& slice) {
    // A factor of 0 or less turns this check off. Slices hold half widths, so half the shoulder
    // width is the measure: a factor of 1.5 and shoulders of 400 mm allow up to 300.
    return m_settings.suspiciousRadiusFactor > 0 &&
           slice.halfWidth > m_settings.suspiciousRadiusFactor * 0.5f * body.shoulderWidth;
  };
  const auto isMeasured = [](const TorsoSlice& slice) { return slice.halfWidth > 0; };
  // A radius that is infinite or not a number fails these comparisons as well.
  const auto isBounded = [](const TorsoSlice& slice) {
    return std::abs(slice.halfWidth) < MaxRadiusMm && std::abs(slice.frontRadius) < MaxRadiusMm;
  };

  const bool tooWide = std::ranges::any_of(model.slices, isTooWide);
  // The width check has to see the slices as they were fitted, so it comes before this call. The
  // count of slices with a width is taken after it: 9 are too few, 10 are enough.
  if (!tooWide) FillInRadii(model.slices);
  if (tooWide || std::ranges::count_if(model.slices, isMeasured) < MinMeasuredSlices) {
    failureBits |= CalibrationFailure::TorsoProb;
    return false;
  }
  // Radii out of bounds fail without a bit of their own, so a caller cannot rely on the bits to
  // notice it.
  if (!std::ranges::all_of(model.slices, isBounded)) return false;

  model.ComputeBounds();
  model.ComputePointSamples(m_nSampleRows, m_nSamplesPerRow);
  return true;
}
