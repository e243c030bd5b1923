#pragma once

#include <jni.h>

#include <atomic>

// The virtual machine while the library is loaded, else null.
extern std::atomic<JavaVM*> CachedJavaVM;

// Makes the current thread known to the virtual machine for as long as this object lives, if it was not.
class JavaThreadAttachment {
public:
  JavaThreadAttachment();
  ~JavaThreadAttachment();
  JavaThreadAttachment(const JavaThreadAttachment&) = delete;
  JavaThreadAttachment& operator=(const JavaThreadAttachment&) = delete;

  JNIEnv* Env() const { return m_pEnv; }  // null without a virtual machine

private:
  JavaVM* m_pVm;
  JNIEnv* m_pEnv = nullptr;
  bool m_bAttachedHere = false;
};
