/*
 * Finds the outline of a head in a depth picture by walking straight rays outwards from a starting
 * place until they meet an edge. The ends of the good rays are then fitted with an upright ellipse
 * of fixed proportions. A separate walk from the old center towards the new one gives the depth
 * there, with the mean depth of the rays to fall back on. A ray's index stands for its direction
 * throughout, and both the weights of the fit and the search for gaps rely on that order.
 */
#include "Research/NewFeatureExtraction/Limbs/HeadRays.h"

#include <algorithm>
#include <numbers>

#include "SensorUtilities/Maps/RayStep.h"

namespace {

// Places along a ray are in 1/1024 of a pixel, so that slanting steps add up without floating
// point.
constexpr int PixelBits = 10;
constexpr int JumpMm = 80;
constexpr RayStepParams HeadSurface{.edgeThresholdMm = JumpMm, .frontThresholdMm = JumpMm};

constexpr int MinRayCount = 5;
// An ellipse 60 pixels from center to top is 50 from center to side.
constexpr double WidthPerHeight = 5.0 / 6;
constexpr double UpwardRayWeight = 3;  // the lower ones may end at the neck or the shoulders

// A step is one pixel long, so the number of steps is also the distance in pixels. As y grows
// downwards, the first half of the circle points down and the second half up.
const std::array<Pixel, HeadRayCount> DirectionsQ10 = [] {
  std::array<Pixel, HeadRayCount> directions;
  for (int i = 0; i < HeadRayCount; ++i) {
    const float angle = static_cast<float>(i) * (2 * std::numbers::pi_v<float> / HeadRayCount);
    directions[i] = ToFixedPoint(ImagePoint{std::cos(angle), std::sin(angle)}, PixelBits);
  }
  return directions;
}();

// Beyond the expected edge, whatever is not the user and lies any deeper ends the ray. While it is covered, a greater
// depth alone does not.
void StepRayOuter(RayStepState& ray, int depth, Pixel pixel, const UserPixelTest& user) {
  if (ray.phase == RayPhase::OffSurface) return ClassifyRayStep(HeadSurface, ray, depth, ToImagePoint(pixel));

  // Measured from the last depth seen on the surface, not from the last pixel, so a cover does not
  // shift the comparison.
  const int step = depth - ray.referenceDepth;
  const bool isBeyondUser = depth == 0 || (step > 0 && !user.Contains(pixel));
  if (ray.phase == RayPhase::OnSurface) {
    if (isBeyondUser || step > JumpMm)
      ray.phase = RayPhase::EndedAtEdge;
    else if (step < -JumpMm)
      ray.phase = RayPhase::Covered;
  } else if (isBeyondUser) {
    // The edge went by unseen behind the cover, so such a ray gives no end.
    ray.phase = RayPhase::LostWhileCovered;
  } else if (depth > ray.currentDepth + JumpMm && std::abs(step) < 2 * JumpMm) {
    // Coming back takes a jump away from the cover and a depth near the old surface. With the
    // surface at 2000 mm and a hand at 1800, a user's pixel at 1990 is 190 behind the hand and 10
    // off the surface, so the ray goes on.
    ray.phase = RayPhase::OnSurface;
  }

  ray.currentDepth = depth;
  if (ray.phase == RayPhase::OnSurface) {
    ray.referenceDepth = depth;
    ray.referencePoint = ToImagePoint(pixel);
  }
}

Pixel NearestPixel(Pixel placeQ10) {
  return {RoundShift(placeQ10.x, PixelBits), RoundShift(placeQ10.y, PixelBits)};
}

// The state comes by value, so all rays start alike. The bounds must lie within the picture, since
// the depth is read without a further check.
HeadRay CastRay(const UserPixelTest& picture, const Rect2D& bounds, RayStepState ray, Pixel placeQ10,
                Pixel directionQ10, const HeadRayLengths& lengths) {
  int depthSum = 0, samples = 0;
  bool isLongEnough = false;
  for (int i = 0; i < lengths.most && !ray.HasEnded(); ++i, placeQ10 = placeQ10 + directionQ10) {
    const Pixel pixel = NearestPixel(placeQ10);
    if (!bounds.Contains(pixel.x, pixel.y)) break;
    const int depth = picture.depth(pixel.x, pixel.y);
    // Up to the inner length the common rule decides; farther out, where the edge is expected, the
    // stricter one does.
    if (i <= lengths.inner)
      ClassifyRayStep(HeadSurface, ray, depth, ToImagePoint(pixel), &picture);
    else
      StepRayOuter(ray, depth, pixel, picture);
    if (ray.phase != RayPhase::OnSurface) continue;
    depthSum += depth;
    ++samples;
    // Only steps on the surface count. With a least length of 10, a ray whose last surface pixel
    // is at step 9 fails even if the edge follows at step 10.
    isLongEnough = i >= lengths.least;
  }
  // Rays that leave the bounds, run to their full length or get lost behind a cover fail here. A
  // ray that is long enough has at least one sample, so the division is sound.
  if (ray.phase != RayPhase::EndedAtEdge || !isLongEnough) return {};
  return {true, Truncate(ray.referencePoint), depthSum / samples};
}

// Sums over the ends of the rays, each by its weight. R is the squared distance from the picture's corner once the
// picture is stretched sideways, so that a head is a circle.
struct CircleSums {
  static constexpr double Stretch = 1 / WidthPerHeight;

