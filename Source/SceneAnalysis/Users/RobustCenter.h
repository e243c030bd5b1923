#pragma once

#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"
#include "SceneAnalysis/Users/UserHistograms.h"

// Gives every user the center that tracking goes by. A user who has a narrow neck or a gap in depth is taken for two
// things, of which the one that goes on as predicted is the user. The labels are user ids by now; the histograms are
// handed in for their storage.
void UpdateRobustCenters(const SegmentationFrame& frame, SceneUsers& users, UserHistograms& histograms);
