#include "HandAnalysis/Detection/RayMarching.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "HandAnalysis/FrameLookup.h"

namespace RayMarching {

namespace {

constexpr int OutlineStepMm = 80;  // a larger step away from the camera ends the object
constexpr int ReturnStepMm = 80;   // behind something in front, the object goes on no farther from where it was

enum class State {
  Searching = -1,  // there was no depth at the start: the object has not been met yet
  OnObject,
  Occluded,  // something in front hides the object
  Outline,   // the object ended
  Lost,      // the object was not seen again behind what hid it
};

// Where a walk is with respect to the object.
class March {
public:
  March(State state, int reference, int startDepth)
      : m_nState(state), m_nReference(reference), m_nPrevious(startDepth) {}

  void Step(int depth) {
    m_nState = Next(depth);
    if (m_nState == State::OnObject) m_nReference = depth;
    m_nPrevious = depth;
  }
  bool HasEnded() const { return m_nState == State::Outline || m_nState == State::Lost; }
  bool IsOnObject() const { return m_nState == State::OnObject; }
  bool IsAtOutline() const { return m_nState == State::Outline; }
  int Code() const { return static_cast<int>(m_nState); }
  int PreviousDepth() const { return m_nPrevious; }

private:
  State Next(int depth) const {
    const bool hasReturned = depth != 0 && std::abs(depth - m_nReference) < ReturnStepMm;
    switch (m_nState) {
      case State::Searching:
        if (hasReturned) return State::OnObject;
        return depth != 0 && depth < m_nReference - ReturnStepMm ? State::Occluded : State::Searching;
      case State::OnObject:
        if (depth == 0 || depth > m_nReference + OutlineStepMm) return State::Outline;
        return depth < m_nReference - OutlineStepMm ? State::Occluded : State::OnObject;
      case State::Occluded:
        if (depth == 0) return State::Lost;
        return hasReturned && depth > m_nPrevious + OutlineStepMm ? State::OnObject : State::Occluded;
      default:
        return m_nState;
    }
  }

  State m_nState;
  int m_nReference;  // mm, the object's depth where the walk last was on it
  int m_nPrevious;   // mm, the depth of the last pixel
};

}  // namespace

std::optional<ImagePoint> MarchRay(const ZoDepthMapContainer& frame, const Ray& ray, int minSteps, int maxSteps,
                                   LogLine& log) {
  const int startDepth = DepthAt(frame, ray.start);
  March march(startDepth == 0 ? State::Searching : State::OnObject, ray.startDepth, startDepth);
  log << '[' << ray.startDepth << '/' << startDepth << "] " << march.Code();
  ImagePoint last = ray.start;
  bool isLongEnough = false;
  for (int s = 0; s < maxSteps && !march.HasEnded(); ++s) {
    const ImagePoint point = ray.start + ray.direction * static_cast<float>(s);
    march.Step(DepthAt(frame, point));
    log << march.Code() << '[' << march.PreviousDepth() << "] ";
    if (!march.IsOnObject()) continue;
    last = point;
    isLongEnough = isLongEnough || s >= minSteps;
  }
  if (!march.IsAtOutline() || !isLongEnough) return std::nullopt;
  return last;
}

std::optional<int> CalcCenterDepth(const ZoDepthMapContainer& frame, ImagePoint oldCenter, int oldDepth,
                                   ImagePoint newCenter, int steps, LogLine& log) {
  struct Sample {
    float distance;  // pixels beyond the new center
    int depth;       // mm
  };
  const ImagePoint direction = Normalized(newCenter - oldCenter);
  const int startDepth = DepthAt(frame, oldCenter);
  if (startDepth == 0) {
    log << " CalcCenterDepth: old center has no depth ";
    return std::nullopt;
  }
  March march(State::OnObject, oldDepth, startDepth);
  log << " CalcCenterDepth: " << march.Code();
  constexpr float NotReached = -10;  // a distance that no sample beyond the center has
  Sample before = {0, oldDepth};
  Sample after = {NotReached, oldDepth};
  float last = Dot(oldCenter - newCenter, direction);
  for (int s = 0; s < steps && !march.HasEnded(); ++s) {
    const ImagePoint point = oldCenter + direction * static_cast<float>(s);
    const int depth = DepthAt(frame, point);
    march.Step(depth);
    log << march.Code() << '[' << march.PreviousDepth() << "] ";
    if (!march.IsOnObject()) continue;
    last = Dot(point - newCenter, direction);
    if (last <= 0) before = {last, depth};
    if (last >= 0) after = {last, depth};
  }
  if (march.IsAtOutline() && last < 0) {
    log << "\nwhere<0 -- using old depth";
    return std::nullopt;
  }
  if (after.distance == NotReached || after.distance == before.distance) {
    log << "\nusing old depth: " << before.depth;
    return before.depth;
  }
  const float depth =
      (static_cast<float>(before.depth) * after.distance - static_cast<float>(after.depth) * before.distance) /
      (after.distance - before.distance);
  log << "\ninterpolated depth (" << before.distance << ',' << after.distance << "): " << static_cast<int>(depth);
  return static_cast<int>(depth);
}

namespace {

struct Circle {
  double centerX, centerY;
  double radius;
};

// The weighted sums over points that the fit of a circle needs.
struct CircleMoments {
  double weight = 0;
  double x = 0, y = 0;
  double xx = 0, xy = 0, yy = 0;
  double x3 = 0, xxy = 0, xyy = 0, y3 = 0;

