/*
 * Links the native calls running on a thread from inner to outer, so that a listener's exception
 * is kept by the innermost one.
 */
#include "UlvJava/NativeCall.h"

namespace {

thread_local NativeCall* CurrentCall = nullptr;

}  // namespace

NativeCall::NativeCall(JNIEnv* env) : m_pEnv(env), m_pOuter(CurrentCall) {
  CurrentCall = this;
}

NativeCall::~NativeCall() {
  CurrentCall = m_pOuter;
  if (m_pException) {
    // An exception that is already pending wins, and the one set aside is dropped.
    if (!m_pEnv->ExceptionCheck()) m_pEnv->Throw(m_pException);
    m_pEnv->DeleteGlobalRef(m_pException);
  }
}

NativeCall* NativeCall::Current() {
  return CurrentCall;
}

void NativeCall::SetExceptionAside() {
  const jthrowable exception = m_pEnv->ExceptionOccurred();
  m_pEnv->ExceptionClear();
  m_pException = static_cast<jthrowable>(m_pEnv->NewGlobalRef(exception));
}
