#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"

// What gluing needs to know of a user: all of it is of this frame.
struct GluingUser {
  GluingUser() = default;
  GluingUser(const RoomProjection& room, const ComponentTable& components, const SceneUser& user);

  bool hasComponents = false;
  Box3D<int> box;            // columns, rows, depth (mm)
  Box3D<int> roomBox;        // mm
  int64_t area = 0;          // mm2
  int planX = 0, planZ = 0;  // the center seen from above, mm
};

// Values of userMetric2 while gluing; below them it is the smallest difference in depth at a contact (mm).
inline constexpr int NoContact = 1'000'000;
inline constexpr int ContactThroughOccluder = 10'000;

// How the loose component touches the users that it may belong to, directly or behind something that stands before
// both.
void MeasureGluingContacts(const SegmentationFrame& frame, ComponentTable& components,
                           const PerUser<GluingUser>& gluing, int label);

// Gives the component to the user whose center is nearest, or else to the one whom it touches most closely.
void AssignGluedComponent(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                          const PerUser<GluingUser>& gluing, int label);
