#pragma once

#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"

// Finds out, once the records of a frame are up to date, who is cut off by an edge of the picture, who hides whom, and
// who is hidden by something without depth.
void UpdateSideOcclusion(const SegmentationFrame& frame, SceneUsers& users);

// Marks the users who have left the place where they were when the background was last learnt anew. The labels are
// user ids by now.
void CheckReferenceBoxes(const SegmentationFrame& frame, SceneUsers& users);
