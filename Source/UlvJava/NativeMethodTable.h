#pragma once

#include <jni.h>

#include <vector>

// The native methods with their exported functions, in the order of the table that they are made from.
extern const std::vector<JNINativeMethod> NativeMethodTable;

// A row of the table.
template <class Function>
JNINativeMethod NativeMethod(const char* name, const char* signature, Function* function) {
  return {const_cast<char*>(name), const_cast<char*>(signature), reinterpret_cast<void*>(function)};
}
