/*
 * Limits depths and looks up their shift values, pixel by pixel.
 */
#include "FrameKernels.h"

namespace KERNEL_PATH {

// Working in place is fine despite ivdep, because each pixel depends on itself alone.
KERNEL void CopyDepth(const uint16_t* source, uint16_t* destination, int count, uint16_t maxDepth) {
#pragma GCC ivdep
  for (int i = 0; i < count; ++i)
    destination[i] = source[i] > maxDepth ? uint16_t{0} : source[i];
}

KERNEL void ConvertToShift(const uint16_t* depth, uint16_t* shift, int count, const uint16_t* depthToShift) {
  for (int i = 0; i < count; ++i)
    shift[i] = depthToShift[depth[i]];
}

}  // namespace KERNEL_PATH
