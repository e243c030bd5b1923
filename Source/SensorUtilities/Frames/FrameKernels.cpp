#include "SensorUtilities/Frames/FrameKernels.h"

namespace KERNEL_PATH {

KERNEL void CopyDepth(const uint16_t* source, uint16_t* destination, int count, uint16_t maxDepth) {
#pragma GCC ivdep
  for (int i = 0; i < count; ++i)
    destination[i] = source[i] > maxDepth ? uint16_t{0} : source[i];
}

// Distinct buffers and eight pixels at a time let the compiler write whole vectors of looked-up values.
KERNEL void ConvertToShift(const uint16_t* __restrict depth, uint16_t* __restrict shift, int count,
                           const uint16_t* __restrict depthToShift) {
#pragma GCC unroll 8
  for (int i = 0; i < count; ++i)
    shift[i] = depthToShift[depth[i]];
}

}  // namespace KERNEL_PATH
