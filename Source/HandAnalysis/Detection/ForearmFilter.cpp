#include "HandAnalysis/Detection/ForearmFilter.h"

#include <algorithm>
#include <cmath>

#include "HandAnalysis/FrameLookup.h"
#include "SensorUtilities/Geometry/Line3D.h"
#include "SensorUtilities/Geometry/LineFit.h"
#include "SensorUtilities/Reports/Log.h"

namespace {

enum Mark : uint8_t { NoMark, ForearmPixel, Outlier, AxisSample };

struct Wrist {
  int x, y, z;  // pixels and mm
};

struct Forearm {
  Line3D<float> axis;
  float length = 0;  // mm, as all lengths
  float width = 0;   // from the axis to the pixel farthest from it
  float area = 0;
  float distanceToWrist = 0;
  int inliers = 0;
  int outliers = 0;
  XnPoint3D minEnd, maxEnd;  // the ends of the axis
  XnPoint3D elbow, palm;     // the same, by their distance from the candidate
  int samples = 0;           // pixels along the axis
  int samplesWithoutJump = 0;
  int depthJump = 0;  // the sum of their distances from the axis in depth

  float AspectRatio() const { return length / width; }
  float CosAlpha() const { return axis.direction.Y; }
  float TanY() const { return (palm.X - elbow.X) / (palm.Y - elbow.Y); }
  float ShareOfSamples(int value) const {
    return samples > 0 ? static_cast<float>(value) / static_cast<float>(samples) : 0;
  }
};

// Looks for the forearm of one candidate.
class ForearmSearch {
public:
  ForearmSearch(const ZoDepthMapContainer& frame, const ZoCandidate& candidate, Array2D<uint16_t>& jumpMap,
                Array2D<uint8_t>& markMap)
      : m_frame(frame), m_converter(*frame.converter), m_candidate(candidate), m_jumpMap(jumpMap), m_markMap(markMap) {
    FindSearchBox();
  }

  void UpdateJumpMap(HandEdgeMaps& edges, int maxDepth);
  Line3D<float> FindForearmPixels(const ConstMap& motion, uint16_t motionThreshold);
  Forearm FitAxis(const Line3D<float>& roughAxis);
  void Measure(Forearm& forearm) const;
  void SampleAlongAxis(Forearm& forearm);

private:
  int ToPixels(float mm, int depth) const { return static_cast<int>(mm * m_converter.PixelsPerMm(depth) + 0.5f); }
  XnPoint3D PointAt(int x, int y) const { return ToWorld(m_frame, x, y, m_frame.depth(x, y)); }
  void FindSearchBox();
  template <class F>
  void ForEachPixel(const F& visit) const {
    for (int y = m_box.minY; y <= m_box.maxY; ++y)
      for (int x = m_box.minX; x <= m_box.maxX; ++x)
        visit(x, y);
  }
  template <class F>
  void ForEachForearmPixel(const F& visit) const {
    ForEachPixel([&](int x, int y) {
      if (m_markMap(x, y) == ForearmPixel) visit(x, y);
    });
  }
  static Line3D<float> PrincipalAxis(const LineFitAccumulator& points) {
    return {points.Mean(), GetColumn(ZoPrincipalAxes::Compute(points).axes, 0)};
  }

