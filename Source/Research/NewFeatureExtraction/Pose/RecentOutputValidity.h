#pragma once

#include <span>

// Whether enough of the learned search's recent poses were plausible for its output to be shown. A frame's
// plausibility is the product of its measures of posture, head, label consistency and smoothness. The facing score is
// that of the newest pose: 1 facing the camera, 0 seen from the side, where less is asked.
bool IsRecentOutputValid(std::span<const float> plausibilities, float facingScore);
