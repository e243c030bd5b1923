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
  int x, y;  // pixels
  int z;     // mm
};

// What is measured of the body below a candidate's wrist. Lengths and positions are in mm.
struct Forearm {
  Line3D<float> axis;
  XnPoint3D minEnd, maxEnd;  // the ends of the axis, in its direction
  XnPoint3D elbow, palm;     // the same two: the elbow is the one farther from the candidate
  float elbowInFront = 0;    // how much nearer to the camera the elbow is than the candidate
  float length = 0;
  float width = 0;  // from the axis to the pixel farthest from it
  float area = 0;   // mm2
  float distanceToWrist = 0;
  int inliers = 0;             // pixels close to the axis
  int outliers = 0;            // pixels that were taken for forearm at first, but are not close to it
  int samples = 0;             // pixels in the image of the axis
  int samplesWithoutJump = 0;  // those of them that are not on a narrow object
  int depthJump = 0;           // the sum of the distances in depth between them and the axis

  float AspectRatio() const { return length / width; }
  float CosAlpha() const { return axis.direction.Y; }                     // of the angle with the vertical
  float TanY() const { return (palm.X - elbow.X) / (palm.Y - elbow.Y); }  // of the same angle, seen from the front
  float OutlierShare() const { return static_cast<float>(outliers) / static_cast<float>(inliers + outliers); }
  float PerSample(int sum) const { return samples > 0 ? static_cast<float>(sum) / static_cast<float>(samples) : 0; }
};

// Looks for the forearm of one candidate, in a box below its wrist. The steps come in the order of the methods.
class ForearmSearch {
public:
  ForearmSearch(const ZoDepthMapContainer& frame, const ZoCandidate& candidate, Array2D<uint16_t>& jumpMap,
                Array2D<uint8_t>& markMap)
      : m_frame(frame), m_converter(*frame.converter), m_candidate(candidate), m_jumpMap(jumpMap), m_markMap(markMap) {
    FindSearchBox();
  }

  void UpdateJumpMap(HandEdgeMaps& edges, int maxDepth);
  // Marks what may be forearm and answers its axis.
  Line3D<float> FindForearmPixels(const ConstMap& motion, uint16_t motionThreshold);
  // Drops the pixels that are far from the rough axis and fits a new one to the others.
  Forearm FitAxis(const Line3D<float>& roughAxis);
  void Measure(Forearm& forearm) const;
  void SampleAlongAxis(Forearm& forearm);

private:
  int ToPixels(float mm, int depth) const { return static_cast<int>(mm * m_converter.PixelsPerMm(depth) + 0.5f); }
  XnPoint3D PointAt(int x, int y) const { return ToWorld(m_frame, x, y, m_frame.depth(x, y)); }
  void FindSearchBox();
  template <class Visit>
  void ForEachPixel(const Visit& visit) const {
    for (int y = m_box.minY; y <= m_box.maxY; ++y)
      for (int x = m_box.minX; x <= m_box.maxX; ++x)
        visit(x, y);
  }
  template <class Visit>
  void ForEachForearmPixel(const Visit& visit) const {
    ForEachPixel([&](int x, int y) {
      if (m_markMap(x, y) == ForearmPixel) visit(x, y);
    });
  }
  template <class Visit>
  void ForEachAxisPixel(const Forearm& forearm, const Visit& visit) const;
  static Line3D<float> PrincipalAxis(const LineFitAccumulator& points) {
    return {points.Mean(), GetColumn(ZoPrincipalAxes::Compute(points).axes, 0)};
  }

  const ZoDepthMapContainer& m_frame;
  const WorldPointConverter& m_converter;
  const ZoCandidate& m_candidate;
  Array2D<uint16_t>& m_jumpMap;  // the depth of what is narrow enough for a forearm, else 0
  Array2D<uint8_t>& m_markMap;   // what each pixel was taken for: a Mark
  Wrist m_wrist;
  Box3D<int> m_box;  // where the forearm is looked for: x and y in pixels, z in mm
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
  // The margin shows both sides of an object that reaches out of the box.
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
  forearm.elbowInFront = hand.Z - forearm.elbow.Z;
}

