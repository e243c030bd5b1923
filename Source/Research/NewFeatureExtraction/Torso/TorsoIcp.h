#pragma once

#include <optional>
#include <span>

#include "Research/NewFeatureExtraction/Settings/IcpType.h"
#include "Research/NewFeatureExtraction/Torso/IcpCorrespondences.h"

// Moves the torso's model onto depth samples by iterated closest points (ICP). A type says which motion a step may
// make.
class TorsoIcp {
public:
  // What holds for all steps of a fit.
  struct Problem {
    const TorsoFittingInput& input;
    XnPoint3D head;  // its center; the types that do not translate hang the torso below it
    std::span<const TorsoConstraint> constraints;
  };
  // Which samples a step uses, and which motion it may make.
  struct Step {
    std::span<const DepthSample> samples;
    IcpType type;
  };

  TorsoIcp(const TorsoFittingSettings& settings, const ResolutionSettings& resolutions);

  // Repeats one step. Nothing only without samples: a step that fails leaves the frame of the one before.
  std::optional<Frame3D> RunICP(const Problem& problem, const Frame3D& initial, const Step& step);
  // Alternates two steps, first on every third sample and, if that came to rest, briefly on all. Nothing when one of
  // these passes cannot finish a round.
  std::optional<Frame3D> RunStaggeredICP(const Problem& problem, const Frame3D& initial, const Step& first,
                                         const Step& second);

private:
  int RunPass(const Problem& problem, std::span<const Step> steps, int stride, int maxRounds, Frame3D& torso);
  std::optional<Frame3D> ComputeICPStep(const Problem& problem, const Frame3D& current, const Step& step, int stride);
  bool HasConverged(const Frame3D& previous, const Frame3D& next) const;
  Frame3D Constrained(const Problem& problem, const Frame3D& torso) const;

  TorsoFittingSettings m_settings;
  float m_fStopAngleCosine;
  IcpCorrespondences m_correspondences;
};
