#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"
#include "SceneAnalysis/Users/TouchingPair.h"

// Whose components cover what was another user's in the frame before.
ContactMatrix FindTouching(const ComponentTable& components, SceneUsers& users, const TouchingPairs& pairs);

// Users who touch share their components for now; the pair's boundary divides the pixels at the end of the frame.
void FirstTreatment(ComponentTable& components, SceneUsers& users, const ContactMatrix& contacts);
