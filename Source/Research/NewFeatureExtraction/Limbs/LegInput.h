#pragma once

#include <optional>
#include <vector>

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "Research/NewFeatureExtraction/Settings/LegTrackerSettings.h"
#include "SensorUtilities/Frames/MultiResContainer.h"
#include "SensorUtilities/Geometry/Line3D.h"

// What the steps of the leg tracker share. They hold the points of pixels in sixteenths of a millimetre.

inline constexpr int LegPointBits = 4;
inline constexpr int LegDirectionBits = 14;
inline constexpr int UsualLegPointCount = 500;

inline Vector3DFP ToLegPoint(const XnPoint3D& p) {
  return ToFixedPoint(p, LegPointBits);
}
inline Line3DFP ToLegLine(const Line3D<float>& line) {
  return {ToLegPoint(line.origin), ToFixedPoint(line.direction, LegDirectionBits), LegDirectionBits};
}

constexpr float Square(float value) {
  return value * value;
}

// The cosine of the 20 degrees within which something counts as pointing at the camera.
inline constexpr float FacingSensorCosine = 0.9396926f;

// Whether a unit vector at this place points at the camera.
inline bool PointsAtSensor(const XnVector3D& direction, const XnPoint3D& place) {
  return Dot(direction, Normalize3(place)) < -FacingSensorCosine;
}

// All that the steps of the leg tracker read in one frame, at its resolution.
struct LegInput {
  const LegTrackerSettings& settings;
  const BodyParameters& body;
  const MultiResLevel& level;
  const BodyLabelMap& labels;
  int userId;

  const WorldPointConverter& Converter() const { return *level.converter; }
  bool IsUser(int x, int y) const { return level.labels.Contains(x, y) && level.labels(x, y) == userId; }
  Vector3DFP PointQ4(int x, int y, int depth) const {
    return Converter().PixelToWorldFixedPoint(x, y, depth, LegPointBits);
  }
};

// What has been found of one leg in this frame.
struct LegEvidence {
  int side = 0;
  XnPoint3D hipFromTorso{0, 0, 0};  // where the previous torso has this hip

  int pixelCount = 0;  // of the coarse pixels that were sampled from thigh and shank
  std::vector<Vector3DFP> shankPixelsQ4;
  std::optional<XnPoint3D> trackedFoot;
  std::optional<XnPoint3D> trackedKnee;
  std::vector<Vector3DFP> edgeSamplesQ4;  // on the leg's middle line, judged by its edges

  // The lines of the halves that could be fitted reliably; they point towards the foot.
  std::optional<Line3D<float>> thighLine;
  std::optional<Line3D<float>> shankLine;

  LegEvidence() {
    shankPixelsQ4.reserve(UsualLegPointCount);
    edgeSamplesQ4.reserve(UsualLegPointCount);
  }
  bool HasPixels() const { return pixelCount > 1; }
  void Clear() {
    pixelCount = 0;
    shankPixelsQ4.clear();
    edgeSamplesQ4.clear();
    trackedFoot = trackedKnee = std::nullopt;
    thighLine = shankLine = std::nullopt;
  }
};
