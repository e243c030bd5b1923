#pragma once

#include <XnCppWrapper.h>

#include <optional>
#include <span>
#include <string>

#include "BoundedList.h"
#include "Box3D.h"
#include "Rect2D.h"
#include "ZoDepthMapContainer.h"

enum class ExtremePointKind { Other, Head };

// An object that stands out, as the reporter saw it in the last frame.
struct ZorReportedPoint {
  XnPoint3D position = {0, 0, 0};  // mm
  Box3D<float> bounds;             // mm
  bool followed = false;           // by a tracker of the reporter, or only found
  ExtremePointKind kind = ExtremePointKind::Other;
};

// Finds and follows heads and other extreme points for both engines of the module, which share it.
class ZorExtremePointsReporter {
public:
  static constexpr int MaxPoints = 30;

  static ZorExtremePointsReporter& Instance();

  // Takes effect once; later calls do nothing. Sets up the hand detector too.
  void Init(const std::string& configPath, bool verbose);

  // Moves the followed objects on to this frame and makes them the reported points.
  void Update(const ZoDepthMapContainer& frame);

  // Starts to follow what is new among the regions that the hand detector found in this frame: heads, or anything.
  // What overlaps an excluded box is left out.
  void FindNewCandidates(const ZoDepthMapContainer& frame, ExtremePointKind kind,
                         std::span<const Box3D<float>> excluded = {});

  std::span<const ZorReportedPoint> GetPoints() const { return {m_points.begin(), m_points.end()}; }

  // Lets go of the first followed object within 75 mm of a reported point.
  void ResetHeadTrackerNear(const ZorReportedPoint& point);

private:
  BoundedList<ZorReportedPoint, MaxPoints> m_points;
};
