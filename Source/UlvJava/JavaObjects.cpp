/*
 * Makes the Java objects that the bridge hands to listeners and to OutArg parameters.
 * FindJavaClasses fills the classes, constructors and the OutArg field kept here; the functions
 * that make or store objects read them, so it has to succeed before they are used. A failure on
 * the way leaves its Java exception pending, and the steps after it then do nothing.
 */
#include "UlvJava/JavaObjects.h"

namespace {

// The reference is weak: a strong one would keep the class loader, and with it this library, from ever being unloaded.
class JavaClass {
public:
  bool Find(JNIEnv* env, const char* name, const char* constructorSignature) {
    const jclass found = env->FindClass(name);
    if (!found) return false;
    m_pConstructor = env->GetMethodID(found, "<init>", constructorSignature);
    m_pClass = m_pConstructor ? env->NewWeakGlobalRef(found) : nullptr;
    return m_pClass != nullptr;
  }

  template <class... Arguments>
  jobject New(JNIEnv* env, Arguments... arguments) const {
    // Creating an object with an exception pending is not allowed in JNI. This also stops
    // NewHandPointContext after its Point3D could not be made, so that no context is built with a
    // null position.
    if (env->ExceptionCheck()) return nullptr;
    // The local reference keeps the class from being unloaded during NewObject. It is null if the
    // class is already gone.
    const auto strong = static_cast<jclass>(env->NewLocalRef(m_pClass));
    return strong ? env->NewObject(strong, m_pConstructor, arguments...) : nullptr;
  }

private:
  jweak m_pClass = nullptr;
  jmethodID m_pConstructor = nullptr;
};

JavaClass LongClass;
JavaClass IntegerClass;
JavaClass FloatClass;
JavaClass BooleanClass;
JavaClass Point3DClass;
JavaClass HandPointContextClass;
jfieldID OutArgValue;

void SetOutArg(JNIEnv* env, jobject outArg, jobject value) {
  // Null means that boxing failed and an exception is pending, so the field must not be touched
  // and keeps its old value.
  if (value) env->SetObjectField(outArg, OutArgValue, value);
}

}  // namespace

bool FindJavaClasses(JNIEnv* env) {
  const jclass outArg = env->FindClass("org/OpenNI/OutArg");
  OutArgValue = outArg ? env->GetFieldID(outArg, "value", "Ljava/lang/Object;") : nullptr;
  // The chain stops at the first class that is not found, as FindClass must not be called again
  // with that exception pending.
  return OutArgValue && LongClass.Find(env, "java/lang/Long", "(J)V") &&
         IntegerClass.Find(env, "java/lang/Integer", "(I)V") && FloatClass.Find(env, "java/lang/Float", "(F)V") &&
         BooleanClass.Find(env, "java/lang/Boolean", "(Z)V") &&
         Point3DClass.Find(env, "org/OpenNI/Point3D", "(FFF)V") &&
         HandPointContextClass.Find(env, "com/orvane/Velk/HandPointContext", "(ILorg/OpenNI/Point3D;FF)V");
}

jobject NewPoint3D(JNIEnv* env, const XnPoint3D& point) {
  return Point3DClass.New(env, point.X, point.Y, point.Z);
}

jobject NewHandPointContext(JNIEnv* env, const HandPointRecord& hand) {
  const jobject position = NewPoint3D(env, hand.Position);
  return HandPointContextClass.New(env, static_cast<jint>(hand.Id), position, hand.Time, hand.Confidence);
}

void SetOutArgLong(JNIEnv* env, jobject outArg, XnUInt64 value) {
  // Java's long is signed: values from 2^63 up arrive negative, and 2^64 - 1 arrives as -1.
  SetOutArg(env, outArg, LongClass.New(env, static_cast<jlong>(value)));
}

void SetOutArgInt(JNIEnv* env, jobject outArg, XnInt32 value) {
  SetOutArg(env, outArg, IntegerClass.New(env, static_cast<jint>(value)));
}

void SetOutArgFloat(JNIEnv* env, jobject outArg, XnFloat value) {
  SetOutArg(env, outArg, FloatClass.New(env, value));
}

void SetOutArgBoolean(JNIEnv* env, jobject outArg, XnBool value) {
  // The comparison turns any nonzero value into true. A plain cast to the eight-bit jboolean would
  // turn 256 into 0.
  SetOutArg(env, outArg, BooleanClass.New(env, static_cast<jboolean>(value != 0)));
}

void SetOutArgPoint(JNIEnv* env, jobject outArg, const XnPoint3D& point) {
  SetOutArg(env, outArg, NewPoint3D(env, point));
}

void ThrowJava(JNIEnv* env, const char* className, const char* message) {
  if (const jclass found = env->FindClass(className)) env->ThrowNew(found, message);
}