  const ZoDepthMapContainer& m_frame;
  const WorldPointConverter& m_converter;
  const ZoCandidate& m_candidate;
  Array2D<uint16_t>& m_jumpMap;
  Array2D<uint8_t>& m_markMap;
  Wrist m_wrist;
  Box3D<int> m_box;  // pixels and mm
};

void ForearmSearch::FindSearchBox() {
  constexpr float WristBelowTopMm = 100.0f;
  constexpr float SideMm = 200.0f;
  constexpr float DownMm = 400.0f;
  constexpr int FrontMm = 50;
  constexpr int BackMm = 250;
  const XnPoint3D& p = m_candidate.position;
  const int z = static_cast<int>(p.Z + 0.5f);
  const int x = static_cast<int>(std::floor(m_converter.RealWorldToProjective(p).X + 0.5f));
  m_wrist = {std::clamp(x, 0, m_frame.Width() - 1),
             std::clamp(m_candidate.pixelBox.minY + ToPixels(WristBelowTopMm, z), 0, m_frame.Height() - 1), z};
  m_box = {std::max(m_wrist.x - ToPixels(SideMm, z), 0),
           m_wrist.y,
           std::max(z - FrontMm, 0),
           std::min(m_wrist.x + ToPixels(SideMm, z), m_frame.Width() - 1),
           std::min(m_wrist.y + ToPixels(DownMm, z), m_frame.Height() - 1),
           std::min(z + BackMm, m_frame.MaxDepth())};
}

void ForearmSearch::UpdateJumpMap(HandEdgeMaps& edges, int maxDepth) {
  constexpr NarrowObjects Forearms = {.minStep = 80};
  const int margin =
      static_cast<int>(m_converter.LengthToPixels(m_candidate.position.Z, static_cast<float>(Forearms.maxWidthMm)));
  Rect2D region = {m_box.minX - margin, m_box.minY - margin, m_box.maxX + margin, m_box.maxY + margin};
  edges.ComputeDistanceFromEdges(m_frame, region, Forearms, maxDepth, m_jumpMap);
}

Line3D<float> ForearmSearch::FindForearmPixels(const ConstMap& motion, uint16_t motionThreshold) {
  LineFitAccumulator points;
  ForEachPixel([&](int x, int y) {
    const int depth = m_frame.depth(x, y);
    if (depth < m_box.minZ || depth > m_box.maxZ || m_jumpMap(x, y) == 0) return;
    if (!motion.Empty() && motion(x, y) < motionThreshold) return;
    points.AddPoint(PointAt(x, y));
    m_markMap(x, y) = ForearmPixel;
  });
  return PrincipalAxis(points);
}

Forearm ForearmSearch::FitAxis(const Line3D<float>& roughAxis) {
  constexpr float MaxDistanceMm = 70.0f;
  Forearm forearm;
  LineFitAccumulator points;
  ForEachForearmPixel([&](int x, int y) {
    const XnPoint3D p = PointAt(x, y);
    if (roughAxis.DistanceToPoint(p) < MaxDistanceMm) {
      points.AddPoint(p);
      ++forearm.inliers;
    } else {
      m_markMap(x, y) = Outlier;
      ++forearm.outliers;
    }
  });
  forearm.axis = PrincipalAxis(points);
  return forearm;
}

void ForearmSearch::Measure(Forearm& forearm) const {
  const Line3D<float>& axis = forearm.axis;
  forearm.distanceToWrist = axis.DistanceToPoint(ToWorld(m_frame, m_wrist.x, m_wrist.y, m_wrist.z));
  float min = 1000;
  float max = 0;
  ForEachForearmPixel([&](int x, int y) {
    const XnPoint3D p = PointAt(x, y);
    const float t = axis.Project(p);
    min = std::min(min, t);
    max = std::max(max, t);
    forearm.width = std::max(forearm.width, axis.DistanceToPoint(p));
    forearm.area += m_converter.PixelArea(m_frame.depth(x, y));
  });
  forearm.length = max - min;
  forearm.minEnd = axis.GetPoint(min);
  forearm.maxEnd = axis.GetPoint(max);
  const XnPoint3D& hand = m_candidate.position;
  const bool isMinEndElbow = SquaredDistance3(forearm.minEnd, hand) >= SquaredDistance3(forearm.maxEnd, hand);
  forearm.elbow = isMinEndElbow ? forearm.minEnd : forearm.maxEnd;
  forearm.palm = isMinEndElbow ? forearm.maxEnd : forearm.minEnd;
}

// Goes through the image from one end to the other, row by row or, for a flat forearm, column by column.
void ForearmSearch::SampleAlongAxis(Forearm& forearm) {
  const int lastX = m_frame.Width() - 1;
  const int lastY = m_frame.Height() - 1;
  const auto toPixel = [](float value, int last) {  // what is no number lies on the first pixel
    return value > 0 ? static_cast<int>(std::min(value + 0.5f, static_cast<float>(last))) : 0;
  };
  const XnPoint3D a = m_converter.RealWorldToProjective(forearm.minEnd);
  const XnPoint3D b = m_converter.RealWorldToProjective(forearm.maxEnd);
  const bool isVertical = std::abs(a.X - b.X) <= 0.01f;
  const float slope = (a.Y - b.Y) / (a.X - b.X);
  const float offset = (a.X * b.Y - b.X * a.Y) / (a.X - b.X);

  bool onForearm = false;
  const auto sample = [&](int x, int y) {
    const int depth = m_frame.depth(x, y);
    if (depth == 0) return;
    onForearm = onForearm || m_markMap(x, y) == ForearmPixel;
    if (!onForearm) return;
    ++forearm.samples;
    if (m_jumpMap(x, y) == 0) ++forearm.samplesWithoutJump;
    forearm.depthJump +=
        static_cast<int>(std::abs(forearm.axis.ClosestPoint(PointAt(x, y)).Z - static_cast<float>(depth)));
    m_markMap(x, y) = AxisSample;
  };
  if (std::abs(forearm.TanY()) > 1) {
    const auto [from, to] = std::minmax({toPixel(a.X, lastX), toPixel(b.X, lastX)});
    for (int x = from; x < to; ++x)
      sample(x, toPixel(slope * static_cast<float>(x) + offset, lastY));
  } else {
    const auto [from, to] = std::minmax({toPixel(a.Y, lastY), toPixel(b.Y, lastY)});
    for (int y = from; y < to; ++y)
      sample(isVertical ? toPixel(a.X, lastX) : toPixel((static_cast<float>(y) - offset) / slope, lastX), y);
  }
}

// Which measures a log line shows.
enum Detail {
  Shape = 1,
  WristAndAngle = 2,
  TanWithY = 4,
  Elbow = 8,
  Samples = 16,
  SamplesWithoutJump = 32,
  Ends = 64,
};

struct ForearmText {
  const Forearm& forearm;
  int details;
};
std::ostream& operator<<(std::ostream& stream, const ForearmText& text) {
  const Forearm& f = text.forearm;
  if (text.details & Shape)
    stream << " Length " << f.length << " Width " << f.width << " Aspect Ratio " << f.AspectRatio() << " Dist to wrist "
           << f.distanceToWrist << " Area " << f.area << " iCount " << f.inliers << " iCountOutliers " << f.outliers
           << " Cos alpha " << f.CosAlpha();
  if (text.details & WristAndAngle) stream << " Dist to wrist " << f.distanceToWrist << " Cos alpha " << f.CosAlpha();
  if (text.details & TanWithY) stream << " Tan with Y " << f.TanY();
  if (text.details & Elbow) stream << " Elbow " << f.elbow;
  if (text.details & Samples)
    stream << " iDepthJumpFromPrincipalAxis " << f.depthJump << " iNumPixelsAlongPrincipalAxis " << f.samples;
  if (text.details & SamplesWithoutJump) stream << " iNumPixelsNotOnHorizontalNarrowLine=" << f.samplesWithoutJump;
  if (text.details & Ends) stream << " vMaxLength " << f.maxEnd << " vMinLength " << f.minEnd;
  return stream;
}

struct Verdict {
  const char* text;
  bool (*rejects)(const Forearm& forearm, const ZoCandidate& hand);
  int details;
};
using F = const Forearm&;
using H = const ZoCandidate&;
constexpr Verdict Verdicts[] = {
    {"fForearmArea", [](F f, H) { return f.area == 0; }, Shape | TanWithY},
    {"too many pixels without X jump", [](F f, H) { return f.ShareOfSamples(f.samplesWithoutJump) > 0.5f; },
     Shape | Samples | SamplesWithoutJump | Ends},
    {"depth jump", [](F f, H) { return f.ShareOfSamples(f.depthJump) > 50; }, Shape | Samples | Ends},
    {"elbow closer than palm", [](F f, H hand) { return hand.position.Z - f.elbow.Z > 50; },
     Shape | Elbow | Samples | Ends},
    {"forearm too far from wrist", [](F f, H) { return f.distanceToWrist > 50; }, WristAndAngle | Samples | Ends},
    {"forearm aspect ratio", [](F f, H) { return f.AspectRatio() < 2.5f; }, Shape | Samples | Ends},
    {"forearm too many outliers",
     [](F f, H) { return static_cast<float>(f.outliers) / static_cast<float>(f.inliers + f.outliers) > 0.15f; },
     Shape | Samples | Ends},
    {"forearm area too small", [](F f, H) { return f.area < 5000; }, Shape | Samples | Ends},
    {"forearm angle with Y too large", [](F f, H) { return std::abs(f.CosAlpha()) < 0.4f; }, Shape | Samples | Ends},
    {"forearm detected", nullptr, Shape | Ends},
};

}  // namespace

