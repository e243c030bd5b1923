#pragma once

#include "UlvJava/JavaCallbackCookie.h"
#include "UlvJava/JavaObjects.h"
#include "UlvJava/JavaThreadAttachment.h"

// One callback on its way to its listener, from whatever thread.
class ListenerCall {
public:
  explicit ListenerCall(void* context);  // the cookie's id
  ~ListenerCall();
  ListenerCall(const ListenerCall&) = delete;
  ListenerCall& operator=(const ListenerCall&) = delete;

  // Does nothing when the listener or the virtual machine is gone, or while an exception of an earlier listener waits
  // for its native method to return.
  template <class... Arguments>
  void Deliver(Arguments... arguments) {
    if (m_listener.object) {
      const jvalue values[] = {ToJava(arguments)..., {}};
      Invoke(values);
    }
  }

private:
  jvalue ToJava(XnFloat value) const { return {.f = value}; }
  jvalue ToJava(XnInt32 value) const { return {.i = value}; }
  jvalue ToJava(XnUInt32 value) const { return {.i = static_cast<jint>(value)}; }
  jvalue ToJava(XnUInt64 value) const { return {.j = static_cast<jlong>(value)}; }
  jvalue ToJava(bool value) const { return {.z = value}; }
  jvalue ToJava(const XnChar* text) const { return {.l = m_pEnv->NewStringUTF(text)}; }
  jvalue ToJava(const XnPoint3D* point) const { return {.l = NewPoint3D(m_pEnv, *point)}; }
  jvalue ToJava(const HandPointRecord* hand) const { return {.l = NewHandPointContext(m_pEnv, *hand)}; }

  void Invoke(const jvalue* arguments);

  JavaThreadAttachment m_thread;
  JNIEnv* m_pEnv;
  bool m_bHasFrame = false;
  JavaListener m_listener;
};
