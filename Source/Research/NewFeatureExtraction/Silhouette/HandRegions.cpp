/*
 * Joins flagged pixels into regions and looks for an end of each region on its four sides.
 * FindRegions labels the masked depth and gathers the pixel count, depth sum and box of each
 * label; TipSearch then reads these together with the label map, so the regions must be complete
 * first. A tip is the centre of a band of pixels at the outer end of a region, given in world
 * coordinates. The regions append to one list, but a tip is compared only with those of its own
 * region.
 */
#include "Research/NewFeatureExtraction/Silhouette/HandRegions.h"

#include <algorithm>
#include <optional>

#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr float MinAreaMm2 = 4000;       // of a region, and of a tip
constexpr float MinExtentAreaMm2 = 100;  // of one line of pixels across a region's box
constexpr float TipLengthMm = 100;
constexpr int FarthestDepthMm = 10000;
constexpr int MaxTipDepthRangeMm = 1500;
constexpr double MinFlaggedShare = 0.7;
constexpr float SameTipDistanceMm = 50;

// The box without what lies more than some pixels inwards from one side of the inner box.
Rect2D BandAt(TipSide side, Rect2D box, const Rect2D& inner, int pixels) {
  // The side of the band that faces outwards stays where the box has it. With inner.minX at 10 and
  // 5 pixels, a left band ends at column 15, and whatever the box holds left of column 10 stays
  // in.
  if (side == LeftTip) box.maxX = std::min(inner.minX + pixels, box.maxX);
  if (side == RightTip) box.minX = std::max(inner.maxX - pixels, box.minX);
  if (side == TopTip) box.maxY = std::min(inner.minY + pixels, box.maxY);
  if (side == BottomTip) box.minY = std::max(inner.maxY - pixels, box.minY);
  return box;
}

// Looks for the ends of one region.
class TipSearch {
public:
  TipSearch(const MultiResLevel& level, MapView<const uint8_t> tipSides, ConstMap labels, int label,
            const HandRegion& region, std::vector<XnPoint3D>& tips)
      : m_level(level),
        m_tipSides(tipSides),
        m_labels(labels),
        m_nLabel(label),
        m_region(region),
        m_tips(tips),
        m_nFirstTip(std::ssize(tips)) {
    // The region must have at least one pixel, as the count divides here. One scale, that of the
    // mean depth, then serves the whole region.
    const int meanDepth = level.converter->ClampDepth(static_cast<int>(region.depthSum / region.pixelCount));
    m_fPixelArea = level.converter->PixelArea(meanDepth);
    m_nTipLength = Truncate(level.converter->PixelsPerMm(meanDepth) * TipLengthMm);
  }

  void Run() {
    const Rect2D& box = m_region.box;
    if (Area(m_region.pixelCount) < MinAreaMm2) return;
    // With 25 mm2 per pixel a region needs 160 pixels, and its box must span a difference of at
    // least 4 between the first and last row and column.
    if (Area(std::min(box.maxX - box.minX, box.maxY - box.minY)) < MinExtentAreaMm2) return;
    SearchSideways(LeftTip);
    SearchSideways(RightTip);
    AddTip(TopTip, box);
    AddTip(BottomTip, box);
  }

private:
  float Area(int pixels) const { return static_cast<float>(pixels) * m_fPixelArea; }

  // Visits only pixels of this region that are no deeper than the limit, so other things inside
  // the box do not count.
  template <class Visit>
  void ForEachPixel(const Rect2D& box, int depthLimit, Visit visit) const {
    for (int y = box.minY; y <= box.maxY; ++y)
      for (int x = box.minX; x <= box.maxX; ++x)
        if (m_labels(x, y) == m_nLabel && m_level.depth(x, y) <= depthLimit) visit(x, y);
  }

  Rect2D BoundsIn(const Rect2D& box, int depthLimit = UINT16_MAX) const {
    Rect2D bounds;
    ForEachPixel(box, depthLimit, [&](int x, int y) { bounds.Add(x, y); });
    return bounds;
  }

  // A region that does not reach the middle of this side of its box may have an end above and one below.
  void SearchSideways(TipSide side) {
    const Rect2D& box = m_region.box;
    const int middle = (box.minY + box.maxY) / 2;
    const Rect2D middleRow{box.minX, middle, box.maxX, middle};
    // One row is enough to tell whether the region comes within a tip's length of this side at
    // mid-height. If not, as with two arms of a fork, each half is shrunk to its own pixels, so
    // that its band starts at its own outermost pixel.
    if (!BoundsIn(BandAt(side, middleRow, box, m_nTipLength - 1)).IsEmpty()) {
      AddTip(side, box);
    } else {
      AddTip(side, BoundsIn({box.minX, box.minY, box.maxX, middle}));
      AddTip(side, BoundsIn({box.minX, middle, box.maxX, box.maxY}));
    }
  }

