#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"

// These steps give users who are partly or wholly hidden, or no longer where they were, the components back in which
// they show again, and answer whether there was anybody. The last two note whom they found in "redetected".

// People walk on while the application takes no frames. After such a gap they get the bodies within their reach, the
// nearest first.
bool RedetectAfterGap(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users);

// By foreground that appears where the user can be: beside what hides him, or at the edge of the picture.
bool RedetectByBG(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                  PerUser<bool>& redetected);

// By whatever stands again where the user was last seen whole.
bool RedetectSamePlace(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                       PerUser<bool>& redetected);
