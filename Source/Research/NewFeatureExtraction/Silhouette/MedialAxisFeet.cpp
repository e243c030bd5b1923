#include "Research/NewFeatureExtraction/Silhouette/MedialAxisFeet.h"

#include <cmath>
#include <cstdlib>

#include "SensorUtilities/Frames/Projection.h"
#include "SensorUtilities/Geometry/LineFit.h"

namespace {

// Shares of the lower leg's length, from the end of the line.
constexpr float AnkleShare = 0.2f;
constexpr float ShinTopShare = 0.75f;

constexpr int MinShinPoints = 4;
constexpr float MaxShinWidthInRadii = 3;

// The points of a line in millimetres, counted from its end.
struct WorldLine {
  const AxisEnd& end;
  const WorldPointConverter& converter;

  XnPoint3D operator[](int i) const { return converter.PixelToWorld(end[i].pixel.x, end[i].pixel.y, end[i].depth); }

  LineFitAccumulator Moments(int first, int last) const {
    LineFitAccumulator moments;
    for (int i = first; i <= last; ++i)
      moments.AddPoint((*this)[i]);
    return moments;
  }

  // Through the mean of these points, towards the end.
  Line3D<float> Fit(int first, int last) const {
    Line3D<float> line = Moments(first, last).FitLine();
    if (line.ProjectOnDirection((*this)[first] - (*this)[last]) < 0) line.direction = -line.direction;
    return line;
  }
};

std::optional<int> FindAnkle(const WorldLine& points, int shinTop, float lowerLegLength) {
  const Line3D<float> leg = points.Fit(0, shinTop);
  const float anklePlace = leg.Project(points[0]) - AnkleShare * lowerLegLength;
  for (int i = 1; i <= shinTop; ++i)
    if (leg.Project(points[i]) <= anklePlace) return i;
  return {};
}

// A slanting leg lies on lines of both courses, and only one is to give its foot.
bool KeepsToCourse(const AxisEnd& end, int ankle, int shinTop) {
  const Pixel shin = end[ankle].pixel - end[shinTop].pixel;
  return (std::abs(shin.x) <= std::abs(shin.y)) == (end.course == AxisCourse::Down);
}

float AverageWidth(const AxisEnd& end, int first, int last) {
  int64_t sum = 0;
  for (int i = first; i <= last; ++i)
    sum += end[i].width;
  return static_cast<float>(sum) / static_cast<float>(last - first + 1);
}

// The width is in pixels across the course, which cuts a slanting shin at a slant.
float MaxShinWidth(const Line3D<float>& shin, AxisCourse course, const WorldPointConverter& converter, float radius) {
  const float straightness = std::abs(Along(course, ProjectLineToImage(converter, shin).direction));
  return converter.LengthToPixels(shin.origin.Z, MaxShinWidthInRadii * radius) / straightness;
}

}  // namespace

std::optional<MedialAxisFootCandidate> DetectFoot(const AxisEnd& end, const WorldPointConverter& converter,
                                                  const BodyParameters& body, float centerOfMassY) {
  const WorldLine points{end, converter};
  const bool pointsUp = end.course == AxisCourse::Down && !end.isLast;
  if (pointsUp || points[0].Y > centerOfMassY) return {};

  const float pixelsPerMm = converter.PixelsPerMm(converter.ClampDepth(end[0].depth));
  const int shinTop = Truncate(ShinTopShare * body.lowerLegLength * pixelsPerMm);
  if (end.Count() <= shinTop) return {};

  const std::optional<int> ankle = FindAnkle(points, shinTop, body.lowerLegLength);
  if (!ankle || shinTop - *ankle + 1 < MinShinPoints || !KeepsToCourse(end, *ankle, shinTop)) return {};

  // Fitted once more without the foot, which sticks out.
  const Line3D<float> shin = points.Fit(*ankle, shinTop);
  if (MaxShinWidth(shin, end.course, converter, body.lowerLegRadius) < AverageWidth(end, *ankle, shinTop)) return {};
  return MedialAxisFootCandidate{shin.ClosestPoint(points.Moments(0, *ankle - 1).Mean()), shin.direction};
}
