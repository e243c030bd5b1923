#pragma once

#include <optional>
#include <string>

// The bytes of a file; none for what is no regular file or cannot be read to its end.
std::optional<std::string> ReadWholeFile(const std::string& path);
