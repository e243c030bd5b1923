#pragma once

#include <cstdint>

#include "KernelPath.h"

// Copies depths; those above the maximum become 0. Source and target may be the same.
DECLARE_KERNEL(void CopyValidDepth(const uint16_t* source, uint16_t* target, int count, int maxDepth))
