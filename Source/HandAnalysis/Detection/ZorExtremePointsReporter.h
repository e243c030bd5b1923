#pragma once

#include <XnCppWrapper.h>

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "HandAnalysis/Detection/ExtremePointTracker.h"
#include "HandAnalysis/Detection/ZoPointBox.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Containers/BoundedList.h"
#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Maps/Rect2D.h"
#include "SensorUtilities/Reports/ZoEventGenerator.h"

// What an object that stands out is known to be.
enum class ExtremePointKind { Other, Head };

// An object that stands out, as the reporter saw it in the last frame.
struct ZorReportedPoint {
  XnPoint3D position = {0, 0, 0};  // mm
  Box3D<float> bounds;             // mm
  bool followed = false;           // by a tracker of the reporter, or only found
  ExtremePointKind kind = ExtremePointKind::Other;
};

// What the reporter tells its listeners about an object that it has not followed yet.
struct ZorNewCandidateEvent {
  Box3D<float> bounds;  // mm
  Rect2D pixelBox;
  XnPoint3D position;  // center of mass, mm
  uint32_t frameId;
  int64_t timestamp;  // microseconds
  int xRes, yRes;
  ExtremePointKind kind;
};

// Finds and follows heads and other extreme points for both engines of the module, which share it.
class ZorExtremePointsReporter : public ZoEventGenerator<ZorNewCandidateEvent> {
public:
  static constexpr int MaxPoints = 30;

  static ZorExtremePointsReporter& Instance();

  // Takes effect once; later calls do nothing. Sets up the hand detector too. With allowDetection, new objects are also
  // looked for in frames in which nobody has looked for hands.
  void Init(const std::string& configPath, bool allowDetection = false);

  // Moves the followed objects on to this frame and makes them the reported points.
  void Update(const ZoDepthMapContainer& frame);

  // Starts to follow what is new among the regions that the hand detector found in this frame: heads, or anything.
  // What overlaps an excluded box is left out. A search of the reporter's own covers this region, or the whole frame.
  void FindNewCandidates(const ZoDepthMapContainer& frame, ExtremePointKind kind,
                         std::span<const Box3D<float>> excluded = {}, const std::optional<Rect2D>& region = {});

  std::span<const ZorReportedPoint> GetPoints() const { return {m_points.begin(), m_points.end()}; }

  // Lets go of the first followed object within 75 mm of a reported point.
  void ResetHeadTrackerNear(const ZorReportedPoint& point);

private:
  static constexpr int MaxFollowedObjects = 20;

  // A place for an object to follow; free while its tracker is not active.
  struct FollowedObject {
    ExtremePointTracker tracker;
    ExtremePointKind kind = ExtremePointKind::Other;
  };

  bool RemoveDuplicates(const ExtremePointTracker& tracker);
  FollowedObject* FindFollowed(const Box3D<float>& bounds);
  void SendNewCandidateEvent(const ZoDepthMapContainer& frame, const ZoCandidate& candidate, ExtremePointKind kind);
  void AssignTracker(const ZoDepthMapContainer& frame, const XnPoint3D& position, ExtremePointKind kind);

  bool m_bInitialized = false;
  bool m_bAllowDetection = false;
  std::array<FollowedObject, MaxFollowedObjects> m_objects;
  ZoPointBox m_candidates;
  BoundedList<ZorReportedPoint, MaxPoints> m_points;
};
