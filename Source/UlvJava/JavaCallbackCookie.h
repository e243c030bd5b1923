#pragma once

#include <jni.h>

#include <cstdint>
#include <optional>

#include "UlvJava/UlvControlsTypes.h"

// What ties a callback of the control library to a Java listener. Java and the library know it by its id only. Ids come
// from a counter: a callback that is still under way when its listener is unregistered finds nothing, where an address
// might already belong to the next one.
struct JavaCallbackCookie {
  std::uintptr_t id;
  jobject listener;  // a global reference
  jmethodID method;
  XnUInt64 handle = 0;  // by which the library knows the registration
  bool isReleased = false;
};

// Null with a Java exception pending when the listener has no such method. The cookie stays in place until it is
// destroyed.
JavaCallbackCookie* CreateCookie(JNIEnv* env, jobject listener, jstring method, const char* signature);

// The handle to unregister, once for each cookie; its callbacks are still delivered until it is destroyed.
std::optional<XnUInt64> ReleaseCookie(std::uintptr_t id);
void DestroyCookie(JNIEnv* env, std::uintptr_t id);

// What a callback calls.
struct JavaListener {
  jobject object = nullptr;  // a local reference, null when there is no such cookie
  jmethodID method = nullptr;
};
JavaListener FindListener(JNIEnv* env, std::uintptr_t id);