  void Add(double px, double py, double w) {
    weight += w;
    x += w * px;
    y += w * py;
    xx += w * px * px;
    xy += w * px * py;
    yy += w * py * py;
    x3 += w * px * px * px;
    xxy += w * px * px * py;
    xyy += w * px * py * py;
    y3 += w * py * py * py;
  }
};

// The circle x * x + y * y = 2 * a * x + 2 * b * y + c that leaves the least squares. Nothing for points on a line.
std::optional<Circle> FitCircle(const CircleMoments& m) {
  constexpr double SmallestDeterminant = 1e-8;
  const double m11 = 2 * (m.weight * m.xx - m.x * m.x);
  const double m12 = 2 * (m.weight * m.xy - m.x * m.y);
  const double m22 = 2 * (m.weight * m.yy - m.y * m.y);
  const double v1 = m.weight * (m.x3 + m.xyy) - (m.xx + m.yy) * m.x;
  const double v2 = m.weight * (m.xxy + m.y3) - (m.xx + m.yy) * m.y;
  const double determinant = m11 * m22 - m12 * m12;
  if (determinant == 0) return std::nullopt;
  const bool isDegenerate = std::abs(determinant) <= SmallestDeterminant;
  const double a = isDegenerate ? 0 : (m22 * v1 - m12 * v2) / determinant;
  const double b = isDegenerate ? 0 : (m11 * v2 - m12 * v1) / determinant;
  const double c = (m.xx + m.yy - 2 * (a * m.x + b * m.y)) / m.weight;
  return Circle{a, b, std::sqrt(std::max(0.0, a * a + b * b + c))};
}

}  // namespace

std::optional<Outline> CalcCenter(std::span<const std::optional<ImagePoint>> points) {
  constexpr int MinPoints = 5;
  constexpr double UpperWeight = 3;
  int count = 0;
  CircleMoments moments;  // of the points stretched sideways, so that the ellipse becomes a circle
  for (std::size_t i = 0; i < points.size(); ++i) {
    if (!points[i]) continue;
    ++count;
    moments.Add(Outline::Height * points[i]->x, points[i]->y, i > points.size() / 2 ? UpperWeight : 1);
  }
  if (count < MinPoints) return std::nullopt;
  const std::optional<Circle> circle = FitCircle(moments);
  if (!circle) return std::nullopt;
  return Outline{{static_cast<float>(circle->centerX / Outline::Height), static_cast<float>(circle->centerY)},
                 static_cast<float>(circle->radius)};
}

}  // namespace RayMarching
