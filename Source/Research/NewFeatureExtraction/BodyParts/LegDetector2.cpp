/*
 * Turns the lowest strip of a user's pixels into leg candidates. Detect compares the strip with
 * the pelvis row: if it reaches above the pelvis, the legs are assumed to hang; otherwise
 * CollectBand fills m_chain, FindFeet reads two foot points from it, and AddLegToFoot tries to
 * join each hip to both feet. The chain is refilled before each use, so it carries nothing from
 * one frame to the next.
 */
#include "Research/NewFeatureExtraction/BodyParts/LegDetector2.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/BodyParts/LimbGeometry.h"
#include "SensorUtilities/Reports/SensorError.h"

namespace {

constexpr int Level = QQQVGA;
constexpr int PointBits = LegChain::PointBits;

constexpr float BandHeightMm = 150;
constexpr int MinBandPoints = 4;
constexpr float MinLegShare = 0.8f;  // of the body's leg length

constexpr int PushSamples = 10;
// Nine steps of 455 make 4095 of 4096, so the last sample all but reaches the target.
constexpr int PushStepQ12 = 455;    // a ninth of the path
constexpr int MinOccluderMm = 150;  // before a foot that it may hide

constexpr int MaxBeforeSurfaceMm = 50;
constexpr int MaxFloatingSamples = 1;  // of the five of a thigh or shin

// A foot point lies in the middle of the band, too high: follow the leg's line to its length while the user is there.
XnPoint3D PushFootOut(const TrackerFrame& frame, const XnPoint3D& footPoint, const XnPoint3D& target) {
  const MultiResLevel& level = frame.levels[Level];
  const Vector3DFP startQ8 = ToFixedPoint(footPoint, PointBits), pathQ8 = ToFixedPoint(target, PointBits) - startQ8;
  XnPoint3D foot = footPoint;
  for (int i = 0; i < PushSamples; ++i) {
    const XnPoint3D sample = ToFloat(startQ8 + ScaleAndShift(pathQ8, PushStepQ12 * i, 12), PointBits);
    const auto [x, y] = level.converter->ProjectTruncated(sample);
    if (!level.depth.Contains(x, y)) break;
    // Pixels that are not the user's stop the foot unless they are at least 150 mm nearer: for a
    // sample at 2500 mm a depth of 2400 stops it and 2350 does not. Nor does a depth of 0.
    if (level.labels(x, y) != frame.user.id && level.depth(x, y) > Truncate(sample.Z + 0.5f) - MinOccluderMm) break;
    foot = sample;
  }
  return foot;
}

// Whether a thigh or shin lies in or behind a user, and not in the open air.
bool IsBehindSurface(const MultiResLevel& level, const XnPoint3D& from, const XnPoint3D& to) {
  const Vector3DFP startQ8 = ToFixedPoint(from, PointBits), pathQ8 = ToFixedPoint(to, PointBits) - startQ8;
  int floating = 0;
  for (int quarters = 0; quarters <= 4; ++quarters) {
    const XnPoint3D sample = ToFloat(startQ8 + ScaleAndShift(pathQ8, quarters, 2), PointBits);
    const auto [x, y] = level.converter->ProjectTruncated(sample);
    // Samples outside the picture count as fitting, which lets legs below it pass.
    if (!level.dilated.Contains(x, y)) continue;
    const int depth = level.dilated(x, y);
    floating += depth == 0 || Truncate(sample.Z) < depth - MaxBeforeSurfaceMm;
  }
  return floating <= MaxFloatingSamples;
}

bool CheckLegAgainstDepth(const MultiResContainer& levels, const LimbCandidateInfo& leg) {
  if (levels.dilatedRes == NoResolution) throw SensorError("Unsupported resolution requested");
  if (std::min({leg.root.Z, leg.middle.Z, leg.end.Z}) < MinLegDepthMm) return false;
  const MultiResLevel& level = levels[levels.dilatedRes];
  // The knee is sampled in both calls, so a floating knee uses up the one exception of the thigh
  // and that of the shin.
  return IsBehindSurface(level, leg.root, leg.middle) && IsBehindSurface(level, leg.middle, leg.end);
}

}  // namespace

LegDetector2::LegDetector2(const LegDetector2Settings& settings, const CandidateSettings& candidates)
    : m_nMinSeparationMm(settings.minSeparation), m_fSameFootSquared(candidates.SameFootDistanceSquared()) {}

void LegDetector2::Detect(const TrackerFrame& frame, const SkeletonPose& pose, bool frontal,
                          PerSide<LegCandidateInfoArray>& legs) {
  if (frame.user.com.Z == 0 || frame.user.boundsPix[Level].IsEmpty()) return;

  const WorldPointConverter& converter = *frame.levels[Level].converter;
  const Pixel pelvis = converter.ProjectTruncated(ComputePelvisCenter(pose.torso, frame.body));
  const int bottom = frame.user.boundsPix[Level].maxY;
  const int top = std::max(0, bottom - Truncate(converter.LengthToPixels(frame.user.com.Z, BandHeightMm)));
  // Rows grow downwards, so a smaller top means that the band would take in what lies above the
  // pelvis.
  if (top < pelvis.y) return AddHangingLegs(frame, pose, legs);

  CollectBand(frame, pelvis, top, bottom);
  const std::optional<PerSide<XnPoint3D>> feet = FindFeet(frame, pose.torso, frontal);
  if (!feet) return;

  PerSide<std::optional<int>> uncrossed;  // places in the lists
  for (const int side : BothSides) {
    const XnPoint3D& hip = pose.legs[side].root;
    // The index is noted before the crossed leg follows in the same list, and it allows for
    // entries the caller had there.
    if (AddLegToFoot(frame, hip, (*feet)[side], CandidateSource::FootPoint, frontal, legs[side]))
      uncrossed[side] = static_cast<int>(legs[side].size()) - 1;
    AddLegToFoot(frame, hip, (*feet)[OtherSide(side)], CandidateSource::CrossedFootPoint, frontal, legs[side]);
  }
  // Waits until both sides are done, because each leg needs the other's index. If one was refused,
  // the other stays unpaired.
  if (frontal && uncrossed[LeftSide] && uncrossed[RightSide])
    for (const int side : BothSides)
      legs[side][*uncrossed[side]].footIndex = *uncrossed[OtherSide(side)];
}

