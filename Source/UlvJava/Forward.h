#pragma once

#include <new>

#include "UlvJava/Arguments.h"
#include "UlvJava/NativeCall.h"

// What every native method does: calls its function of the control library and returns what that returned. A call that
// an argument keeps from being made fails, mostly with a Java exception.
template <class Result, class... Parameters, class... Arguments>
Result Forward(JNIEnv* env, Result (*function)(Parameters...), Arguments&&... arguments) {
  const NativeCall call(env);
  try {
    if (!(arguments.Begin(env) && ...)) return XN_STATUS_BAD_PARAM;
    const Result result = std::apply(function, std::tuple_cat(arguments.Control()...));
    (arguments.End(env), ...);
    return result;
  } catch (const std::bad_alloc&) {
    ThrowJava(env, "java/lang/OutOfMemoryError", "The registration of a listener found no memory");
    return XN_STATUS_ALLOC_FAILED;
  }
}
