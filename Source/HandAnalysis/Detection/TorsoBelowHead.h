#pragma once

#include <XnCppWrapper.h>

#include <optional>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Geometry/Vector2.h"

// The torso that a head sits on, found in the depth map alone. Positions of heads are in mm, in front of the camera.

inline constexpr float TorsoReachMm = 350.0f;    // from the middle of a torso to either end of its row, at most
inline constexpr float HeadDistanceMm = 150.0f;  // from the middle of a head to what is beside it, above it or below it

// Where the torso lies, seen from the head.
struct TorsoDirection {
  float angle = 0;  // radians in the image; a quarter turn is straight down
  // Where its surface breaks off on the arc around the head; nothing on a side on which it does not.
  std::optional<ImagePoint> leftEdge, rightEdge;
};

// A row of the torso, below the head.
struct TorsoRow {
  int row = 0;
  int middle = 0;  // the column below the head
  int depth = 0;   // mm, in the middle
  int left = 0;    // the columns at which it is wide enough; the torso may go on beyond them
  int right = 0;
};

// Nothing when no surface close to the head's depth lies below it, within 60 degrees of straight down.
std::optional<TorsoDirection> FindTorsoDirection(const ZoDepthMapContainer& frame, const XnPoint3D& head);

// The lowest row, 150 to 400 mm from the head, to which a continuous surface leads and that is wide enough for a torso.
std::optional<TorsoRow> FindTorsoRow(const ZoDepthMapContainer& frame, const XnPoint3D& head, float angle);
