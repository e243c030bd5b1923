#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Segmentation/BackgroundNeighbours.h"
#include "SceneAnalysis/Users/SceneUsers.h"

// A moving body comes apart: the far leg is cut off by the near one, or only pieces of somebody who walks in are in
// view yet. Such a region can be as tall as a person. The user who is there and to whom it belongs; nullptr when it is
// somebody new.
SceneUser* FindRegionOwner(const SegmentationFrame& frame, const ComponentTable& components, SceneUsers& users,
                           const ComponentList& region);
