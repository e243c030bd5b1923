#include "Research/NewFeatureExtraction/Torso/TorsoDetector.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Torso/SkeletonLimbs.h"
#include "SensorUtilities/Geometry/LineFit.h"

namespace {

constexpr float MinUpperAreaMm2 = 20000;    // seen before the scan may end
constexpr float HeadAllowanceMm = 300;      // scanned beyond the torso's height
constexpr float ShoulderAllowanceMm = 200;  // the scan starts no higher above the shoulders of a standing user
constexpr float ArmGapMm = 60;              // an empty strip this wide parts an arm from the torso
constexpr int MinArmGapColumns = 3, MaxArmGapColumns = 5;
constexpr float MinHalfWidthMm = 150;
constexpr float SkeletonMarginMm = 100;  // around shoulders and hips, in the picture
constexpr float SkeletonDepthMarginMm = 400;

void TurnAround(Frame3D& frame) {
  frame.orientation = FromColumns(frame.Axis(0), -frame.Axis(1), -frame.Axis(2));
}

// Where the scan of a silhouette begins and ends, at the user's distance.
struct TorsoScan {
  int firstRow;
  int minUpperPixels;
  int torsoRows;  // with the head
  int headRows;   // after so many rows an empty one counts too
};

TorsoScan PlanScan(const TrackerFrame& frame, const MultiResLevel& level, const Rect2D& userBox) {
  const BodyParameters& body = frame.body;
  const float pixelMm = level.converter->PixelSizeFactor() * frame.user.com.Z;
  const int torsoRows = Truncate((body.torsoHeight + HeadAllowanceMm) / pixelMm);
  const int standingRows =
      Truncate((ShoulderAllowanceMm + body.lowerLegLength + body.upperLegLength + body.torsoHeight) / pixelMm);
  return {.firstRow = std::max({userBox.maxY - standingRows, userBox.minY, level.region.minY}),
          .minUpperPixels = Truncate(MinUpperAreaMm2 / (pixelMm * pixelMm)),
          .torsoRows = torsoRows,
          .headRows = torsoRows / 3};
}

// Makes a detection of the pixels that it is given. Each weighs as much as the area it covers.
class TorsoPixels {
public:
  TorsoPixels(const MultiResLevel& level, TorsoDetection& detection) : m_level(level), m_detection(detection) {
    detection.mask.Assign(level.depth.Height(), level.depth.Width(), 0);
    detection.box = {};
  }

  void Add(int x, int y) {
    const int depth = m_level.depth(x, y);
    const float sizeMm = m_level.converter->PixelSizeFactor() * static_cast<float>(depth);
    m_moments.AddPoint(m_level.converter->PixelToWorld(x, y, depth), sizeMm * sizeMm);
    m_detection.mask(x, y) = 1;
    m_detection.box.Add(x, y);
  }

  int Count() const { return m_moments.count; }

  void ComputeFrame() {
    m_detection.position = m_moments.Mean();
    m_detection.frame = {m_detection.position, ZoPrincipalAxes::Compute(m_moments).axes};
    if (m_detection.frame.Axis(2).Z < 0) TurnAround(m_detection.frame);
  }

private:
  const MultiResLevel& m_level;
  TorsoDetection& m_detection;
  LineFitAccumulator m_moments;
};

// Walks inwards from both sides, and moves a side of the box to the inner end of each gap that it crosses.
void CutOffArms(std::span<const int> columnCounts, float pixelMm, Rect2D& box) {
  const int gapColumns = std::clamp(Truncate(ArmGapMm / pixelMm), MinArmGapColumns, MaxArmGapColumns);
  const int minWidth = 2 * Truncate(MinHalfWidthMm / pixelMm);
  int leftGap = 0, rightGap = 0;
  for (int left = box.minX, right = box.maxX; right - left >= minWidth; ++left, --right) {
    leftGap = columnCounts[left] == 0 ? leftGap + 1 : 0;
    rightGap = columnCounts[right] == 0 ? rightGap + 1 : 0;
    if (leftGap >= gapColumns) box.minX = left;
    if (rightGap >= gapColumns) box.maxX = right;
  }
}

struct ShouldersAndHips {
  Rect2D pixels;
  Box3D<float> space;
};

ShouldersAndHips ComputeSkeletonBox(const SkeletonInterface& skeleton, const WorldPointConverter& converter) {
  const auto pixelsPerMm = [&](const XnPoint3D& p) {
    return converter.PixelsPerMm(converter.ClampDepth(ToFixedPoint(p.Z, 0)));
  };
  ShouldersAndHips box;
  for (const int side : BothSides) {
    for (const XnPoint3D& joint : {skeleton.GetShoulder(side).position, skeleton.GetHip(side).position}) {
      box.pixels.Add(Truncate(joint.X * pixelsPerMm(joint) + converter.CenterX() + 0.5f),
                     Truncate(converter.CenterY() - joint.Y * pixelsPerMm(joint) + 0.5f));
      box.space.Add(joint.X, joint.Y, joint.Z);
    }
  }
  return {box.pixels.WidenedBy(Truncate(pixelsPerMm(skeleton.GetTorso().position) * SkeletonMarginMm)),
          box.space.WidenedBy(SkeletonDepthMarginMm)};
}

}  // namespace

