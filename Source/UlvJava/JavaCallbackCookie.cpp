/*
 * Keeps the Java listeners that native callbacks are to reach, under number ids that the control
 * library carries as its cookie. CreateCookie stores a listener and FindListener looks it up for
 * each callback. Ending a registration takes two steps, ReleaseCookie before the library is called
 * and DestroyCookie after it, so callbacks arriving in between still find their listener.
 */
#include "UlvJava/JavaCallbackCookie.h"

#include <cstdio>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <utility>

namespace {

// All cookies, by their ids.
struct CookieStore {
  std::mutex mutex;  // not held while Java code runs
  // Entries keep their address when the map grows, which matters because CreateCookie returns a
  // pointer into it and the library writes the handle through that.
  std::unordered_map<std::uintptr_t, JavaCallbackCookie> cookies;
  // Counted up before use, so the first id is 1. Ids are not reused, so a late callback finds
  // nothing rather than someone else's listener.
  std::uintptr_t lastId = 0;
};

// Lives until the process has ended, since threads of the control library may still call while it ends.
CookieStore& Store() {
  static CookieStore& store = *std::make_unique<CookieStore>().release();
  return store;
}

// Returns null with a Java exception pending, whether the name could not be read or no such method
// exists.
jmethodID FindMethod(JNIEnv* env, jobject listener, jstring method, const char* signature) {
  const char* name = env->GetStringUTFChars(method, nullptr);
  if (!name) return nullptr;
  const jmethodID found = env->GetMethodID(env->GetObjectClass(listener), name, signature);
  env->ReleaseStringUTFChars(method, name);
  return found;
}

}  // namespace

JavaCallbackCookie* CreateCookie(JNIEnv* env, jobject listener, jstring method, const char* signature) {
  const jmethodID found = FindMethod(env, listener, method, signature);
  if (!found) return nullptr;
  // The caller's reference ends with its native method, while callbacks come later and on other
  // threads.
  const jobject reference = env->NewGlobalRef(listener);
  if (!env->IsSameObject(reference, listener)) std::fputs("Reference failure!\n", stdout);
  CookieStore& store = Store();
  const std::lock_guard lock(store.mutex);
  const std::uintptr_t id = ++store.lastId;
  return &store.cookies.emplace(id, JavaCallbackCookie{id, reference, found}).first->second;
}

std::optional<XnUInt64> ReleaseCookie(std::uintptr_t id) {
  CookieStore& store = Store();
  const std::lock_guard lock(store.mutex);
  const auto found = store.cookies.find(id);
  // The first call marks the cookie and yields the handle; a second call, or an unknown id, yields
  // nothing, so a registration is ended once.
  if (found == store.cookies.end() || std::exchange(found->second.isReleased, true)) return std::nullopt;
  return found->second.handle;
}

void DestroyCookie(JNIEnv* env, std::uintptr_t id) {
  CookieStore& store = Store();
  std::unique_lock lock(store.mutex);
  // Needs an id that is still stored, which a successful ReleaseCookie ensures. The entry leaves
  // the map under the lock, and its reference is deleted after unlocking.
  const auto cookie = store.cookies.extract(id);
  lock.unlock();
  env->DeleteGlobalRef(cookie.mapped().listener);
}

JavaListener FindListener(JNIEnv* env, std::uintptr_t id) {
  CookieStore& store = Store();
  const std::lock_guard lock(store.mutex);
  const auto found = store.cookies.find(id);
  if (found == store.cookies.end()) return {};
  // The local reference is made under the lock, before DestroyCookie can delete the global one,
  // and keeps the listener alive during the callback.
  return {env->NewLocalRef(found->second.listener), found->second.method};
}
