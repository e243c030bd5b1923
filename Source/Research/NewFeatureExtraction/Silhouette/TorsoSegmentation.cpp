/*
 * Rates each user pixel by its distance from the torso model's surface, placed at the given pose.
 */
#include "Research/NewFeatureExtraction/Silhouette/TorsoSegmentation.h"

#include <algorithm>

#include "SensorUtilities/Frames/Projection.h"

namespace {

constexpr float RampMm = 50;  // from the threshold to the value 1

}  // namespace

void TorsoSegmentation::Update(const TrackerFrame& frame, const Frame3D& torso, const TorsoModel& model) {
  if (!m_settings.runTorsoSegmentation || !model.valid) return;
  const MultiResLevel& level = frame.levels[m_nResolution];
  const Rect2D torsoBox = ProjectBoxToImage(*level.converter, torso, model.boundingBox);
  // Up to the threshold the value is 0; 25 mm beyond it is 0.5, and from 50 mm it stays 1.
  const auto valueInBox = [&](int x, int y) {
    const XnPoint3D local = torso.ToLocal(level.converter->PixelToWorld(x, y, level.depth(x, y)));
    const float beyond = model.surface.GetSignedDistance(local) - m_settings.torsoSegmentationThreshold;
    return std::clamp(beyond / RampMm, 0.0f, 1.0f);
  };

  // Clears the last frame's values, as the loop writes only the user's pixels. Those outside the
  // torso's projected box get 1 without a look at the surface.
  m_map.Assign(level.depth.Height(), level.depth.Width(), 0);
  const Rect2D userBox = frame.user.boundsPix[m_nResolution];
  for (int y = userBox.minY; y <= userBox.maxY; ++y)
    for (int x = userBox.minX; x <= userBox.maxX; ++x)
      if (level.labels(x, y) == frame.user.id) m_map(x, y) = torsoBox.Contains(x, y) ? valueInBox(x, y) : 1;
}
