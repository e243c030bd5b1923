#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"
#include "SceneAnalysis/Users/TouchingPair.h"

// What a user's components of this frame add up to.
struct UserMeasures {
  int64_t area = 0;                      // mm2
  int64_t fgArea = 0;                    // mm2
  int64_t sumX = 0, sumY = 0, sumZ = 0;  // of the components' mean column, row and depth, each times its area
  Box3D<int> box, roomBox;
};

// World mm; (0, 0, 0) without an area.
SceneUser::Point CenterOfMass(const UserMeasures& measures, const RoomProjection& room);

// Brings every user's record up to date, once the components of a frame have their users, and lets go of whoever is too
// large for a person or was hidden for too long. Returns the box around all users.
Box3D<int> UpdateUserRecords(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                             ContactMatrix contacts, TouchingPairs& pairs);
