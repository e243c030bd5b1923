#include "HandAnalysis/Detection/HandEdgeMaps.h"

#include <algorithm>

#include "HandAnalysis/Detection/HandEdgeKernels.h"

namespace {

constexpr uint16_t NoEdgeYet = 10000;  // mm

// Columns at the left side of a region whose steps are not to be trusted, by resolution.
constexpr int ColumnsWithoutSteps[ResolutionCount + 1] = {0, 2, 3, 5, 0, 0, 0};

}  // namespace

void HandEdgeMaps::ComputeSobel(const ZoDepthMapContainer& frame, Rect2D& region) {
  region.minX &= ~7;
  region.maxX |= 7;
  m_gradientX.Resize(frame.Height(), frame.Width());
  m_gradientAux.Resize(frame.Height(), frame.Width());
  VectorPath::ComputeSteps(frame.depth.Data(), frame.Width(), region, ColumnsWithoutSteps[frame.Resolution()],
                           m_gradientX.Data(), m_gradientAux.Data());
}

void HandEdgeMaps::ComputeVerticalDistance(const ZoDepthMapContainer& frame, const Rect2D& region) {
  constexpr int MaxDistanceMm = 150;
  constexpr int MinStepMm = 150;
  const int limit = static_cast<int>(MaxDistanceMm / (16 * frame.converter->PixelSizeFactor()));
  m_verticalDistance.Resize(frame.Height(), frame.Width());
  std::fill_n(&m_verticalDistance(region.minX, region.minY), region.Width(), FarFromTopEdge);
  m_edgeDepth.assign(region.Width(), NoEdgeYet);
  for (int y = region.minY + 1; y <= region.maxY; ++y)
    VectorPath::CountBelowTopEdge(&frame.depth(region.minX, y), &m_gradientAux(region.minX, y),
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
  m_pixelsLeft.resize(frame.Width());
  for (int y = region.minY; y <= region.maxY - 2; ++y) {
    const uint16_t* depth = frame.depth.Row(y);
    const int16_t* step = m_gradientX.Row(y);
    const uint16_t* below = objects.nearTopEdge ? m_verticalDistance.Row(y) : nullptr;
    const auto isFarFromTop = [below](int x) { return below && below[x] >= FarFromTopEdge; };

    int left = 0;
    m_pixelsLeft[region.minX] = 0;
    for (int x = region.minX + 1; x <= region.maxX; ++x) {
      left = isFarFromTop(x) ? 0 : step[x] < -objects.minStep ? widthInPixels(depth[x]) : std::max(left - 1, 0);
      m_pixelsLeft[x] = static_cast<uint16_t>(left);
    }
    uint16_t* out = output.Row(y);
    int right = 0;
    for (int x = region.maxX - 1; x >= region.minX; --x) {
      right = isFarFromTop(x) ? 0 : step[x + 1] > objects.minStep ? widthInPixels(depth[x]) : std::max(right - 1, 0);
      const bool isNarrow =
          objects.nearTopEdge ? m_pixelsLeft[x] > 0 && right > 0 : m_pixelsLeft[x] + right > widthInPixels(depth[x]);
      out[x] = isNarrow && depth[x] < maxDepth ? depth[x] : uint16_t{0};
    }
  }
}
