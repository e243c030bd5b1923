#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"
#include "SceneAnalysis/Users/TouchingPair.h"

// After a frame's components were given to the users of the frame before, these steps take away what is no part of
// them.

// Components that look like background go there.
void ExcludeBgCC(ComponentTable& components, SceneUsers& users, const TouchingPairs& pairs);

// Cuts a user where tracking found two things in him, and hands on what is beyond the cut.
void LabelPartition1(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                     ContactMatrix& contacts);

// Hands on groups of components that look like a person of their own or hang together with nothing else of the user.
void LabelPartition2(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                     ContactMatrix& contacts);
