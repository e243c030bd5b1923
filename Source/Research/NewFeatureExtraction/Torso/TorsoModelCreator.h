#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "Research/NewFeatureExtraction/Model/BodyPartCandidates.h"
#include "Research/NewFeatureExtraction/Model/PoseWithOrientations.h"
#include "Research/NewFeatureExtraction/Settings/FeatureExtractorSettings.h"
#include "Research/NewFeatureExtraction/Torso/TorsoRegion.h"
#include "Research/NewFeatureExtraction/Torso/TorsoSlices.h"

// The learned search's skeleton with the proportions that go with it.
struct GuidingSkeleton {
  const PoseWithOrientations& joints;
  const BodyParameters& body;
};

// Measures a torso in one frame: a model's slices, bounds and point samples, but not its surface.
class TorsoModelCreator {
public:
  // Where the measured torso stands. Without one the model is spoilt, and the bits may tell why.
  struct Result {
    std::optional<Frame3D> torso;
    uint32_t failureBits = 0;  // of CalibrationFailure
  };

  explicit TorsoModelCreator(const FeatureExtractorSettings& settings);

  // Measures a user in the calibration pose, whose head is among the candidates.
  Result Run(const TrackerFrame& frame, const TorsoDetection& detection, std::span<const HeadCandidate> heads,
             TorsoModel& model);
  // Measures in the skeleton's torso frame. This user may reach out of the picture; the bits tell of it all the same.
  Result Run(const TrackerFrame& frame, const TorsoDetection& detection, const GuidingSkeleton& skeleton,
             TorsoModel& model);

private:
  bool FindRegion(const TrackerFrame& frame, const TorsoDetection& detection, uint32_t& failureBits);
  void FitSlices(const MultiResLevel& level, const Frame3D& torso, TorsoModel& model);
  bool FinishModel(const BodyParameters& body, TorsoModel& model, uint32_t& failureBits) const;

  TorsoModelCreatorSettings m_settings;
  int m_nResolution;
  int m_nSampleRows;
  int m_nSamplesPerRow;

  TorsoRegion m_region;
  PerSlice<SlicePoints> m_slices;
};
