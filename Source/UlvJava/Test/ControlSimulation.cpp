#include "ControlSimulation.h"

#include <string>
#include <thread>

#include "com_orvane_Velk_ControlSimulation.h"

namespace {

std::string ToString(JNIEnv* env, jstring text) {
  const char* characters = env->GetStringUTFChars(text, nullptr);
  const std::string copy = characters;
  env->ReleaseStringUTFChars(text, characters);
  return copy;
}

}  // namespace

JNIEXPORT jstring JNICALL Java_com_orvane_Velk_ControlSimulation_takeCalls(JNIEnv* env, jclass) {
  return env->NewStringUTF(ControlSimulation::TakeCalls().c_str());
}

JNIEXPORT void JNICALL Java_com_orvane_Velk_ControlSimulation_fire(JNIEnv* env, jclass, jlong object, jstring event,
                                                                   jint times) {
  ControlSimulation::Fire(object, ToString(env, event), times);
}

JNIEXPORT void JNICALL Java_com_orvane_Velk_ControlSimulation_fireOnForeignThread(JNIEnv* env, jclass, jlong object,
                                                                                  jstring event, jint times) {
  std::thread(ControlSimulation::Fire, object, ToString(env, event), times).join();
}

JNIEXPORT void JNICALL Java_com_orvane_Velk_ControlSimulation_fireInNextCall(JNIEnv* env, jclass, jlong object,
                                                                             jstring event, jint times) {
  ControlSimulation::FireInNextCall(object, ToString(env, event), times);
}
