#pragma once

#include <XnCppWrapper.h>

#include <string>

// The file that the context plays; empty for a live camera.
std::string GetRecordingSource(const xn::Context& context);

// A path's last part. Both kinds of slash separate, on every system.
std::string FileNameOf(const std::string& path);

// The path without its extension.
std::string SplitPath(const std::string& path);
