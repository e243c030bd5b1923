#include "UlvJava/JavaObjects.h"
#include "UlvJava/JavaThreadAttachment.h"
#include "UlvJava/NativeMethodTable.h"

// Where this fails, the virtual machine throws what is pending or refuses the library.
extern "C" JNIEXPORT jint JNICALL JNI_OnLoad(JavaVM* vm, void*) {
  void* found = nullptr;
  if (vm->GetEnv(&found, JNI_VERSION_1_4) != JNI_OK) return -1;
  JNIEnv* env = static_cast<JNIEnv*>(found);
  const jclass nativeMethods = env->FindClass("com/orvane/Velk/NativeMethods");
  if (!nativeMethods || !FindJavaClasses(env)) return -1;
  if (env->RegisterNatives(nativeMethods, NativeMethodTable.data(), static_cast<jint>(NativeMethodTable.size())) < 0)
    return -1;
  CachedJavaVM = vm;
  return JNI_VERSION_1_4;
}

// The control library may still call listeners that nobody unregistered: from here on that does nothing. What such a
// callback may be using at this moment is left alone.
extern "C" JNIEXPORT void JNICALL JNI_OnUnload(JavaVM*, void*) {
  CachedJavaVM = nullptr;
}