void ForearmFilter::Begin(const ZoDepthMapContainer& frame) {
  if (m_jumpMap.Columns() != frame.Width()) m_jumpMap.Assign(frame.Height(), frame.Width(), 0);
  m_markMap.Assign(frame.Height(), frame.Width(), NoMark);
}

bool ForearmFilter::HandsFilter4(const ZoDepthMapContainer& frame, HandEdgeMaps& edges, int maxDepth,
                                 const ConstMap& motion, uint16_t motionThreshold, ZoPointBox& candidates, int label) {
  const ZoCandidate& hand = candidates[label];
  if (!hand.Exists()) return true;

  ForearmSearch search(frame, hand, m_jumpMap, m_markMap);
  search.UpdateJumpMap(edges, maxDepth);
  Forearm forearm = search.FitAxis(search.FindForearmPixels(motion, motionThreshold));
  search.Measure(forearm);
  if (forearm.area > 0) search.SampleAlongAxis(forearm);

  const Verdict* verdict = Verdicts;
  while (verdict->rejects && !verdict->rejects(forearm, hand))
    ++verdict;
  LogLine("HandDetector", XN_LOG_VERBOSE)
      << "HandsFilter4 (" << verdict->text << "): label=" << label << " (" << hand.position.X << ", " << hand.position.Y
      << ", " << hand.position.Z << "), Area " << hand.area << " Pixel count " << hand.pixelCount << " Size X "
      << hand.SizeX() << " Size Y " << hand.SizeY() << ForearmText{forearm, verdict->details};
  if (!verdict->rejects) return true;
  candidates.RemoveCandidate(label);
  return false;
}