  void AddTip(TipSide side, const Rect2D& box) {
    const std::optional<XnPoint3D> tip = FindTip(side, box);
    if (!tip) return;
    const auto isSame = [&](const XnPoint3D& earlier) {
      return SquaredDistance3(earlier, *tip) < SameTipDistanceMm * SameTipDistanceMm;
    };
    // One end can be found from two sides, for instance a corner from the left and from the top.
    // The first find stays.
    if (std::none_of(m_tips.begin() + m_nFirstTip, m_tips.end(), isSame)) m_tips.push_back(*tip);
  }

  std::optional<XnPoint3D> FindTip(TipSide side, const Rect2D& box) const {
    const Rect2D firstBand = BandAt(side, box, box, m_nTipLength);
    int nearest = FarthestDepthMm;
    ForEachPixel(firstBand, FarthestDepthMm,
                 [&](int x, int y) { nearest = std::min<int>(nearest, m_level.depth(x, y)); });
    // Keeps a far part of a region that stretches in depth out of the tip: with the nearest pixel
    // at 2000, those beyond 3500 are left out.
    const int depthLimit = nearest + MaxTipDepthRangeMm;
    const Rect2D nearPart = BoundsIn(firstBand, depthLimit);
    if (nearPart.IsEmpty()) return {};

    int count = 0, flagged = 0;
    int64_t sumX = 0, sumY = 0;
    // The band is laid anew from the edge of the near part, since dropped far pixels may have been
    // the outermost ones.
    ForEachPixel(BandAt(side, box, nearPart, m_nTipLength), depthLimit, [&](int x, int y) {
      ++count;
      sumX += x;
      sumY += y;
      flagged += (m_tipSides(x, y) & side) != 0;
    });
    // Of 10 pixels at least 8 must be flagged for this side, as 7 is not above the share. The area
    // test also turns away a count of zero before the division below.
    if (flagged <= MinFlaggedShare * count || Area(count) < MinAreaMm2) return {};

    const int x = static_cast<int>(sumX / count), y = static_cast<int>(sumY / count);
    // The centre of a bent end can fall beside the region, where the depth belongs to something
    // else.
    if (m_labels(x, y) != m_nLabel) return {};
    return m_level.converter->PixelToWorld(x, y, m_level.depth(x, y));
  }

  const MultiResLevel& m_level;
  MapView<const uint8_t> m_tipSides;
  ConstMap m_labels;
  int m_nLabel;
  const HandRegion& m_region;
  std::vector<XnPoint3D>& m_tips;
  std::ptrdiff_t m_nFirstTip;  // those before it are other regions'

  float m_fPixelArea;  // mm2
  int m_nTipLength;    // pixels
};

}  // namespace

void HandRegions::FindTips(const MultiResLevel& level, MapView<const uint8_t> tipSides, int maxDepthStepMm,
                           std::vector<XnPoint3D>& tips) {
  FindRegions(level.depth, tipSides, maxDepthStepMm);
  tips.clear();
  // Label 0 is for pixels outside the regions.
  for (int label = 1; label < std::ssize(m_regions); ++label)
    TipSearch(level, tipSides, m_labels, label, m_regions[label], tips).Run();
}

void HandRegions::FindRegions(ConstMap depth, MapView<const uint8_t> tipSides, int maxDepthStepMm) {
  m_maskedDepth.Resize(depth.Height(), depth.Width());
  for (int i = 0; i < depth.Count(); ++i)
    m_maskedDepth[i] = tipSides[i] != 0 ? depth[i] : 0;
  m_detector.RunWithMask(m_maskedDepth.Data(), depth.Width(), depth.Height(), m_labels, maxDepthStepMm);

  // Clearing first makes resize create fresh entries; otherwise the sums and boxes of the last
  // picture would go on growing.
  m_regions.clear();
  m_regions.resize(m_detector.LabelCount());
  const ConstMap labels = m_labels;
  for (int y = 0; y < labels.Height(); ++y) {
    for (int x = 0; x < labels.Width(); ++x) {
      if (labels(x, y) == 0) continue;
      HandRegion& region = m_regions[labels(x, y)];
      ++region.pixelCount;
      region.depthSum += depth(x, y);
      region.box.Add(x, y);
    }
  }
}
