#pragma once

#include <XnStatus.h>

#include <string>
#include <string_view>

// Writes the bytes beside the file and renames them over it: when that fails, the old file is as it was. A link stays,
// and the file that it leads to is replaced. That keeps its owner, group and permissions where the system allows it.
//
// Where nothing can be made or renamed beside the file, and for a device or a pipe, the bytes go straight into it. The
// old content is then lost when the disk is full.
XnStatus ReplaceFile(const std::string& path, std::string_view bytes);
