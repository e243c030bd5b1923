#pragma once

#include <XnCppWrapper.h>

// Framework metadata (xn::DepthMetaData, xn::SceneMetaData) as maps that own their pixels.

// Makes the target a copy of the source's metadata with a buffer of its own for xRes x yRes pixels, which the caller
// fills. A target that already has this size only takes over time stamp and frame id.
void CopyDepthMetaData(xn::DepthMetaData& target, const xn::DepthMetaData& source, XnUInt32 xRes, XnUInt32 yRes);
void CopySceneMetaData(xn::SceneMetaData& target, const xn::SceneMetaData& source, XnUInt32 xRes, XnUInt32 yRes);

// Gives the map a buffer of its own, all 0. A map without data is refused with XN_STATUS_NULL_INPUT_PTR.
XnStatus ClearLabelMap(xn::SceneMetaData& labels);
