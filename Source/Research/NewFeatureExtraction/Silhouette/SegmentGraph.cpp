/*
 * Turns a user's outline into straight segments that know their neighbours. Update collects the
 * pictures, box and center from a frame and hands them to Run, which clears what the last call
 * left, lets the tracer find the contours, and cuts each one where it stops being straight.
 * Points, segments and the map from pixels to points all live in m_contours, which is reused, so a
 * result that a caller holds by reference changes with the next call.
 */
#include "Research/NewFeatureExtraction/Silhouette/SegmentGraph.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float StraightTurn = 0.9330127f;  // the squared cosine of 15 degrees
constexpr float StraightDistance = 1;       // from the chord, in units of the scale
constexpr int FrameMarginPixels = 4;
constexpr int UpscaledBoxMarginPixels = 2;

// The roughness of a body's outline, and the sensor's noise.
constexpr float RoughnessAcrossMm = 40;
constexpr float RoughnessInDepthMm = 80;
constexpr float NoiseShifts = 3;
constexpr float NoisePixelsAtVga = 4;

// Brings the scene's box from the working level to another resolution. From 160 to 320 pixels
// wide, 40 becomes 80, but that coarse pixel also covers 81, so an upscaled box is widened, then
// clipped to the picture.
Rect2D SceneBoxAt(int resolution, const SceneUser& user, const TrackerFrame& frame) {
  if (!user.alive || user.box.IsEmpty()) return {};
  const auto scaled = [&](int pixel) {
    return pixel * ResolutionWidths[resolution] / ResolutionWidths[frame.workLevel];
  };
  const Rect2D box{scaled(user.box.minX), scaled(user.box.minY), scaled(user.box.maxX), scaled(user.box.maxY)};
  if (frame.workLevel >= resolution) return box;
  return box.WidenedBy(UpscaledBoxMarginPixels).ClippedTo(frame.store.GetResolutionEntry(resolution));
}

// A user who is no longer alive gets a zero center, and so a depth of 0 in the input, which Run
// takes to mean that there is no depth to scale by.
Vector3DFP CenterOf(const UserInfo& user, const SceneUser* sceneUser) {
  if (!sceneUser) return Truncate(user.com);
  if (!sceneUser->alive) return {};
  return {sceneUser->Center().x, sceneUser->Center().y, sceneUser->Center().z};
}

// How far a point may stray and still count as on a line: X and Y in pixels, Z in shifts.
// Roughness shrinks with distance while noise does not, so they are added as squares and the noise
// remains as a floor. At 320 pixels wide that floor is 320 * 4 / 640 + 0.5 = 2.5 pixels. It also
// keeps the scale from being 0, by which BuildSegments divides.
XnVector3D ScaleAt(const ContourInput& input) {
  const auto depth = static_cast<float>(input.comDepth);
  const float shifts =
      std::trunc(input.tables.DepthToShiftF(depth + RoughnessInDepthMm) - input.tables.DepthToShiftF(depth));
  const float pixels = input.converter.LengthToPixels(depth, RoughnessAcrossMm);
  const float pixelNoise = static_cast<float>(input.labels.Width()) * NoisePixelsAtVga / ResolutionWidths[VGA] + 0.5f;
  const float pixelScale = std::sqrt(pixelNoise * pixelNoise + pixels * pixels);
  return {pixelScale, pixelScale, std::sqrt(shifts * shifts + NoiseShifts * NoiseShifts)};
}

}  // namespace

SegmentGraph::SegmentGraph(bool useSSE)
    : m_bUseSSE(useSSE), m_simplifier(PolylineSimplifier::Mode::Iterative, StraightTurn, StraightDistance) {}

const Contours& SegmentGraph::Update(const TrackerFrame& frame, const SceneUser* sceneUser) {
  SensorDataStore& store = frame.store;
  const int resolution = std::min(Resolution, store.AnalysisResolution());
  const Vector3DFP center = CenterOf(frame.user, sceneUser);
  return Run({.depth = store.GetDepthLevel(resolution),
              .shift = store.GetShiftLevel(resolution),
              .labels = frame.sceneLabels.GetLevel(resolution),
              .validBox = store.GetResolutionEntry(resolution),
              .converter = store.Converter(resolution),
              .tables = store.Tables(),
              .box = sceneUser ? SceneBoxAt(resolution, *sceneUser, frame) : frame.user.boundsPix[resolution],
              .userId = frame.user.id,
              .comDepth = center.Z},
             center);
}

