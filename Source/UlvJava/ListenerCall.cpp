#include "UlvJava/ListenerCall.h"

#include "UlvJava/NativeCall.h"

namespace {

constexpr jint LocalReferences = 16;  // enough for the listener and its arguments

void HandleException(JNIEnv* env) {
  if (NativeCall* call = NativeCall::Current()) {
    call->SetExceptionAside();
  } else {
    env->ExceptionDescribe();
    env->ExceptionClear();
  }
}

}  // namespace

ListenerCall::ListenerCall(void* context) : m_pEnv(m_thread.Env()) {
  const NativeCall* call = NativeCall::Current();
  if (!m_pEnv || (call && call->HasException())) return;
  // A thread may stay in native code for long, and only then would the references of all its callbacks be freed.
  m_bHasFrame = m_pEnv->PushLocalFrame(LocalReferences) == JNI_OK;
  if (m_bHasFrame)
    m_listener = FindListener(m_pEnv, reinterpret_cast<std::uintptr_t>(context));
  else
    HandleException(m_pEnv);
}

ListenerCall::~ListenerCall() {
  if (m_bHasFrame) m_pEnv->PopLocalFrame(nullptr);
}

void ListenerCall::Invoke(const jvalue* arguments) {
  if (!m_pEnv->ExceptionCheck()) m_pEnv->CallVoidMethodA(m_listener.object, m_listener.method, arguments);
  if (m_pEnv->ExceptionCheck()) HandleException(m_pEnv);
}
