/*
 * Lets Java code fire events on the simulated control objects and fetch the calls they have noted.
 * Everything goes through the single ControlObjects instance, which the simulated library's state
 * is shared by.
 */
#include <string>
#include <thread>

#include "Simulation/UlvControlsC/ControlObjects.h"
#include "com_orvane_Velk_ControlSimulation.h"

namespace {

// Returns a copy, because the characters are given back to the virtual machine before the text is
// used.
std::string ToString(JNIEnv* env, jstring text) {
  const char* characters = env->GetStringUTFChars(text, nullptr);
  const std::string copy = characters;
  env->ReleaseStringUTFChars(text, characters);
  return copy;
}

}  // namespace

JNIEXPORT jstring JNICALL Java_com_orvane_Velk_ControlSimulation_takeCalls(JNIEnv* env, jclass) {
  return env->NewStringUTF(ControlObjects::Instance().TakeCalls().c_str());
}

JNIEXPORT void JNICALL Java_com_orvane_Velk_ControlSimulation_fire(JNIEnv* env, jclass, jlong object, jstring event,
                                                                   jint times) {
  ControlObjects::Instance().Fire(object, ToString(env, event), times);
}

JNIEXPORT void JNICALL Java_com_orvane_Velk_ControlSimulation_fireOnForeignThread(JNIEnv* env, jclass, jlong object,
                                                                                  jstring event, jint times) {
  // The text is converted on the calling thread, as env is valid only there. The join keeps the
  // Java caller waiting until the events have been fired.
  std::thread(&ControlObjects::Fire, &ControlObjects::Instance(), object, ToString(env, event), times).join();
}

JNIEXPORT void JNICALL Java_com_orvane_Velk_ControlSimulation_fireInNextCall(JNIEnv* env, jclass, jlong object,
                                                                             jstring event, jint times) {
  ControlObjects::Instance().FireInNextCall(object, ToString(env, event), times);
}
