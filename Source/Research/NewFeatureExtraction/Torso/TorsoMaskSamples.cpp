/*
 * Turns the pixels of the user's box into world samples, row by row, and keeps those that the
 * settings allow. FittingMask decides by the pixel's label or the detection's pixels, by spheres
 * around the head and the shoulders, and by the height of the hips. With the mask switched off,
 * each pixel of the box becomes a sample, whatever its label.
 */
#include "Research/NewFeatureExtraction/Torso/TorsoSamples.h"
#include "SensorUtilities/Frames/Projection.h"

namespace {

// A sphere, of which only the pixels in a square around its center count.
class MaskSphere {
public:
  MaskSphere(const WorldPointConverter& converter, const XnPoint3D& center, float radius)
      : m_square(SegmentImageBox(converter, {center, center}, radius)),
        m_center(ToFixedPoint(center, 0)),
        m_nSquaredRadius(Truncate(radius * radius)) {}

  // A sample on the surface is neither.
  bool IsInside(const DepthSample& sample) const {
    return IsInSquare(sample) && SquaredDistance3(sample.world, m_center) < m_nSquaredRadius;
  }
  bool IsOutside(const DepthSample& sample) const {
    return !IsInSquare(sample) || SquaredDistance3(sample.world, m_center) > m_nSquaredRadius;
  }

private:
  bool IsInSquare(const DepthSample& sample) const { return m_square.Contains(sample.pixel.x, sample.pixel.y); }

  Rect2D m_square;
  Vector3DFP m_center;
  int32_t m_nSquaredRadius;
};

// Tells which pixels are left when the parts that the settings name are taken away.
class FittingMask {
public:
  // The torso's origin lies at half its height, so the hips are at minus half: a height of 500
  // gives -250. The area and the settings are kept by reference and must outlive the mask.
  FittingMask(const TorsoSampleArea& area, const TorsoFittingSettings& settings)
      : m_area(area),
        m_settings(settings),
        m_torso(FrameToFixedPoint(area.torso)),
        m_nHipHeight(-(Truncate(area.Body().torsoHeight) / 2)),
        m_head(*area.Level().converter, area.head, area.HeadRadius()),
        m_upperBody(*area.Level().converter, area.head, area.ShoulderRadius()),
        m_shoulders{Shoulder(area, -1), Shoulder(area, 1)} {}

  bool Contains(const DepthSample& sample) const {
    const auto [x, y] = sample.pixel;
    const bool isUser = m_area.Level().labels(x, y) == m_area.input.frame.user.id;
    // This test comes first, so a head pixel that is to be added stays even where a rule below
    // would drop it.
    if (isUser && m_settings.AddHeadToMask && m_head.IsInside(sample)) return true;
    // The detection takes the place of the label here, so a pixel with another label may pass. The
    // spheres then do not apply to it, but the leg cut still does.
    if (!(m_settings.RemoveNarrowPixelsFromMask ? m_area.input.detection.Contains(x, y) : isUser)) return false;
    if (isUser && IsRemovedBySpheres(sample)) return false;
    return !m_settings.RemoveLegsFromMask || m_torso.ToLocal(sample.world).Y >= m_nHipHeight;
  }

private:
  static MaskSphere Shoulder(const TorsoSampleArea& area, float sign) {
    // The radius equals the distance from the torso's axis. A shoulder width of 360 mm gives
    // centers at X = -180 and 180 with a radius of 180, so the two spheres meet at the axis
    // without overlapping.
    const float halfWidth = area.Body().shoulderWidth / 2;
    return {*area.Level().converter, area.torso.ToWorld({sign * halfWidth, area.Body().torsoHeight / 2, 0}), halfWidth};
  }

  bool IsRemovedBySpheres(const DepthSample& sample) const {
    return (m_settings.RemoveHeadFromMask && m_head.IsInside(sample)) ||
           (m_settings.RemoveStomachFromMask && m_upperBody.IsOutside(sample)) ||
           (m_settings.RemoveShouldersFromMask &&
            (m_shoulders[LeftSide].IsInside(sample) || m_shoulders[RightSide].IsInside(sample)));
  }

  const TorsoSampleArea& m_area;
  const TorsoFittingSettings& m_settings;
  Frame3DFP m_torso;
  int32_t m_nHipHeight;
  MaskSphere m_head, m_upperBody;
  PerSide<MaskSphere> m_shoulders;
};

}  // namespace

void ComputeMaskedDepthSamples(const TorsoSampleArea& area, const TorsoFittingSettings& settings,
                               DepthSampleArray& samples) {
  samples.clear();
  const MultiResLevel& level = area.Level();
  const FittingMask mask(area, settings);
  const Rect2D& box = area.UserBox();
  for (int y = box.minY; y <= box.maxY; ++y) {
    for (int x = box.minX; x <= box.maxX; ++x) {
      const DepthSample sample{{x, y}, level.converter->PixelToWorldRounded(x, y, level.depth(x, y))};
      if (!settings.UseTorsoMaskForFitting || mask.Contains(sample)) samples.push_back(sample);
    }
  }
}
