#pragma once

#include "Research/NewFeatureExtraction/LearnedSearch/PatchDescriptor.h"
#include "Research/NewFeatureExtraction/Silhouette/ContourTracer.h"

// Makes described patches of a user's pixels. The examples are made by the same steps as what is compared with them.
class LbsPatchFinder {
public:
  LbsPatchFinder(const LbsCamera& camera, const DescriptorParameters& parameters, int patchLimit, bool useSSE);

  // The body scale is the height that he is to have in the warped world, divided by his real one. False when he is not
  // seen well enough.
  bool Update(const LbsInput& input, float bodyScale, LbsRandom& random, TracedContours& contours);

  // These are from the last update, if that succeeded.
  const LbsUserRegion& Region() const { return m_region; }
  const SilhouetteWarp& Warp() const { return m_warp; }
  std::span<const LbsPatch> Patches() const { return m_sampler.Patches(); }
  std::span<const LbsDescriptor> Descriptors() const { return m_descriptors; }

private:
  bool PrepareSearchArea(const LbsInput& input, TracedContours& contours);
  bool SelectPatches(const LbsInput& input, const TracedContours& contours, float bodyScale, LbsRandom& random);

  const LbsCamera& m_camera;
  ContourTracer m_tracer;
  LbsUserRegion m_region;
  SilhouetteWarp m_warp;
  PatchSampler m_sampler;
  PatchDescriptor m_descriptor;
  std::span<const LbsDescriptor> m_descriptors;
};
