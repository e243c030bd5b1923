#include "UlvJava/JavaCallbackCookie.h"

#include <cstdio>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <utility>

namespace {

// Never held while Java code runs.
struct CookieStore {
  std::mutex Mutex;
  std::unordered_map<std::uintptr_t, JavaCallbackCookie> Cookies;
  std::uintptr_t LastId = 0;
};

// Lives until the process has ended, since threads of the control library may still call while it ends.
CookieStore& Store() {
  static CookieStore& store = *std::make_unique<CookieStore>().release();
  return store;
}

jmethodID FindMethod(JNIEnv* env, jobject listener, jstring method, const char* signature) {
  const char* name = env->GetStringUTFChars(method, nullptr);
  if (!name) {
    return nullptr;
  }
  const jmethodID found = env->GetMethodID(env->GetObjectClass(listener), name, signature);
  env->ReleaseStringUTFChars(method, name);
  return found;
}

}  // namespace

JavaCallbackCookie* CreateCookie(JNIEnv* env, jobject listener, jstring method, const char* signature) {
  const jmethodID found = FindMethod(env, listener, method, signature);
  if (!found) {
    return nullptr;
  }
  const jobject reference = env->NewGlobalRef(listener);
  if (!env->IsSameObject(reference, listener)) {
    std::fputs("Reference failure!\n", stdout);
  }
  CookieStore& store = Store();
  const std::lock_guard lock(store.Mutex);
  const std::uintptr_t id = ++store.LastId;
  return &store.Cookies.emplace(id, JavaCallbackCookie{id, reference, found}).first->second;
}

std::optional<XnUInt64> ReleaseCookie(std::uintptr_t id) {
  CookieStore& store = Store();
  const std::lock_guard lock(store.Mutex);
  const auto found = store.Cookies.find(id);
  if (found == store.Cookies.end() || std::exchange(found->second.IsReleased, true)) {
    return std::nullopt;
  }
  return found->second.Handle;
}

void DestroyCookie(JNIEnv* env, std::uintptr_t id) {
  CookieStore& store = Store();
  std::unique_lock lock(store.Mutex);
  const auto cookie = store.Cookies.extract(id);
  lock.unlock();
  env->DeleteGlobalRef(cookie.mapped().Listener);
}

JavaListener FindListener(JNIEnv* env, std::uintptr_t id) {
  CookieStore& store = Store();
  const std::lock_guard lock(store.Mutex);
  const auto found = store.Cookies.find(id);
  if (found == store.Cookies.end()) {
    return {};
  }
  return {env->NewLocalRef(found->second.Listener), found->second.Method};
}
