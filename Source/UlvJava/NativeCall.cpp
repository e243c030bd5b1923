#include "UlvJava/NativeCall.h"

namespace {

thread_local NativeCall* CurrentCall = nullptr;

}  // namespace

NativeCall::NativeCall(JNIEnv* env) : m_env(env), m_outer(CurrentCall) {
  CurrentCall = this;
}

NativeCall::~NativeCall() {
  CurrentCall = m_outer;
  if (m_exception) {
    if (!m_env->ExceptionCheck()) {
      m_env->Throw(m_exception);
    }
    m_env->DeleteGlobalRef(m_exception);
  }
}

NativeCall* NativeCall::Current() {
  return CurrentCall;
}

void NativeCall::SetExceptionAside() {
  const jthrowable exception = m_env->ExceptionOccurred();
  m_env->ExceptionClear();
  m_exception = static_cast<jthrowable>(m_env->NewGlobalRef(exception));
}
