#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/BodyParts/DetectorView.h"
#include "Research/NewFeatureExtraction/BodyParts/RayWalks.h"
#include "SensorUtilities/Geometry/Ellipse2D.h"

// The blob around an extreme point of the silhouette, as the tests for a head and for a hand need it.
struct ExtremePointInfo {
  FanBoundary ownBoundary;  // seen from the extreme point itself

  Ellipse2D ellipse;  // through the blob's edge, in pixels
  XnPoint3D ellipseCenter{0, 0, 0};

  // Just inside that end of the ellipse which is away from the body.
  ImagePoint tipInImage;
  XnPoint3D tip{0, 0, 0};
  RayFan tipFan;
};

// Nothing unless the point lies in a blob of the user with an edge most of the way round.
std::optional<ExtremePointInfo> AnalyseExtremePoint(const BodyPartDetectorSettings& settings, const DetectorView& view,
                                                    const XnPoint3D& point);
