#include "Research/NewFeatureExtraction/Torso/IcpCorrespondences.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

namespace {

constexpr int32_t FullWeight = DepthSample::PlainWeight;
constexpr int32_t MaxConstraintWeight = 4096;

constexpr int MinRayStepMm = 10;
// The cosine of 45 degrees. It is compared with a normal times the camera's position, so in effect with zero.
constexpr int MinFacingCameraQ12 = 2896;

constexpr int SameSurfaceMm = 100;  // a pixel that is farther behind a model point shows something else
constexpr int RetryHalfPixels = 3;
constexpr int RetryPrecisionBits = 6;
constexpr int MaxDepthMm = std::numeric_limits<uint16_t>::max();

// A shoulder that an elbow pushes in front of the visible surface loses weight, and then its say.
constexpr int ShoulderInFrontFreeMm = 40;
constexpr int ShoulderInFrontMaxMm = 60;

int32_t Tenths(float threshold, int tenths) {
  return static_cast<int32_t>(int64_t{Truncate(threshold)} * tenths / 10);
}

// The vector of this direction and length; zero where there is no direction.
Vector3DFP WithLength(const Vector3DFP& direction, int64_t length, int precisionBits = 5) {
  const int64_t unit = int64_t{1} << precisionBits;
  const int32_t divisor = Truncate(Length(ToFloat(direction)) * static_cast<float>(unit) + 0.5f);
  if (divisor < 1) return {};
  const auto scale = [&](int32_t component) { return static_cast<int32_t>(component * length * unit / divisor); };
  return {scale(direction.X), scale(direction.Y), scale(direction.Z)};
}

// Points away from the users, in the image's directions; zero where the distance map does not tell.
Vector3DFP DistanceGradient(const MapView<const int32_t>& distance, Pixel pixel) {
  const auto [x, y] = pixel;
  if (!distance.Bounds().WidenedBy(-1).Contains(x, y)) return {};
  if (distance(x, y) < 1 || distance(x, y) == MultiResContainer::NoDistance) return {};
  const int32_t left = distance(x - 1, y), right = distance(x + 1, y);
  const int32_t up = distance(x, y - 1), down = distance(x, y + 1);
  if (left + right + up + down >= MultiResContainer::NoDistance) return {};
  return {right - left, down - up, 0};
}

// Where a point beside the silhouette meets it, if that is on the torso and not on a limb or another user. The distance
// is a whole number of the distance map's pixels, so a fit may rest up to a third of one beside the truth.
std::optional<Vector3DFP> NearestOnSilhouette(const TorsoFittingInput& input, const MultiResLevel& distanceLevel,
                                              const MultiResLevel& torsoLevel, const Vector3DFP& world, Pixel pixel) {
  const Vector3DFP gradient = DistanceGradient(distanceLevel.distance, pixel);
  if (gradient == Vector3DFP{}) return std::nullopt;

  constexpr int SizeBits = WorldPointConverter::SizeBits;
  const int64_t pixelSize = int64_t{world.Z} * ToFixedPoint(distanceLevel.converter->PixelSizeFactor(), SizeBits);
  const int64_t distanceMm = pixelSize * distanceLevel.distance(pixel.x, pixel.y) >> SizeBits;
  const Vector3DFP target = world - WithLength({gradient.X, -gradient.Y, 0}, distanceMm);

  const auto isOnTorso = [&](Pixel p) {
    return input.detection.Contains(p.x, p.y) && torsoLevel.labels(p.x, p.y) == input.frame.user.id;
  };
  const Pixel landing = torsoLevel.converter->ProjectFixedPoint(target);
  if (isOnTorso(landing)) return target;
  // The distance map is coarse: look a little further in.
  const Vector3DFP further = WithLength(gradient, RetryHalfPixels, RetryPrecisionBits) / 2;
  if (isOnTorso(landing - Pixel{further.X, further.Y})) return target;
  return std::nullopt;
}

// What is left of an elbow's weight when it pushes the shoulder to this place.
std::optional<int32_t> WeightBackedByDepth(const MultiResLevel& level, const Vector3DFP& shoulder, int32_t weight) {
  const Pixel pixel = level.converter->ProjectFixedPoint(shoulder);
  if (!level.depth.Contains(pixel.x, pixel.y)) return std::nullopt;
  const int inFrontMm = level.depth(pixel.x, pixel.y) - std::max(shoulder.Z, 0);
  if (inFrontMm > ShoulderInFrontMaxMm) return std::nullopt;
  return inFrontMm > ShoulderInFrontFreeMm ? weight / (inFrontMm - ShoulderInFrontFreeMm) : weight;
}

}  // namespace

