#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"

// Gives users who are partly or wholly hidden the components back in which they show again. Both steps note whom they
// found in "redetected" and answer whether there was anybody.

// By foreground that appears where the user can be: beside what hides him, or at the edge of the picture.
bool RedetectByBG(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                  PerUser<bool>& redetected);

// By whatever stands again where the user was last seen whole.
bool RedetectSamePlace(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                       PerUser<bool>& redetected);
