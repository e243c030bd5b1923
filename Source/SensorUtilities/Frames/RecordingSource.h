#pragma once

#include <XnCppWrapper.h>

#include <string>

// The file that the context plays; empty for a live camera.
std::string GetRecordingSource(const xn::Context& context);

// A path's last part. Both kinds of slash separate, on every system.
std::string FileNameOf(const std::string& path);

// What stands before that part, with its slash; empty when there is none.
std::string DirectoryOf(const std::string& path);

// The path of a file in a directory. A slash is put between the two, unless the directory is empty or ends in one.
std::string JoinPath(const std::string& directory, const std::string& name);

// The path without its extension.
std::string SplitPath(const std::string& path);