  double total = 0;
  double x = 0, y = 0, r = 0;
  double xx = 0, xy = 0, yy = 0;
  double xr = 0, yr = 0;

  void Add(const Pixel& end, double weight) {
    const double endX = end.x, endY = end.y, endR = Stretch * Stretch * endX * endX + endY * endY;
    total += weight;
    x += weight * endX;
    y += weight * endY;
    r += weight * endR;
    xx += weight * endX * endX;
    xy += weight * endX * endY;
    yy += weight * endY * endY;
    xr += weight * endX * endR;
    yr += weight * endY * endR;
  }
};

// Each good ray counts once, however many pixels it crossed.
std::optional<int> MeanDepth(const HeadRays& rays) {
  int sum = 0, count = 0;
  for (const HeadRay& ray : rays)
    if (ray.ok) {
      sum += ray.depth;
      ++count;
    }
  return count > 0 ? std::optional(sum / count) : std::nullopt;
}

}  // namespace

HeadRays CastHeadRays(const UserPixelTest& picture, const Rect2D& bounds, ImagePoint start, int depth,
                      const HeadRayLengths& lengths) {
  const Pixel startQ10 = ToFixedPoint(start, PixelBits);
  const Pixel first = NearestPixel(startQ10);
  // The reference is the depth that the caller expects, not the one measured at the start, so the
  // first step already tests whether the start lies on the head.
  const RayStepState ray{.phase = picture.Contains(first) ? RayPhase::OnSurface : RayPhase::OffSurface,
                         .currentDepth = picture.depth.ValueOrZero(first.x, first.y),
                         .referenceDepth = depth,
                         .referencePoint = start};
  HeadRays rays;
  for (int i = 0; i < HeadRayCount; ++i)
    rays[i] = CastRay(picture, bounds, ray, startQ10, DirectionsQ10[i], lengths);
  return rays;
}

