/*
 * Turns the depth picture of one user into contours. Run finds the edge pixels, links them into
 * chains, joins the chains' ends, and has AddContour copy each chain into the result and smooth it
 * there. The pools for pixels and chains belong to the tracer and are used again by the next run.
 */
#include "Research/NewFeatureExtraction/Silhouette/ContourTracer.h"

#include "Research/NewFeatureExtraction/Silhouette/ContourSmoothing.h"

ContourTracer::ContourTracer(const ContourParameters& parameters, bool useSSE)
    : m_parameters(parameters), m_edgeMaps(useSSE), m_joining(parameters) {
  m_edges.next.reserve(parameters.maxPoints);
  m_edges.chains.reserve(parameters.maxContours);
}

void ContourTracer::Run(ContourInput input, TracedContours& result) {
  // This comes before the early return, so that an input without contours does not leave the last
  // ones in the result.
  result.points.clear();
  result.contours.clear();
  result.points.reserve(m_parameters.maxPoints);
  result.contours.reserve(m_parameters.maxContours);
  input.box = input.box.ClippedTo(input.labels.Bounds());
  if (input.comDepth == 0 || input.box.minX >= input.box.maxX || input.box.minY >= input.box.maxY) return;

  // This is in millimetres or shifts, chosen by the same depth as the pixel values in
  // EdgeMaps::Find, so linking and joining compare like with like.
  const int edgeThreshold = m_parameters.Thresholds(input.comDepth).edge;
  const std::span<const EdgePixel> pixels = m_edgeMaps.Find(input, m_parameters);
  m_linking.LinkEdgePixels(pixels, input.labels.Width(), edgeThreshold, m_parameters.maxContours, m_edges);
  m_joining.Run(edgeThreshold, m_edges);
  for (const EdgeChain& chain : m_edges.chains)
    AddContour(chain, input, result);
}

void ContourTracer::AddContour(const EdgeChain& chain, const ContourInput& input, TracedContours& result) const {
  const int first = static_cast<int>(result.points.size());
  const int contour = static_cast<int>(result.contours.size());
  for (int index = chain.first; index != EdgeChain::None; index = m_edges.next[index]) {
    const EdgePixel& pixel = m_edges.pixels[index];
    ContourPoint& point = result.points.emplace_back();
    point.column = pixel.column;
    point.row = pixel.row;
    point.shift = input.shift(pixel.column, pixel.row);
    point.world = input.converter.PixelToWorld(pixel.column, pixel.row, input.depth(pixel.column, pixel.row));
    // A contour too short for its window keeps these raw positions, since SmoothContour then
    // changes nothing.
    point.smoothed = point.Image();
    point.smoothedWorld = point.world;
    point.strong = pixel.strong;
    point.contour = contour;
  }
  // The new points are the last ones in the list, so the rest from first on is just this contour.
  const bool smoothed = SmoothContour(std::span(result.points).subspan(first), m_parameters.HalfWindow(input.comDepth),
                                      input.converter, input.tables);
  result.contours.push_back({first, first + chain.pointCount - 1, chain.closed, smoothed});
}
