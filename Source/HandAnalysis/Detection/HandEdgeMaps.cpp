#include "HandAnalysis/Detection/HandEdgeMaps.h"

#include <algorithm>

#include "HandAnalysis/Detection/HandEdgeKernels.h"

namespace {

// Columns at the left side of a region whose steps are not to be trusted, by resolution.
constexpr int ColumnsWithoutSteps[ResolutionCount + 1] = {0, 2, 3, 5, 0, 0, 0};

// A row of pixels between two columns.
struct EdgeRow {
  int first, last;
  const uint16_t* depth;         // mm
  const int16_t* stepFromLeft;   // mm
  const uint16_t* belowTopEdge;  // pixels; nullptr when it does not matter
};

// Walks over a row, to the right (1) or to the left (-1), and tells for each pixel after the first how many pixels
// farther an object may reach whose near side is the last step towards the camera.
template <int Direction, class Width, class Visit>
void ForEachReach(const EdgeRow& row, int minStep, const Width& widthAt, const Visit& visit) {
  int reach = 0;
  for (int i = 1; i <= row.last - row.first; ++i) {
    const int x = Direction > 0 ? row.first + i : row.last - i;
    const int stepNearer = Direction > 0 ? -row.stepFromLeft[x] : row.stepFromLeft[x + 1];
    if (row.belowTopEdge && row.belowTopEdge[x] >= FarFromTopEdge)
      reach = 0;
    else if (stepNearer > minStep)
      reach = widthAt(row.depth[x]);
    else
      reach = std::max(reach - 1, 0);
    visit(x, reach);
  }
}

}  // namespace

void HandEdgeMaps::ComputeSobel(const ZoDepthMapContainer& frame, Rect2D& region) {
  region.minX &= ~7;
  region.maxX |= 7;
  m_stepFromLeft.Resize(frame.Height(), frame.Width());
  m_stepToAbove.Resize(frame.Height(), frame.Width());
  VectorPath::ComputeSteps(frame.depth.Data(), frame.Width(), region, ColumnsWithoutSteps[frame.Resolution()],
                           m_stepFromLeft.Data(), m_stepToAbove.Data());
}

void HandEdgeMaps::ComputeVerticalDistance(const ZoDepthMapContainer& frame, const Rect2D& region) {
  constexpr int MaxDistanceMm = 150;
  constexpr int MinStepMm = 150;
  const int limit = static_cast<int>(MaxDistanceMm / ((1 << EdgeDepthShift) * frame.converter->PixelSizeFactor()));
  m_verticalDistance.Resize(frame.Height(), frame.Width());
  std::fill_n(&m_verticalDistance(region.minX, region.minY), region.Width(), FarFromTopEdge);
  m_edgeDepth.assign(region.Width(), FarDepthMm);  // no edge yet
  for (int y = region.minY + 1; y <= region.maxY; ++y)
    VectorPath::CountBelowTopEdge(&frame.depth(region.minX, y), &m_stepToAbove(region.minX, y),
                                  &m_verticalDistance(region.minX, y - 1), region.Width(), MinStepMm, limit,
                                  m_edgeDepth.data(), &m_verticalDistance(region.minX, y));
}

void HandEdgeMaps::ComputeDistanceFromEdges(const ZoDepthMapContainer& frame, Rect2D& region,
                                            const NarrowObjects& objects, int maxDepth, Array2D<uint16_t>& output) {
  const int leftMargin = frame.Width() / 80;
  region = region.ClippedTo({leftMargin, 0, frame.Width() - 1, frame.Height() - 1});
  const auto widthInPixels = [&](int depth) {
    return static_cast<int>(frame.converter->PixelsPerMm(depth) * static_cast<float>(objects.maxWidthMm) + 0.5f);
  };
  m_reachFromLeft.resize(frame.Width());
  for (int y = region.minY; y <= region.maxY - 2; ++y) {
    const EdgeRow row = {region.minX, region.maxX, frame.depth.Row(y), m_stepFromLeft.Row(y),
                         objects.nearTopEdge ? m_verticalDistance.Row(y) : nullptr};
    m_reachFromLeft[row.first] = 0;
    ForEachReach<1>(row, objects.minStep, widthInPixels,
                    [&](int x, int reach) { m_reachFromLeft[x] = static_cast<uint16_t>(reach); });

    uint16_t* out = output.Row(y);
    ForEachReach<-1>(row, objects.minStep, widthInPixels, [&](int x, int reachFromRight) {
      const int depth = row.depth[x];
      const int reachFromLeft = m_reachFromLeft[x];
      const bool isNarrow = objects.nearTopEdge ? reachFromLeft > 0 && reachFromRight > 0
                                                : reachFromLeft + reachFromRight > widthInPixels(depth);
      out[x] = isNarrow && depth < maxDepth ? row.depth[x] : uint16_t{0};
    });
  }
}
