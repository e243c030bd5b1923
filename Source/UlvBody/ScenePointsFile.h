#pragma once

#include <XnStatus.h>

#include <string>

#include "SceneAnalysis/ScenePoint.h"

// Scene points as an INI file: "Users" in section "General" is one more than the number of the last point's section,
// and each section holds the "X" and "Y" of a point and a "Z" without a meaning.

XnStatus ReadScenePointsFile(const std::string& path, ScenePoints& points);
XnStatus WriteScenePointsFile(const std::string& path, const ScenePoints& points);
