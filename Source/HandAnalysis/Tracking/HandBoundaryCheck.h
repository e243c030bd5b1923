#pragma once

#include <XnCppWrapper.h>

#include <cstdint>

#include "HandAnalysis/Tracking/ZorHandPartition.h"
#include "HandAnalysis/ZoDepthMapContainer.h"

// A hand ends on all sides within 200 mm, but for the one where its arm is.
bool IsHandEnclosed(const ZoDepthMapContainer& frame, const ZorHandPartition& partition, const XnPoint3D& position,
                    uint32_t handId);
