#pragma once

#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/LearnedSearch/SilhouetteWarp.h"
#include "Research/NewFeatureExtraction/Model/Contours.h"

// A point of a strong contour, in the warped picture.
struct LbsEdgeSample {
  static constexpr int FullTurn = 240;

  // The orientation of a direction in the picture, from 0 to FullTurn.
  static int OrientationOf(float x, float y);

  SilhouetteWarp::WarpedPixel warped;
  int orientation;    // of the direction into the body
  ImagePoint inward;  // that direction as a unit vector; (0, 0) when the contour runs along the line of sight
  Pixel real;         // where the point lies in the real picture
  int realDepth;      // mm
};

// The middle of a window that is to be compared with the examples, in the warped picture.
using LbsPatch = SilhouetteWarp::WarpedPixel;

// Spreads patches evenly along a user's contours, a little inside them.
class PatchSampler {
public:
  static constexpr int MaxPatches = 500;
  static constexpr std::size_t MaxEdgeSamples = 10000;

  PatchSampler(const LbsCamera& camera, int patchLimit);

  void Update(const LbsInput& input, const LbsUserRegion& region, const TracedContours& contours,
              const SilhouetteWarp& warp, LbsRandom& random);

  std::span<const LbsEdgeSample> EdgeSamples() const { return m_samples; }
  std::span<const LbsPatch> Patches() const { return m_patches; }

private:
  void AddEdgeSample(const ContourPoint& point, const LbsInput& input, const SilhouetteWarp& warp);
  void ChoosePatches(const LbsUserRegion& region, LbsRandom& random);
  void AddPatch(const LbsEdgeSample& sample, const LbsUserRegion& region);
  bool IsNearCut(const LbsEdgeSample& sample, const LbsUserRegion& region) const;

  const LbsCamera& m_camera;
  int m_nPatchLimit;
  std::vector<LbsEdgeSample> m_samples;
  std::vector<LbsPatch> m_patches;
};
