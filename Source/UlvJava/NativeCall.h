#pragma once

#include <jni.h>

// One call of a native method. The control library may call listeners meanwhile, and neither it nor the bridge can
// break off when one throws: the exception waits here and is thrown when the method returns.
class NativeCall {
public:
  explicit NativeCall(JNIEnv* env);
  ~NativeCall();
  NativeCall(const NativeCall&) = delete;
  NativeCall& operator=(const NativeCall&) = delete;

  // The innermost one on this thread, null outside.
  static NativeCall* Current();

  // Takes over the pending exception.
  void SetExceptionAside();
  bool HasException() const { return m_pException != nullptr; }

private:
  JNIEnv* m_pEnv;
  NativeCall* m_pOuter;
  jthrowable m_pException = nullptr;
};
