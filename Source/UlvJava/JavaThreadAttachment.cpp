/*
 * Attaches a detached thread to the virtual machine and detaches it only in the object that
 * attached it, so nested objects leave it attached.
 */
#include "UlvJava/JavaThreadAttachment.h"

std::atomic<JavaVM*> CachedJavaVM = nullptr;

JavaThreadAttachment::JavaThreadAttachment() : m_pVm(CachedJavaVM) {
  if (!m_pVm) return;
  void* env = nullptr;
  if (m_pVm->GetEnv(&env, JNI_VERSION_1_2) == JNI_EDETACHED)
    m_bAttachedHere = m_pVm->AttachCurrentThread(&env, nullptr) == JNI_OK;
  m_pEnv = static_cast<JNIEnv*>(env);
}

JavaThreadAttachment::~JavaThreadAttachment() {
  if (m_bAttachedHere) m_pVm->DetachCurrentThread();
}
