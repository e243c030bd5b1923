#pragma once

#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"
#include "SceneAnalysis/Users/TouchingPair.h"
#include "SceneAnalysis/Users/UserUpdate.h"

// People who touch are one component, which often goes to one of them. Where each of them stands tells who is who when
// they part.

// Of those whom the user took over, the one who stands nearest to the component; nullptr when there is nobody.
SceneUser* FindTakenOver(const SceneUser& user, const Component& component, SceneUsers& users);

// Gives whoever has parted from somebody in this frame the other one's components when that is where he stood.
void ExchangePartedUsers(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                         ContactMatrix& contacts, PerUser<UserMeasures>& measures);

// Follows where everybody stands, also those who share a component. Their records are up to date.
void FollowPlaces(const SegmentationFrame& frame, const ComponentTable& components, SceneUsers& users);
