/*
 * Leads a user's pixels through a chain of steps: contours are traced, the region is measured, the
 * warp is set up, patches are sampled and then described. Each step uses the results of those
 * before it, and the first that fails ends the update.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsPatchFinder.h"

namespace {

constexpr std::size_t MinPatches = 6;

}  // namespace

// The camera is kept by reference and must outlive the finder.
LbsPatchFinder::LbsPatchFinder(const LbsCamera& camera, const DescriptorParameters& parameters, int patchLimit,
                               bool useSSE)
    : m_camera(camera),
      m_tracer(ContourParameters::ForLearnedSearch(camera.resolution, camera.tables), useSSE),
      m_warp(camera),
      m_sampler(camera, patchLimit),
      m_descriptor(camera, parameters) {}

bool LbsPatchFinder::Update(const LbsInput& input, float bodyScale, LbsRandom& random, TracedContours& contours) {
  // After a failure the descriptors are still those of an earlier update.
  if (!PrepareSearchArea(input, contours) || !SelectPatches(input, contours, bodyScale, random)) return false;
  m_descriptors = m_descriptor.Compute(Patches(), m_sampler.EdgeSamples(), m_warp);
  return true;
}

bool LbsPatchFinder::PrepareSearchArea(const LbsInput& input, TracedContours& contours) {
  const int width = m_camera.Width(), height = m_camera.Height();
  const Rect2D& box = input.box;
  const int userDepth = Truncate(input.center.Z);
  const bool hasArea = box.minX < box.maxX && box.minY < box.maxY;
  // A box that leaves the picture is refused, not clipped: at 160 columns the last valid one is
  // 159.
  if (!hasArea || box != box.ClippedTo(Rect2D::Whole(width, height)) || userDepth < 0) return false;

  m_tracer.Run({.depth = input.depth,
                .shift = input.shift,
                .labels = input.labels,
                .validBox = input.validBox,
                .converter = m_camera.converter,
                .tables = m_camera.tables,
                .box = box.WidenedBy(1).ClippedTo({1, 2, width - 2, height - 2}),
                .userId = input.userId,
                .comDepth = userDepth},
               contours);
  return true;
}

bool LbsPatchFinder::SelectPatches(const LbsInput& input, const TracedContours& contours, float bodyScale,
                                   LbsRandom& random) {
  // The region comes first: the warp needs it, and both it and the sampler draw from the same
  // generator, so another order would change the patches.
  if (!m_region.Measure(input, random) || !m_warp.Update(input, m_region, bodyScale)) return false;
  m_sampler.Update(input, m_region, contours, m_warp, random);
  return Patches().size() >= MinPatches;
}