void TorsoDetector::DetectFromSilhouette(const TrackerFrame& frame, const HandFilterResult& narrowParts) {
  const MultiResLevel& level = frame.levels[m_nResolution];
  const Rect2D& userBox = frame.user.boundsPix[m_nResolution];
  m_result.frame = {};
  if (userBox.IsEmpty() || frame.user.com.Z <= 0) return;

  const TorsoScan scan = PlanScan(frame, level, userBox);
  TorsoPixels pixels(level, m_result);
  m_columnCounts.assign(level.depth.Width(), 0);
  int countedRows = 0;
  for (int y = scan.firstRow; y <= userBox.maxY; ++y) {
    const int countBefore = pixels.Count();
    for (int x = userBox.minX; x <= userBox.maxX; ++x) {
      if (level.labels(x, y) != frame.user.id || narrowParts.mask(x, y) != 0) continue;
      pixels.Add(x, y);
      ++m_columnCounts[x];
    }
    // Empty rows near the top, as beside raised arms or at the neck, do not count.
    if (pixels.Count() > countBefore || countedRows > scan.headRows) ++countedRows;
    if (pixels.Count() > scan.minUpperPixels && countedRows >= scan.torsoRows) break;
  }
  pixels.ComputeFrame();

  if (m_result.position.Z > 0)
    CutOffArms(m_columnCounts, m_result.position.Z * level.converter->PixelSizeFactor(), m_result.box);
}

void TorsoDetector::DetectFromSkeleton(const TrackerFrame& frame, const HandFilterResult& narrowParts,
                                       const SkeletonInterface& skeleton) {
  const MultiResLevel& level = frame.levels[m_nResolution];
  const Rect2D& userBox = frame.user.boundsPix[m_nResolution];
  if (userBox.IsEmpty()) return;

  const ShouldersAndHips skeletonBox = ComputeSkeletonBox(skeleton, *level.converter);
  const Rect2D box = skeletonBox.pixels.ClippedTo(userBox);
  if (box.IsEmpty()) {
    m_result.box = {};
    return;
  }

  const SkeletonLimbs limbs(skeleton, frame.body);
  TorsoPixels pixels(level, m_result);
  for (int y = box.minY; y <= box.maxY; ++y) {
    for (int x = box.minX; x <= box.maxX; ++x) {
      if (level.labels(x, y) != frame.user.id) continue;
      const XnPoint3D point = level.converter->PixelToWorld(x, y, level.depth(x, y));
      const bool inDepth = skeletonBox.space.minZ <= point.Z && point.Z <= skeletonBox.space.maxZ;
      if (inDepth && !limbs.IsLimbPoint(point, narrowParts.mask(x, y) != 0)) pixels.Add(x, y);
    }
  }
  pixels.ComputeFrame();
}

void TorsoDetector::FixFacing(const XnVector3D& facing) {
  if (Dot(m_result.frame.Axis(2), facing) > 0) TurnAround(m_result.frame);
}