std::optional<int32_t> IntersectRayWithImplicitSurface(const ImplicitSurface& surface, const Vector3DFP& start,
                                                       const Vector3DFP& directionQ12, int32_t startDistanceMm) {
  if (startDistanceMm > 0) return std::nullopt;
  const int64_t squaredDiagonal = SquaredDistance3(surface.LookupQ16().minimum, surface.LookupQ16().maximum);
  int64_t travelled = 0;
  int64_t distance = startDistanceMm;
  while (travelled * travelled <= squaredDiagonal) {
    const int64_t step = std::max<int64_t>(-distance, MinRayStepMm);
    const Vector3DFP point = start + ScaleAndShift(directionQ12, travelled + step, ImplicitSurface::NormalBits);
    const int64_t next = surface.Distance(surface.NearestCellIndex(point));
    if (next > 0) return static_cast<int32_t>(travelled - distance * step / (next - distance));
    travelled += step;
    distance = next;
  }
  return std::nullopt;
}

IcpCorrespondences::OutlierBand::OutlierBand(float threshold)
    : isUsed(Truncate(threshold) != 0), rampStart(Tenths(threshold, 9)), limit(Tenths(threshold, 12)) {}

IcpCorrespondences::IcpCorrespondences(const TorsoFittingSettings& settings, const ResolutionSettings& resolutions)
    : m_settings(settings),
      m_nResolution(resolutions.handFilterRes),
      m_nDistanceResolution(resolutions.distanceTransformRes),
      m_outside(settings.OutlierOutsideDistanceThreshold),
      m_inside(settings.OutlierInsideDistanceThreshold),
      m_nRampMm(Tenths(settings.OutlierOutsideDistanceThreshold, 3)),
      m_nInverseRampQ16(m_nRampMm > 0 ? ToFixedPoint(1 / static_cast<float>(m_nRampMm), 16) : 0) {
  m_located.reserve(ReservedSampleCount);
  m_pairs.reserve(ReservedSampleCount);
}

std::span<const PointCorrespondence> IcpCorrespondences::Find(const TorsoFittingInput& input, const Frame3D& torso,
                                                              std::span<const DepthSample> samples, int stride,
                                                              std::span<const TorsoConstraint> constraints) {
  m_pairs.clear();
  m_nWeightSum = 0;
  const Frame3DFP torsoFP = FrameToFixedPoint(torso);
  LocateSamples(input.model.surface, torsoFP, samples, stride);
  AddSampleCorrespondences(input, torsoFP);
  // Before the model's points come: beside samples weighted by height they would be scaled to nothing.
  NormalizeWeights();
  if (m_settings.AddPointCorrespondenceFromCloserModelPoints ||
      m_settings.AddPointCorrespondenceFromModelPointsOutsideSilhouette)
    AddModelPointCorrespondences(input, torsoFP);
  AddConstraintCorrespondences(input.frame.levels[m_nResolution], torsoFP, constraints);
  return m_pairs;
}

// A loop of its own, since the pairing's branches cannot be foreseen and would have to wait for all this arithmetic.
void IcpCorrespondences::LocateSamples(const ImplicitSurface& surface, const Frame3DFP& torso,
                                       std::span<const DepthSample> samples, int stride) {
  m_located.clear();
  for (size_t i = 0; i < samples.size(); i += stride) {
    const Vector3DFP point = torso.ToLocal(samples[i].world);
    const int cell = surface.CellLookupIndex(point);
    if (cell != ImplicitSurface::NoCell) m_located.push_back({&samples[i], point, cell, surface.Distance(cell)});
  }
}

// Flattened, like the loop over the model's points: the calls of the helpers would cost a fifth of the fit's time.
[[gnu::flatten]] void IcpCorrespondences::AddSampleCorrespondences(const TorsoFittingInput& input,
                                                                   const Frame3DFP& torso) {
  const ImplicitSurface& surface = input.model.surface;
  const bool isHeadless = input.headVisibility.cutByTop || input.headVisibility.lost;
  const bool useNormals = m_settings.UseDepthMapNormalsForPointsInside && !isHeadless;
  const bool onlyFacingCamera = m_settings.approximateNormalValidationForPointsInside || isHeadless;
  const Vector3DFP camera = torso.ToLocal({0, 0, 0});

  for (const auto& [sample, point, cell, distance] : m_located) {
    const std::optional<int32_t> weight = WeightOf(*sample, distance);
    if (!weight) continue;

    // Inside, the closest point may well lie on the side of the model that the camera does not see.
    if (distance < 0 && useNormals) {
      if (sample->normalQ12 == Vector3DFP{}) continue;
      const Vector3DFP normalQ12 = torso.DirectionToLocal(sample->normalQ12);
      if (const auto partner = SurfaceAlongNormal(input.model, point, normalQ12, distance))
        Add({point, *partner, *weight});
    } else if (distance >= 0 || !onlyFacingCamera || Dot(surface.NormalQ12(cell), camera) >= MinFacingCameraQ12) {
      Add({point, surface.ClosestPoint(cell), *weight});
    }
  }
}

