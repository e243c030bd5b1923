/*
 * Copies a run of depths and zeroes those beyond a maximum.
 */
#include "DepthFrameKernels.h"

namespace KERNEL_PATH {

KERNEL void CopyValidDepth(const uint16_t* source, uint16_t* target, int count, int maxDepth) {
  // The maximum must fit 16 bits: 65536 would become 0.
  const uint16_t limit = static_cast<uint16_t>(maxDepth);
  for (int i = 0; i < count; ++i) {
    const uint16_t depth = source[i];
    target[i] = depth <= limit ? depth : uint16_t{0};
  }
}

}  // namespace KERNEL_PATH
