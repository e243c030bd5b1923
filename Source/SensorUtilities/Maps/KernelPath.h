#pragma once

// Image kernels are plain loops, written once in a file "...Kernels.cpp" and built twice: with the compiler's
// vectoriser (VectorPath) and without it (ScalarPath). The switch between the two is a setting; the results are the
// same by construction.
//
//   // ThingKernels.h
//   DECLARE_KERNEL(void AddOne(uint16_t* values, int count))
//
//   // ThingKernels.cpp
//   namespace KERNEL_PATH {
//   KERNEL void AddOne(uint16_t* values, int count) { ... }
//   }
//
//   // a caller
//   KERNEL_CALL(useSSE, AddOne(values, count));

#define DECLARE_KERNEL(...) \
  namespace VectorPath {    \
  __VA_ARGS__;              \
  }                         \
  namespace ScalarPath {    \
  __VA_ARGS__;              \
  }

#define KERNEL_CALL(vector, ...) ((vector) ? VectorPath::__VA_ARGS__ : ScalarPath::__VA_ARGS__)

// Put before every kernel that the callers name: the vector build makes one version for each kind of processor.
#ifndef KERNEL
#define KERNEL
#endif
