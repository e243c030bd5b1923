#pragma once

#include <span>

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Motion/Suspect.h"
#include "SceneAnalysis/ScenePoint.h"
#include "SceneAnalysis/Users/SceneUsers.h"

// Three ways to find new users, as long as there are free ids. The first two give what belongs to somebody who is there
// to him, and answer whether they found anything.

// A confirmed moving suspect.
bool DetectBySuspects(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                      std::span<const Suspect> suspects);

// Foreground with the shape of a person.
bool DetectByBg(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users);

// Where somebody outside says that there is one.
void DetectAtScenePoints(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                         const ScenePoints& points);