const Contours& SegmentGraph::Run(const ContourInput& input, const Vector3DFP& center) {
  Prepare(input);
  const Rect2D& box = input.box;
  // At 320x240 this runs from 4 to 315 and from 4 to 235. A box that reaches beyond it is taken to
  // be cut off by the picture's edge.
  const Rect2D inner = input.labels.Bounds().WidenedBy(-FrameMarginPixels);
  m_contours.labels = input.labels;
  m_contours.center = center;
  m_contours.cutAtTop = box.minY < inner.minY;
  m_contours.cutByFrame =
      m_contours.cutAtTop || box.maxY > inner.maxY || box.minX < inner.minX || box.maxX > inner.maxX;
  // With no depth the scale keeps its earlier value.
  if (input.comDepth != 0) m_contours.scale = ScaleAt(input);

  m_tracer->Run(input, m_contours);
  for (const Contour& contour : m_contours.contours)
    BuildSegments(contour, input);
  // Where two points share a pixel, the later one keeps it. The index has 16 bits, so it can't
  // count beyond 32767.
  for (int16_t index = 0; const ContourPoint& point : m_contours.points)
    m_contours.pointAt(point.column, point.row) = index++;
  return m_contours;
}

// Forgets the last frame's segments, and gets the memory for another resolution.
void SegmentGraph::Prepare(const ContourInput& input) {
  // Resets just the pixels that were set, which spares filling the whole map. It has to come
  // before the points are cleared, as they tell which pixels those are, and before the map changes
  // its size.
  for (const ContourPoint& point : m_contours.points)
    m_contours.pointAt(point.column, point.row) = Contours::NoPoint;
  m_contours.points.clear();
  m_contours.segments.clear();

  const int resolution = ResolutionOfWidth(input.labels.Width());
  if (resolution == m_contours.resolution) return;
  const ContourParameters parameters = ContourParameters::ForSegmentGraph(resolution, input.tables);
  // The tracer's parameters depend on the resolution, so it is made anew, while frames of the same
  // resolution return above and keep it.
  m_tracer.emplace(parameters, m_bUseSSE);
  m_contours.pointAt.Assign(input.labels.Height(), input.labels.Width(), Contours::NoPoint);
  m_contours.segments.reserve(parameters.maxPoints);
  m_normalisedPoints.reserve(parameters.maxPoints);
  m_corners.reserve(parameters.maxPoints);
  m_vertices.reserve(parameters.maxPoints);
  m_references.reserve(parameters.maxPoints);
  m_simplifier.Reserve(parameters.maxPoints);
  m_contours.resolution = resolution;
}

// Divides the points by the scale, so that a distance of 1 means the same across the picture and
// in depth, and StraightDistance holds at any range. Each pair of successive vertices becomes a
// segment; fewer than two vertices give none. Vertices count from the contour's start, hence the
// added contour.first.
void SegmentGraph::BuildSegments(const Contour& contour, const ContourInput& input) {
  const XnVector3D inverseScale{1 / m_contours.scale.X, 1 / m_contours.scale.Y, 1 / m_contours.scale.Z};
  m_normalisedPoints.clear();
  m_corners.clear();
  for (const ContourPoint& point : m_contours.PointsOf(contour)) {
    const XnPoint3D& image = point.smoothed;
    m_normalisedPoints.push_back({image.X * inverseScale.X, image.Y * inverseScale.Y, image.Z * inverseScale.Z});
    m_corners.push_back(point.corner);
  }
  m_simplifier.Simplify({m_normalisedPoints, m_normalisedPoints, m_corners}, m_vertices, m_references);
  for (std::size_t i = 1; i < m_vertices.size(); ++i)
    AddSegment(contour.first + m_vertices[i - 1], contour.first + m_vertices[i], contour, input);
}

void SegmentGraph::AddSegment(int firstPoint, int lastPoint, const Contour& contour, const ContourInput& input) {
  const int index = static_cast<int>(m_contours.segments.size());
  int strongCount = 0;
  // Both ends are included, so neighbouring segments share a point. It counts for the strength of
  // both, but ends up belonging to the later one.
  for (int i = firstPoint; i <= lastPoint; ++i) {
    m_contours.points[i].segment = index;
    strongCount += m_contours.points[i].strong;
  }
  const auto inWorld = [&](int point) {
    const XnPoint3D& image = m_contours.points[point].smoothed;
    // The Z of a smoothed point is a shift, not mm, and must be converted first.
    return input.converter.ProjectiveToRealWorld(image.X, image.Y, input.tables.ShiftToDepthF(image.Z));
  };
  // The next index is given before that segment exists, which holds because BuildSegments adds a
  // contour's segments in order without a gap. Strong needs more than half of the points: 3 of 5
  // will do, 2 of 4 will not.
  m_contours.segments.push_back({
      .line = LimbSegment(inWorld(firstPoint), inWorld(lastPoint)),
      .firstPoint = firstPoint,
      .lastPoint = lastPoint,
      .previous = firstPoint == contour.first ? ContourSegment::None : index - 1,
      .next = lastPoint == contour.last ? ContourSegment::None : index + 1,
      .strong = 2 * strongCount > lastPoint - firstPoint + 1,
  });
}