// Takes the legs of a user who is not seen below his hips to hang straight down.
void LegDetector2::AddHangingLegs(const TrackerFrame& frame, const SkeletonPose& pose,
                                  PerSide<LegCandidateInfoArray>& legs) const {
  for (const int side : BothSides) {
    LimbCandidateInfo leg{.source = CandidateSource::Assumed, .root = pose.legs[side].root};
    leg.middle = leg.root - XnVector3D{0, frame.body.upperLegLength, 0};
    leg.end = leg.middle - XnVector3D{0, frame.body.lowerLegLength, 0};
    if (!IsDuplicateFoot(leg.end, legs[side]) && CheckLegAgainstDepth(frame.levels, leg)) legs[side].push_back({leg});
  }
}

// Takes only what hangs below the pelvis: from there down a span of columns grows with the user's pixels, and never
// narrows.
void LegDetector2::CollectBand(const TrackerFrame& frame, Pixel pelvis, int top, int bottom) {
  const MultiResLevel& level = frame.levels[Level];
  const auto isUser = [&](int x, int y) { return level.labels.ValueOrZero(x, y) == frame.user.id; };
  const bool isPelvisSeen = level.depth.Contains(pelvis.x, pelvis.y);
  // A pelvis outside the picture gives no start column, so the rows of the band are then searched
  // across their full width.
  int left = isPelvisSeen ? pelvis.x : 0;
  int right = isPelvisSeen ? pelvis.x : level.depth.Width() - 1;

  m_chain.Reset();
  for (int y = isPelvisSeen ? pelvis.y : top; y <= bottom; ++y) {
    // Grows only over touching pixels: a hand beside the leg stays out as long as a column of
    // something else parts it from the span. The lookup must also answer for column -1, hence
    // ValueOrZero.
    while (isUser(left - 1, y))
      --left;
    while (isUser(right + 1, y))
      ++right;
    if (y < top) continue;
    for (int x = left; x <= right; ++x)
      if (isUser(x, y)) m_chain.AddPoint(level.converter->PixelToWorldFixedPoint(x, y, level.depth(x, y), PointBits));
  }
}

std::optional<PerSide<XnPoint3D>> LegDetector2::FindFeet(const TrackerFrame& frame, const Frame3D& torso,
                                                         bool frontal) {
  // Also keeps an empty chain away from FitLine.
  if (m_chain.Count() < MinBandPoints) return std::nullopt;
  m_chain.FitLine(torso.Axis(0));

  if (const std::optional<LegChain::Gap> gap = m_chain.FindGap()) {
    const MultiResLevel& level = frame.levels[Level];
    const auto [x, y] = level.converter->ProjectFixedPoint(gap->middle);
    const bool isSeenThrough = level.labels.Contains(x, y) && level.labels(x, y) != frame.user.id;
    // A gap too narrow to count by its width still counts if its middle shows something other than
    // the user.
    if (gap->widthMm > m_nMinSeparationMm || isSeenThrough) return m_chain.MeansAround(*gap);
  }
  if (!frontal && m_chain.LengthMm() <= frame.body.lowerLegRadius) return std::nullopt;
  // The ends are the outermost points, so each is drawn in by a leg's radius: a lump of 300 mm and
  // a radius of 50 give feet at 50 and 250.
  return m_chain.Ends(frame.body.lowerLegRadius);
}

bool LegDetector2::AddLegToFoot(const TrackerFrame& frame, const XnPoint3D& hip, const XnPoint3D& footPoint,
                                CandidateSource source, bool frontal, LegCandidateInfoArray& legs) const {
  if (!frontal && IsDuplicateFoot(footPoint, legs)) return false;

  const float fullLength = frame.body.upperLegLength + frame.body.lowerLegLength;
  const XnVector3D direction = Normalize3(footPoint - hip);
  // The push keeps to the line from the hip, so the direction still holds for the knee below.
  const XnPoint3D foot =
      Distance3(footPoint, hip) < fullLength ? PushFootOut(frame, footPoint, hip + direction * fullLength) : footPoint;
  const float length = Distance3(foot, hip);
  // With a thigh of 500 mm and a shin of 400, a leg under 720 mm is refused, and one of 810 gets
  // its knee 450 mm from the hip.
  if (length < MinLegShare * fullLength) return false;

  const LimbCandidateInfo leg{.source = source,
                              .root = hip,
                              .middle = hip + direction * (length * frame.body.upperLegLength / fullLength),
                              .end = foot,
                              .middleConfidence = 1,
                              .endConfidence = 1};
  // Tested again, because the push may have brought the foot close to one in the list.
  if (!frontal && (IsDuplicateFoot(foot, legs) || !CheckLegAgainstDepth(frame.levels, leg))) return false;
  legs.push_back({leg});
  return true;
}

bool LegDetector2::IsDuplicateFoot(const XnPoint3D& foot, const LegCandidateInfoArray& legs) const {
  return std::ranges::any_of(
      legs, [&](const LegCandidateInfo& leg) { return SquaredDistance3(leg.end, foot) < m_fSameFootSquared; });
}
