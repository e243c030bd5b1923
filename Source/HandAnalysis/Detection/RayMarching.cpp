#include "HandAnalysis/Detection/RayMarching.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace RayMarching {

namespace {

constexpr int OutlineStepMm = 80;  // a larger step away from the camera ends the object
constexpr int ReturnStepMm = 80;   // behind something in front, the object goes on no farther from where it was

enum class State { Searching = -1, OnObject, Occluded, Outline, Lost };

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
  int m_nReference;  // the object's depth where the walk last was on it
  int m_nPrevious;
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
    float distance;  // beyond the new centre, pixels
    int depth;
  };
  const ImagePoint direction = Normalized(newCenter - oldCenter);
  const int startDepth = DepthAt(frame, oldCenter);
  if (startDepth == 0) {
    log << " CalcCenterDepth: old center has no depth ";
    return std::nullopt;
  }
  March march(State::OnObject, oldDepth, startDepth);
  log << " CalcCenterDepth: " << march.Code();
  constexpr float NotReached = -10;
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

std::optional<Outline> CalcCenter(std::span<const std::optional<ImagePoint>> points) {
  constexpr int MinPoints = 5;
  constexpr double UpperWeight = 3;
  // Moments of the points, stretched so that the ellipse becomes a circle.
  int count = 0;
  double n = 0, x = 0, y = 0, xx = 0, xy = 0, yy = 0, x3 = 0, xxy = 0, xyy = 0, y3 = 0;
  for (std::size_t i = 0; i < points.size(); ++i) {
    if (!points[i]) continue;
    const double w = i > points.size() / 2 ? UpperWeight : 1;
    const double px = Outline::Height * points[i]->x, py = points[i]->y;
    ++count;
    n += w;
    x += w * px;
    y += w * py;
    xx += w * px * px, xy += w * px * py, yy += w * py * py;
    x3 += w * px * px * px;
    xxy += w * px * px * py;
    xyy += w * px * py * py;
    y3 += w * py * py * py;
  }
  if (count < MinPoints) return std::nullopt;

  // The circle with the least squares of x * x + y * y - 2 * a * x - 2 * b * y - c.
  const double m11 = 2 * (n * xx - x * x), m12 = 2 * (n * xy - x * y), m22 = 2 * (n * yy - y * y);
  const double v1 = n * (x3 + xyy) - (xx + yy) * x, v2 = n * (xxy + y3) - (xx + yy) * y;
  const double determinant = m11 * m22 - m12 * m12;
  if (determinant == 0) return std::nullopt;
  const bool isDegenerate = std::abs(determinant) <= 1e-8;
  const double a = isDegenerate ? 0 : (m22 * v1 - m12 * v2) / determinant;
  const double b = isDegenerate ? 0 : (m11 * v2 - m12 * v1) / determinant;
  const double radius = std::sqrt(std::max(0.0, a * a + b * b + (xx + yy - 2 * (a * x + b * y)) / n));
  return Outline{{static_cast<float>(a / Outline::Height), static_cast<float>(b)}, static_cast<float>(radius)};
}

}  // namespace RayMarching
