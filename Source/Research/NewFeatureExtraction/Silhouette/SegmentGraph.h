#pragma once

#include <optional>
#include <vector>

#include "Research/NewFeatureExtraction/Model/Contours.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Silhouette/ContourTracer.h"
#include "SceneAnalysis/Users/SceneUser.h"
#include "SensorUtilities/Geometry/PolylineSimplifier.h"

// A user's contours, cut into straight segments.
class SegmentGraph {
public:
  // At 160x120 a slim wrist is two pixels wide and breaks the contour. That is used only when the frame store has
  // nothing finer.
  static constexpr int Resolution = QVGA;

  explicit SegmentGraph(bool useSSE);

  // The user's box and center are those of the scene analysis's record of him; without one, those of the frame.
  const Contours& Update(const TrackerFrame& frame, const SceneUser* sceneUser);
  // Makes the graph from any picture of one of the six resolutions. The input's depth of the user is that of the
  // center.
  const Contours& Run(const ContourInput& input, const Vector3DFP& center);

  const Contours& Result() const { return m_contours; }

private:
  void Prepare(const ContourInput& input);
  void BuildSegments(const Contour& contour, const ContourInput& input);
  void AddSegment(int firstPoint, int lastPoint, const Contour& contour, const ContourInput& input);

  bool m_bUseSSE;
  std::optional<ContourTracer> m_tracer;  // for the resolution of the contours
  Contours m_contours;

  // These are of the contour that is being cut.
  PolylineSimplifier m_simplifier;
  std::vector<XnPoint3D> m_normalisedPoints;
  std::vector<uint8_t> m_corners;
  std::vector<int> m_vertices;
  std::vector<int> m_references;
};
