#pragma once

#include <array>

#include "SceneAnalysis/Motion/MotionCluster.h"
#include "SceneAnalysis/RoomProjection.h"
#include "SensorUtilities/Geometry/Box3D.h"

// A cluster of upright bars that the motion detector follows. It is confirmed once it is as tall as a person may be and
// both its sides have moved.
class Suspect {
public:
  static constexpr int HistoryLength = 100;

  // One frame of its past.
  struct Moment {
    float x = 0, z = 0;              // its middle seen from above, mm
    Box3D<int> depthBox;             // columns, rows, depth (mm)
    float leftX = 0, leftDepth = 0;  // its sides, in whole mm
    float rightX = 0, rightDepth = 0;
  };

  Suspect() = default;
  explicit Suspect(const MotionCluster& cluster);

  // The cluster that it became in a new frame.
  void Update(const MotionCluster& cluster, const RoomProjection& room);

  const Moment& Now() const { return history[current]; }

  std::array<Moment, HistoryLength> history;
  int current = 0;       // the newest entry of the history, which is a ring
  bool wrapped = false;  // all of its entries are filled
  bool confirmed = false;
  int64_t area = 0;  // mm2

private:
  void Record(const MotionCluster& cluster);
  bool DetectMovement() const;
};
