#pragma once

#include <XnStatus.h>

#include <string>
#include <string_view>

// Writes the bytes beside the file and renames them over it: when that fails, the old file is as it was.
XnStatus ReplaceFile(const std::string& path, std::string_view bytes);
