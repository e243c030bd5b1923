#pragma once

#include <jni.h>

#include "UlvJava/UlvControlsTypes.h"

// Looks up the Java classes that the bridge makes objects of. Done while the library is loaded: a thread that the
// virtual machine did not start finds the system's classes only. False with a Java exception pending.
bool FindJavaClasses(JNIEnv* env);

// New Java objects; null with a Java exception pending, or when one was pending before.
jobject NewPoint3D(JNIEnv* env, const XnPoint3D& point);
jobject NewHandPointContext(JNIEnv* env, const HandPointRecord& hand);

// Box a value into an OutArg.
void SetOutArgLong(JNIEnv* env, jobject outArg, XnUInt64 value);
void SetOutArgInt(JNIEnv* env, jobject outArg, XnInt32 value);
void SetOutArgFloat(JNIEnv* env, jobject outArg, XnFloat value);
void SetOutArgBoolean(JNIEnv* env, jobject outArg, XnBool value);
void SetOutArgPoint(JNIEnv* env, jobject outArg, const XnPoint3D& point);

void ThrowJava(JNIEnv* env, const char* className, const char* message);
