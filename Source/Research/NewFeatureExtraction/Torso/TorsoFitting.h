#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Model/FittedTorso.h"
#include "Research/NewFeatureExtraction/Settings/TorsoCandidateSettings.h"
#include "Research/NewFeatureExtraction/Torso/HeadChoice.h"
#include "Research/NewFeatureExtraction/Torso/TorsoIcp.h"
#include "Research/NewFeatureExtraction/Torso/TorsoSamples.h"
#include "SensorUtilities/Containers/BoundedList.h"

// Fits a user's torso model to the depth of a frame, held by the head and the elbows. It remembers nothing.
class TorsoFitting {
public:
  TorsoFitting(const TorsoFittingSettings& settings, const TorsoCandidateSettings& candidateSettings,
               const ResolutionSettings& resolutions);

  // Without a result "fitted" stays as it is: it may hold the torso of a calibration that has just ended.
  void FitTorso(const TorsoFittingInput& input, FittedTorso& fitted);

private:
  void BuildConstraints(const TorsoFittingInput& input, const HeadChoice& head);
  void AddElbowConstraint(const TrackedArm& arm, int side, const BodyParameters& body);
  std::optional<Frame3D> FitWithHead(const TorsoSampleArea& area, bool areHandsClear);
  std::optional<Frame3D> FitWithoutHead(const TorsoSampleArea& area);

  TorsoFittingSettings m_settings;
  TorsoCandidateSettings m_candidateSettings;
  int m_nResolution;

  TorsoIcp m_icp;
  BoundedList<TorsoConstraint, 3> m_constraints;
  DepthSampleArray m_wholeSamples, m_upperSamples;
};