// Goes through the image from one end of the axis to the other, row by row or, for a flat forearm, column by column.
template <class Visit>
void ForearmSearch::ForEachAxisPixel(const Forearm& forearm, const Visit& visit) const {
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
  if (std::abs(forearm.TanY()) > 1) {
    const auto [from, to] = std::minmax({toPixel(a.X, lastX), toPixel(b.X, lastX)});
    for (int x = from; x < to; ++x)
      visit(x, toPixel(slope * static_cast<float>(x) + offset, lastY));
  } else {
    const auto [from, to] = std::minmax({toPixel(a.Y, lastY), toPixel(b.Y, lastY)});
    for (int y = from; y < to; ++y)
      visit(isVertical ? toPixel(a.X, lastX) : toPixel((static_cast<float>(y) - offset) / slope, lastX), y);
  }
}

// The samples begin with the first pixel on the forearm.
void ForearmSearch::SampleAlongAxis(Forearm& forearm) {
  bool onForearm = false;
  ForEachAxisPixel(forearm, [&](int x, int y) {
    const int depth = m_frame.depth(x, y);
    if (depth == 0) return;
    onForearm = onForearm || m_markMap(x, y) == ForearmPixel;
    if (!onForearm) return;
    ++forearm.samples;
    if (m_jumpMap(x, y) == 0) ++forearm.samplesWithoutJump;
    const float axisDepth = forearm.axis.ClosestPoint(PointAt(x, y)).Z;
    forearm.depthJump += static_cast<int>(std::abs(axisDepth - static_cast<float>(depth)));
    m_markMap(x, y) = AxisSample;
  });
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

// A forearm in a log line.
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

constexpr float MaxShareWithoutJump = 0.5f;
constexpr float MaxMeanDepthJumpMm = 50;
constexpr float MaxElbowInFrontMm = 50;
constexpr float MaxDistanceToWristMm = 50;
constexpr float MinAspectRatio = 2.5f;
constexpr float MaxOutlierShare = 0.15f;
constexpr float MinAreaMm2 = 5000;
constexpr float MinCosAlpha = 0.4f;

// A reason to reject a candidate, and what the log says then. The first one that holds counts; the last one has no test
// and means that there is a forearm.
struct Verdict {
  const char* text;
  bool (*rejects)(const Forearm& forearm);
  int details;
};
constexpr Verdict Verdicts[] = {
    {"fForearmArea", [](const Forearm& forearm) { return forearm.area == 0; }, Shape | TanWithY},
    {"too many pixels without X jump",
     [](const Forearm& forearm) { return forearm.PerSample(forearm.samplesWithoutJump) > MaxShareWithoutJump; },
     Shape | Samples | SamplesWithoutJump | Ends},
    {"depth jump", [](const Forearm& forearm) { return forearm.PerSample(forearm.depthJump) > MaxMeanDepthJumpMm; },
     Shape | Samples | Ends},
    {"elbow closer than palm", [](const Forearm& forearm) { return forearm.elbowInFront > MaxElbowInFrontMm; },
     Shape | Elbow | Samples | Ends},
    {"forearm too far from wrist",
     [](const Forearm& forearm) { return forearm.distanceToWrist > MaxDistanceToWristMm; },
     WristAndAngle | Samples | Ends},
    {"forearm aspect ratio", [](const Forearm& forearm) { return forearm.AspectRatio() < MinAspectRatio; },
     Shape | Samples | Ends},
    {"forearm too many outliers", [](const Forearm& forearm) { return forearm.OutlierShare() > MaxOutlierShare; },
     Shape | Samples | Ends},
    {"forearm area too small", [](const Forearm& forearm) { return forearm.area < MinAreaMm2; },
     Shape | Samples | Ends},
    {"forearm angle with Y too large",
     [](const Forearm& forearm) { return std::abs(forearm.CosAlpha()) < MinCosAlpha; }, Shape | Samples | Ends},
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
  while (verdict->rejects && !verdict->rejects(forearm))
    ++verdict;
  LogLine("HandDetector", XN_LOG_VERBOSE)
      << "HandsFilter4 (" << verdict->text << "): label=" << label << " (" << hand.position.X << ", " << hand.position.Y
      << ", " << hand.position.Z << "), Area " << hand.area << " Pixel count " << hand.pixelCount << " Size X "
      << hand.SizeX() << " Size Y " << hand.SizeY() << ForearmText{forearm, verdict->details};
  if (!verdict->rejects) return true;
  candidates.RemoveCandidate(label);
  return false;
}