// An outlier has no weight at all. At the ramp's start the weight drops to zero, and it rises again up to the limit.
std::optional<int32_t> IcpCorrespondences::WeightOf(const DepthSample& sample, int32_t signedDistance) const {
  const OutlierBand& band = signedDistance < 0 ? m_inside : m_outside;
  const int64_t distance = std::abs(int64_t{signedDistance});
  if (band.isUsed && distance > band.limit) return std::nullopt;
  const int64_t factor = band.isUsed && distance > band.rampStart ? distance - band.rampStart : m_nRampMm;
  return RoundShift(factor * m_nInverseRampQ16 * sample.weight, 16);
}

std::optional<Vector3DFP> IcpCorrespondences::SurfaceAlongNormal(const TorsoModel& model, const Vector3DFP& point,
                                                                 const Vector3DFP& normalQ12,
                                                                 int32_t signedDistance) const {
  int32_t toSurfaceMm = -signedDistance;
  if (m_settings.UseRayIntersectionForPointsInside)
    toSurfaceMm =
        IntersectRayWithImplicitSurface(model.surface, point, normalQ12, signedDistance).value_or(toSurfaceMm);
  const float halfDepth = (model.boundingBox.maxZ - model.boundingBox.minZ) / 2;
  if (m_settings.applyRayIntersectionThreshold && static_cast<float>(toSurfaceMm) > halfDepth) return std::nullopt;
  return point - ScaleAndShift(normalQ12, -toSurfaceMm, ImplicitSurface::NormalBits);
}

// The heaviest pair gets the full weight.
void IcpCorrespondences::NormalizeWeights() {
  int32_t heaviest = 0;
  for (const PointCorrespondence& pair : m_pairs)
    heaviest = std::max(heaviest, pair.weight);
  if (heaviest == 0 || heaviest == FullWeight) return;
  const int64_t factorQ16 = FullWeight * ToFixedPoint(1 / static_cast<float>(heaviest), 16);
  for (PointCorrespondence& pair : m_pairs)
    pair.weight = RoundShift(pair.weight * factorQ16, 16);
  m_nWeightSum = RoundShift<int64_t>(m_nWeightSum * factorQ16, 16);
}

[[gnu::flatten]] void IcpCorrespondences::AddModelPointCorrespondences(const TorsoFittingInput& input,
                                                                       const Frame3DFP& torso) {
  const MultiResLevel& level = input.frame.levels[m_nDistanceResolution];
  const MultiResLevel& torsoLevel = input.frame.levels[m_nResolution];
  for (const Vector3DFP& modelPoint : input.model.pointSamplesFP) {
    const Vector3DFP world = torso.ToWorld(modelPoint);
    const Pixel pixel = level.converter->ProjectFixedPoint(world);
    if (!level.depth.Contains(pixel.x, pixel.y) || world.Z > MaxDepthMm) continue;
    const bool isOnUser = level.labels(pixel.x, pixel.y) == input.frame.user.id;
    if (isOnUser && !m_settings.AddPointCorrespondenceFromCloserModelPoints) continue;

    const int depth = level.depth(pixel.x, pixel.y);
    std::optional<Vector3DFP> target;
    if (isOnUser) {
      if (depth != 0 && depth >= world.Z && depth < world.Z + SameSurfaceMm)
        target = level.converter->PixelToWorldRounded(pixel.x, pixel.y, depth);
    } else if (m_settings.AddPointCorrespondenceFromModelPointsOutsideSilhouette &&
               (depth == 0 || depth > world.Z + SameSurfaceMm)) {
      target = NearestOnSilhouette(input, level, torsoLevel, world, pixel);
    }
    if (target) Add({torso.ToLocal(*target), modelPoint, FullWeight});
  }
}

// The head weighs as much as all other pairs together, up to a limit, and an elbow half of that.
void IcpCorrespondences::AddConstraintCorrespondences(const MultiResLevel& level, const Frame3DFP& torso,
                                                      std::span<const TorsoConstraint> constraints) {
  const auto headWeight = static_cast<int32_t>(std::min<int64_t>(m_nWeightSum, MaxConstraintWeight));
  for (const TorsoConstraint& constraint : constraints) {
    const Vector3DFP towardsJoint = torso.ToLocal(constraint.world) - constraint.modelPoint;
    const int32_t distance = RoundedLength(towardsJoint);
    const bool isBeyond = distance >= constraint.maxDistanceMm;
    const bool isNear = !isBeyond && distance <= constraint.minDistanceMm;
    const int32_t allowed = isBeyond ? constraint.maxDistanceMm : isNear ? constraint.minDistanceMm : distance;
    const Vector3DFP target = constraint.modelPoint + WithLength(towardsJoint, distance - allowed);

    std::optional<int32_t> weight = headWeight;
    if (constraint.type == TorsoConstraint::Type::Elbow)
      weight = isNear ? WeightBackedByDepth(level, torso.ToWorld(target), headWeight / 2) : headWeight / 2;
    if (weight) Add({target, constraint.modelPoint, *weight});
  }
}

void IcpCorrespondences::Add(const PointCorrespondence& pair) {
  m_pairs.push_back(pair);
  m_nWeightSum += pair.weight;
}
