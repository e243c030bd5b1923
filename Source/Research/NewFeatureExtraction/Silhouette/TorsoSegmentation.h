#pragma once

#include "Research/NewFeatureExtraction/Model/TorsoModel.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/TorsoSegmentationSettings.h"
#include "SensorUtilities/Geometry/Frame3D.h"

// How far each of a user's pixels stands out from his torso: from 0 on it to 1 well away. Other pixels have 0.
class TorsoSegmentation {
public:
  TorsoSegmentation(const TorsoSegmentationSettings& settings, int resolution)
      : m_settings(settings), m_nResolution(resolution) {}

  // The torso is that of the pose before. The map stays as it is while this is switched off or the model is not valid.
  void Update(const TrackerFrame& frame, const Frame3D& torso, const TorsoModel& model);

  const Array2D<float>& Map() const { return m_map; }

private:
  TorsoSegmentationSettings m_settings;
  int m_nResolution;
  Array2D<float> m_map;
};
