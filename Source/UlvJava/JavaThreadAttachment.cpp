#include "UlvJava/JavaThreadAttachment.h"

std::atomic<JavaVM*> CachedJavaVM = nullptr;

JavaThreadAttachment::JavaThreadAttachment() : m_vm(CachedJavaVM) {
  if (!m_vm) {
    return;
  }
  void* env = nullptr;
  if (m_vm->GetEnv(&env, JNI_VERSION_1_2) == JNI_EDETACHED) {
    m_isAttachedHere = m_vm->AttachCurrentThread(&env, nullptr) == JNI_OK;
  }
  m_env = static_cast<JNIEnv*>(env);
}

JavaThreadAttachment::~JavaThreadAttachment() {
  if (m_isAttachedHere) {
    m_vm->DetachCurrentThread();
  }
}
