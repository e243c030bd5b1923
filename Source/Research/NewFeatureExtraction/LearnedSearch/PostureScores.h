#pragma once

#include "Research/NewFeatureExtraction/Model/PoseWithOrientations.h"

// What a skeleton's joints tell by themselves. Scores are from 0 to 1.

// 1 when it faces the camera or away from it, 0 when it is seen from the side.
float TorsoFacingScore(const SkeletonInterface& skeleton);
// Whether a body can be like this: no thigh raised backwards, the head on the shoulders, the waist not wrung.
float ScorePosture(const PoseWithOrientations& skeleton);
// Whether it stands: thighs downwards and knees straight.
float ScoreLegShape(const PoseWithOrientations& skeleton);

// The search takes a hand near the head for a part of it, so less is asked of the head then.
bool IsHandNearHead(const SkeletonInterface& skeleton);
