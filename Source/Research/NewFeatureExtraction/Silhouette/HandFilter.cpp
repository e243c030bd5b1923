/*
 * Marks the pixels where a silhouette is thin, on the level that the edge distances were made for.
 * The light mode compares the user's distances to opposite edges with one limit taken at the depth
 * of the centre of mass. The full mode scales its limits by each pixel's own depth, also probes
 * the depth beside it, and flags the directions in which a thin part ends, which HandRegions turns
 * into tips. Both write into the one result, which the next Update overwrites.
 */
#include "Research/NewFeatureExtraction/Silhouette/HandFilter.h"

#include "SensorUtilities/Geometry/FixedPoint.h"

namespace {

// The values of "narrowLinesMethod". Any other marks nothing.
constexpr int NearBothEdges = 1;
constexpr int NarrowerThanShoulders = 2;

// Writes the box only. The rule gets the distances to two opposite edges.
template <class Rule>
void MarkNarrowPixels(ConstMap labels, const EdgeDistances& edges, int userId, Rect2D box, Rule isNarrow,
                      Array2D<uint8_t>& mask) {
  for (int y = box.minY; y <= box.maxY; ++y) {
    const uint16_t* label = labels.Row(y);
    const int32_t *left = edges.leftDistance.Row(y), *right = edges.rightDistance.Row(y);
    const int32_t *up = edges.upDistance.Row(y), *down = edges.downDistance.Row(y);
    uint8_t* narrow = mask.Row(y);
    for (int x = box.minX; x <= box.maxX; ++x)
      narrow[x] = (label[x] == userId) & (isNarrow(left[x], right[x]) | isNarrow(up[x], down[x]));
  }
}

// On which sides of a pixel its surface ends nearby.
struct OpenSides {
  bool left = false, right = false, up = false, down = false;

  // Only opposite sides count: a corner, open to the left and above, is not narrow.
  bool IsNarrow() const { return (left && right) || (up && down); }
  // A tip needs an open side across a narrow direction. Something that points left is open above,
  // below and to the left, which gives LeftTip alone.
  uint8_t TipSides() const {
    const int leftOrRight = (left ? LeftTip : 0) | (right ? RightTip : 0);
    const int topOrBottom = (up ? TopTip : 0) | (down ? BottomTip : 0);
    return static_cast<uint8_t>((up && down ? leftOrRight : 0) | (left && right ? topOrBottom : 0));
  }
};

// A side is open when the edge is near, or when the probe finds no depth or a surface farther back
// by more than the threshold. A nearer surface at the probe does not open it. Without depth all
// sides stay closed.
OpenSides FindOpenSides(const HandFilterSettings& settings, const MultiResLevel& level, const EdgeDistances& edges,
                        int x, int y) {
  const int depth = level.depth(x, y);
  if (depth == 0) return {};
  const float pixelsPerMm = level.converter->PixelsPerMm(level.converter->ClampDepth(depth));
  const int offset = Truncate(settings.sideOffsetDistance * pixelsPerMm);
  const int nearEdge = Truncate(settings.distanceFromEdge * pixelsPerMm);
  const auto isOpen = [&](const Array2D<int32_t>& edgeDistance, int probeX, int probeY) {
    const int probe = level.depth.ValueOrZero(probeX, probeY);
    return edgeDistance(x, y) < nearEdge || probe == 0 || probe - depth > settings.sideJumpThreshold;
  };
  return {isOpen(edges.leftDistance, x - offset, y), isOpen(edges.rightDistance, x + offset, y),
          isOpen(edges.upDistance, x, y - offset), isOpen(edges.downDistance, x, y + offset)};
}

}  // namespace

const HandFilterResult& HandFilter::Update(const TrackerFrame& frame) {
  const MultiResLevel& level = frame.levels[frame.edges.resolution];
  m_result.mask.Resize(level.depth.Height(), level.depth.Width());
  if (m_bFullMode) {
    // This fills m_tipSides, so it must come before the search for tips.
    ComputeEdgeMasks(level, frame.edges);
    m_regions.FindTips(level, m_tipSides, m_settings.CCDepthThreshold, m_result.tips);
  } else {
    // The mode is fixed at construction, so the tips stay empty here.
    ComputeNarrowMask(level, frame);
  }
  return m_result;
}

void HandFilter::ComputeNarrowMask(const MultiResLevel& level, const TrackerFrame& frame) {
  const UserInfo& user = frame.user;
  // Without a valid centre of mass the limit is 0, and no distance of 0 or more lies below that.
  const auto toPixels = [&](float mm) {
    return user.com.Z > 0 ? Truncate(level.converter->LengthToPixels(user.com.Z, mm)) : 0;
  };
  const auto mark = [&](auto rule) {
    MarkNarrowPixels(level.labels, frame.edges, user.id, user.boundsPix[frame.edges.resolution], rule, m_result.mask);
  };

  if (m_settings.narrowLinesMethod == NearBothEdges) {
    const int limit = toPixels(m_settings.distanceFromEdge);
    mark([limit](int32_t before, int32_t after) { return std::max(before, after) < limit; });
  } else if (m_settings.narrowLinesMethod == NarrowerThanShoulders) {
    const int limit = toPixels(frame.body.narrowLinesShoulderWidthFactor * frame.body.shoulderWidth);
    // The two distances add up to the width at this pixel, so its place across the limb does not
    // matter, unlike in the other method.
    mark([limit](int32_t before, int32_t after) { return before + after < limit; });
  }
}

void HandFilter::ComputeEdgeMasks(const MultiResLevel& level, const EdgeDistances& edges) {
  m_tipSides.Resize(level.depth.Height(), level.depth.Width());
  for (int y = 0; y < level.depth.Height(); ++y) {
    for (int x = 0; x < level.depth.Width(); ++x) {
      const OpenSides open = FindOpenSides(m_settings, level, edges, x, y);
      m_tipSides(x, y) = open.TipSides();
      m_result.mask(x, y) = open.IsNarrow();
    }
  }
}
