#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Segmentation/BackgroundNeighbours.h"
#include "SceneAnalysis/Users/SceneUsers.h"

// A body comes apart: the far leg of a walker is cut off by the near one, somebody nearer stands before the middle of
// it, or only pieces of who walks in are in view yet. Such a region can be as tall as a person. Returns the user who is
// there and to whom it belongs, nullptr when it is somebody new.
SceneUser* FindRegionOwner(const ComponentTable& components, SceneUsers& users, const ComponentList& region);
