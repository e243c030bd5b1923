#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Segmentation/ComponentGroups.h"

// Each joins the components of one user that belong together for a reason of its own. The first two write the table's
// userMetric2.

// They touch with a small step in depth, or lie behind the same nearer component.
void LinkGroupsAcrossDepthSteps(const SegmentationFrame& frame, ComponentTable& components, const SceneUser& user,
                                ComponentGroups& groups);

// They border the same patch without depth, close to each other.
void LinkGroupsAcrossNoDepth(const SegmentationFrame& frame, ComponentTable& components, const SceneUser& user,
                             ComponentGroups& groups);

// One is over the other, at the same depth.
void LinkOverlappingGroups(const SceneUser& user, const ComponentTable& components, ComponentGroups& groups);