// Makes the squared distances of the ends from the center as equal as possible, which is a linear problem.
std::optional<Ellipse2D> FitHeadEllipse(const HeadRays& rays) {
  if (std::ranges::count_if(rays, &HeadRay::ok) < MinRayCount) return std::nullopt;

  CircleSums sums;
  // The indices past the half are the rays that point upwards.
  for (int i = 0; i < HeadRayCount; ++i)
    if (rays[i].ok) sums.Add(rays[i].end, i > HeadRayCount / 2 ? UpwardRayWeight : 1);

  // These come from whole numbers, so ends on one line give a determinant of exactly 0.
  const double xx = sums.xx * sums.total - sums.x * sums.x;
  // These are weighted covariances times the squared total weight, a factor that cancels out in
  // the quotients below.
  const double xy = sums.xy * sums.total - sums.x * sums.y;
  const double yy = sums.yy * sums.total - sums.y * sums.y;
  if (xx * yy == xy * xy) return std::nullopt;
  const double xr = sums.xr * sums.total - sums.x * sums.r;
  const double yr = sums.yr * sums.total - sums.y * sums.r;

  const double determinant = 2 * (xx * yy - xy * xy);
  // Here the center is still in the stretched picture; the result scales x back.
  const double centerX = (xr * yy - yr * xy) / determinant / CircleSums::Stretch;
  const double centerY = (yr * xx - xr * xy) / determinant;
  // This is the weighted mean of the squared distances from the center. Rounding could push a tiny
  // one below 0, hence the limit before the root.
  const double squaredRadius = centerX * centerX + centerY * centerY +
                               (sums.r - 2 * (centerX * CircleSums::Stretch * sums.x + centerY * sums.y)) / sums.total;
  const double radius = std::sqrt(std::max(squaredRadius, 0.0));
  return Ellipse2D{.center = {static_cast<float>(centerX * WidthPerHeight), static_cast<float>(centerY)},
                   .majorAxis = {0, 1},
                   .majorRadius = static_cast<float>(radius),
                   .minorRadius = static_cast<float>(radius * WidthPerHeight)};
}

// Gives nothing if the old center has no depth or if the surface ends before the new center is
// reached.
std::optional<int> EstimateCenterDepth(ConstMap depthMap, ImagePoint oldCenter, int depth, ImagePoint newCenter,
                                       int maxSteps, const HeadRays& rays) {
  const auto depthAt = [&](ImagePoint place) { return depthMap.ValueOrZero(Truncate(place.x), Truncate(place.y)); };
  if (depthAt(oldCenter) == 0) return std::nullopt;
  const ImagePoint direction = Normalized(newCenter - oldCenter);

  struct Sample {
    float place;  // from the new center
    float depth;
  };
  // Stands in for a sample at the new center itself until the walk yields a real one before it.
  Sample before{0, static_cast<float>(depth)};
  std::optional<Sample> after;
  RayStepState ray{RayPhase::OnSurface, depthAt(oldCenter), depth, oldCenter};
  for (int i = 0; i < maxSteps && !ray.HasEnded(); ++i) {
    const ImagePoint place = oldCenter + direction * static_cast<float>(i);
    ClassifyRayStep(HeadSurface, ray, depthAt(place), place);
    if (ray.phase != RayPhase::OnSurface) continue;
    const Sample sample{Dot(place - newCenter, direction), static_cast<float>(ray.currentDepth)};
    if (sample.place <= 0) before = sample;
    if (sample.place >= 0) after = sample;
  }
  if (ray.phase == RayPhase::EndedAtEdge && Dot(ray.referencePoint - newCenter, direction) < 0) return std::nullopt;

  // Without a sample beyond the center, or with both at the same place, there is no line to
  // interpolate on and the division would be by 0.
  if (!after || after->place == before.place) return MeanDepth(rays);
  // The depth at place 0 on the line through both samples. With 2000 mm at -1 and 2040 at 3 it is
  // (2000 * 3 + 2040 * 1) / 4 = 2010.
  return Truncate((before.depth * after->place - after->depth * before.place) / (after->place - before.place) + 0.5f);
}

int LongestGap(const HeadRays& rays) {
  int longest = 0, run = 0;
  // Going round twice joins a gap that spans the last and the first ray: if just these two failed,
  // the result is 2. With no good ray the run would reach twice the count, so it is capped.
  for (int i = 0; i < 2 * HeadRayCount; ++i) {
    run = rays[i % HeadRayCount].ok ? 0 : run + 1;
    longest = std::max(longest, run);
  }
  return std::min(longest, HeadRayCount);
}
