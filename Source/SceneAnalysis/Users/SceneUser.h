#pragma once

#include <array>
#include <cstdint>

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Motion/Suspect.h"
#include "SceneAnalysis/RoomProjection.h"
#include "SensorUtilities/Containers/BoundedList.h"
#include "SensorUtilities/Geometry/Box3D.h"

// What user segmentation remembers of a person from frame to frame. Image boxes hold columns and rows of the analysis
// resolution with the depth in millimetres, room boxes millimetres.
struct SceneUser {
  static constexpr int HistoryLength = 100;
  static constexpr int MaxComponents = 500;

  // A place or a step in the world, mm.
  struct Point {
    int x = 0, y = 0, z = 0;
    bool operator==(const Point&) const = default;
  };
  // A place seen from above, mm.
  struct Place {
    int x = 0, z = 0;
  };

  int id = 0;
  bool alive = false;
  uint32_t person = 0;  // ids are given again, this number never: not by another analyzer of the module either
  uint32_t age = 0;     // updates since the user was found
  bool isNew = false;

  // This frame's components. A component that was handed on may still stand here: its userId decides.
  BoundedList<int, MaxComponents> ccs;

  // Where the user was: rings with the newest entry at historyIndex.
  std::array<Point, HistoryLength> comHistory{};   // center of mass, world mm; (0, 0, 0) without pixels
  std::array<int, HistoryLength> bottomHistory{};  // world y of the feet, mm
  int historyIndex = 0;
  bool historyFull = false;

  // The center for tracking through merges and splits.
  Point robustCenter, velocity, predictedCenter;
  int64_t robustArea = 0;   // mm2
  bool robustPart = false;  // the center is that of one part of a user who was split
  int splitColumn = -1;     // where the last split went through: a column, or a gap in depth (mm); -1 for none
  int splitFarDepth = -1;
  int splitNearDepth = -1;

  // What shows of the user in the current frame.
  Box3D<int> box, worldBox;
  int64_t area = 0;    // mm2
  int64_t fgArea = 0;  // mm2, in front of the background

  // The whole body, also while part of it is hidden.
  int height = 0;                // mm, never shrinks
  int widthEstimate = 0;         // mm
  int depthEstimate = 0;         // mm
  int stableX = 0, stableZ = 0;  // the center when the user was last seen whole, world mm
  Box3D<int> stableBox;          // where the whole body was then

  // Where the user was when the background was last learnt anew.
  Box3D<int> referenceBox;
  bool referenceLost = false;
  bool referenceFresh = false;

  // Who hides whom.
  bool occluded = false;  // wholly
  bool partiallyOccluded = false;
  bool occluding = false;
  PerUser<bool> occludedBy{};
  PerUser<bool> occludes{};
  int shadowLeft = 0, shadowRight = 0;  // columns that the user hides, the sensor's shadow included
  bool occludedByLeftSide = false, occludedByRightSide = false;  // cut off by an edge of the picture
  int leftSideX = 0, rightSideX = 0;
  bool occludedByNoDepth = false;
  int occlusionTime = 0;  // consecutive updates of being wholly hidden
  bool isRedetected = false;

  bool inContact = false;  // another user touches this one
  int contactUserId = 0;   // the user whom this one touches, 0 for nobody
  int takenOverBy = 0;     // the user who got all of this one's pixels when they touched, until he is seen again
  Place place;             // where the user stands, also while he is a part of somebody else's component
  Place lastAlone;         // where he was when he last shared no component

  const Point& Center() const { return comHistory[historyIndex]; }

  // The record for a new person; what the person before left in boxes and areas stays until the first update.
  void Reset(int newId);
  void InitFromBox(const Box3D<int>& imageBox, int newId, const RoomProjection& room);
  void InitFromSuspect(const Suspect& suspect, int newId, const RoomProjection& room);

  // Takes in a frame: the center of mass (world mm), the extent, the areas, and in how many rows something nearer cuts
  // the user off.
  void Update(const Point& center, const Box3D<int>& imageBox, const Box3D<int>& roomBox, int64_t newArea,
              int64_t newFgArea, int occludedRows, const RoomProjection& room);

  // The center of the whole user, or of the part that is taken for the user, follows the body; the velocity changes by
  // at most 20 mm a frame.
  void SetRobustCenter(const Point& center, int64_t centerArea, bool isPart);

private:
  void UpdateOcclusion(int64_t visibleArea, int occludedRows, const RoomProjection& room);
  void MeasureBody(const RoomProjection& room);
};
