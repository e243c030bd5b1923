#pragma once

#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"
#include "SceneAnalysis/Users/TouchingPair.h"
#include "SceneAnalysis/Users/UserUpdate.h"

// Keeps the pairs of users who touch: meets, follows and forgets them. A user who has shrunk to a remnant is taken over
// by the older one whom he touches, with his components and measures.
void UpdateTouchingPairs(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                         const ContactMatrix& contacts, PerUser<UserMeasures>& measures, TouchingPairs& pairs);

// Gives the pixels that the first user of a pair took from the second one back, by the labels of the frame before and
// the boundary between the two. The labels are user ids by now.
void RemapTouching(const SegmentationFrame& frame, const SceneUsers& users, const TouchingPairs& pairs);
