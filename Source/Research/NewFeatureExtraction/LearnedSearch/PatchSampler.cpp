/*
 * Turns a user's traced contours into edge samples in the warped picture and picks from them the
 * patches to be described. Update works in order: strong contour points that pass the warp and a
 * look at what lies beside them become samples, patches are then taken at even steps along the
 * list of samples, and at last their depths are refined from the painted silhouette. The warp must
 * therefore have been updated for the same input before.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/PatchSampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Distances from a contour at 320x240: outwards, where what is beside the user is looked at, and inwards to a patch.
constexpr float ProbeDistancePixels = 4;
constexpr float InsetPixels = 3;

constexpr int OccluderLeadMm = 70;  // what is nearer than the user by this hides him
constexpr float PatchRadiusMm = 150;
constexpr int MaxDepthCorrectionMm = 100;

// Whether an edge is that of something in front of the user, or lies where there is no telling.
bool IsFalseEdge(const Pixel& outside, int depth, const LbsInput& input) {
  // A probe beyond the picture rejects the edge. One on the user himself, as where an arm lies
  // before the chest, keeps it, and so does one without depth. Beside a contour at 2000 mm,
  // something at 1930 mm rejects the edge and something at 1931 mm does not.
  if (!input.labels.Contains(outside.x, outside.y)) return true;
  if (input.IsUser(outside.x, outside.y)) return false;
  const int depthOutside = input.depth(outside.x, outside.y);
  return depthOutside != 0 && depthOutside <= depth - OccluderLeadMm;
}

// Replaces the contour's depth by that of the surface at the patch.
void RefineDepth(LbsPatch& patch, const SilhouetteWarp& warp) {
  // Tries the patch's own pixel, then the next one diagonally, since the warp can leave single
  // pixels unpainted. A depth more than 100 mm off is not taken over; when both pixels fail, the
  // contour's depth stays.
  for (const int offset : {0, 1}) {
    const int painted = warp.DepthAt(patch.x + offset, patch.y + offset);
    if (painted == 0 || std::abs(painted - patch.depth) > MaxDepthCorrectionMm) continue;
    patch.depth = painted;
    return;
  }
}

}  // namespace

int LbsEdgeSample::OrientationOf(float x, float y) {
  constexpr int HalfTurn = FullTurn / 2;
  // The direction (1, 0) gives 120, (0, 1) gives 180 and (0, -1) gives 60. FullTurn itself can
  // come out too, for (-1, 0).
  const float turned = std::atan2(y, x) / std::numbers::pi_v<float> * HalfTurn + HalfTurn;
  return std::clamp(Truncate(turned), 0, FullTurn);
}

PatchSampler::PatchSampler(const LbsCamera& camera, int patchLimit) : m_camera(camera), m_nPatchLimit(patchLimit) {
  m_samples.reserve(MaxEdgeSamples);
  m_patches.reserve(patchLimit);
}

void PatchSampler::Update(const LbsInput& input, const LbsUserRegion& region, const TracedContours& contours,
                          const SilhouetteWarp& warp, LbsRandom& random) {
  m_samples.clear();
  for (const Contour& contour : contours.contours) {
    if (!contour.smoothed) continue;
    for (const ContourPoint& point : contours.PointsOf(contour))
      if (point.strong && m_samples.size() < MaxEdgeSamples) AddEdgeSample(point, input, warp);
  }

  m_patches.clear();
  // ChoosePatches reads the first sample at once, so it must not be called without any.
  if (!m_samples.empty()) ChoosePatches(region, random);
  for (LbsPatch& patch : m_patches)
    RefineDepth(patch, warp);
}

void PatchSampler::AddEdgeSample(const ContourPoint& point, const LbsInput& input, const SilhouetteWarp& warp) {
  const ImagePoint place{point.smoothed.X, point.smoothed.Y};
  const int depth = Truncate(point.world.Z);
  const std::optional<SilhouetteWarp::WarpedPixel> warped = warp.Warp(place.x, place.y, depth);
  // PatchDescriptor counts samples per column at index x + 1 of a table with width + 1 entries, so
  // x must stay below the width.
  if (!warped || !Rect2D{2, 2, m_camera.Width() - 1, m_camera.Height() - 1}.Contains(warped->x, warped->y)) return;

  // The normal points out of the body, so the way in is its opposite; Y keeps its sign because
  // rows are counted downwards.
  const ImagePoint inward = Segment2D{{}, {-point.normal.X, point.normal.Y}}.GetDirection();
  const float probeDistance = ProbeDistancePixels / static_cast<float>(m_camera.Scale());
  if (IsFalseEdge(Truncate(place + ImagePoint{0.5f, 0.5f} - inward * probeDistance), depth, input)) return;
  m_samples.push_back(
      {*warped, LbsEdgeSample::OrientationOf(-point.normal.X, point.normal.Y), inward, Truncate(place), depth});
}

void PatchSampler::ChoosePatches(const LbsUserRegion& region, LbsRandom& random) {
  const int count = static_cast<int>(m_samples.size());
  float progress = 0;
  for (int turn = 0, sample = 0; turn < m_nPatchLimit; ++turn) {
    AddPatch(m_samples[sample], region);
    // With 1000 samples and a limit of 500 the step is 2, so turn 10 takes sample 20 or 21. With
    // fewer samples than turns, samples repeat. A random number is drawn on each turn, even when
    // no patch comes of it.
    progress += static_cast<float>(count) / static_cast<float>(m_nPatchLimit);
    sample = std::min(static_cast<int>(random.Next() & 1) + Truncate(progress + 0.5f), count - 1);
  }
}

void PatchSampler::AddPatch(const LbsEdgeSample& sample, const LbsUserRegion& region) {
  // A rejected sample is not made up for, so there can be fewer patches than the limit.
  if (IsNearCut(sample, region)) return;
  const ImagePoint inset = sample.inward * (InsetPixels / static_cast<float>(m_camera.Scale()));
  const Pixel center = Truncate(inset + ToImagePoint({sample.warped.x, sample.warped.y}) + ImagePoint{0.5f, 0.5f});
  if (!Rect2D::Whole(m_camera.Width(), m_camera.Height()).Contains(center.x, center.y)) return;
  // Only the patch before is compared, which is enough for samples that repeat in succession.
  if (!m_patches.empty() && center == Pixel{m_patches.back().x, m_patches.back().y}) return;
  m_patches.push_back({center.x, center.y, sample.warped.depth});
}

// Where the picture cuts him off, a patch would see an outline that he does not have.
bool PatchSampler::IsNearCut(const LbsEdgeSample& sample, const LbsUserRegion& region) const {
  // The depth is not 0 here, as Warp yields nothing for such points.
  const int radius = Truncate(m_camera.converter.LengthToPixels(static_cast<float>(sample.realDepth), PatchRadiusMm));
  return (!region.topClear && sample.real.y <= radius) ||
         (!region.bottomClear && sample.real.y >= m_camera.Height() - radius) ||
         (!region.leftClear && sample.real.x <= radius) ||
         (!region.rightClear && sample.real.x >= m_camera.Width() - radius);
}
