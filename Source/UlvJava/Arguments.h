#pragma once

#include <XnUtils.h>

#include <tuple>

#include "UlvJava/JavaCallbackCookie.h"
#include "UlvJava/JavaObjects.h"
#include "UlvJava/Trampolines.h"

// The arguments of a native method on their way to the control library, a class for each form:
//   Begin    before the call; false keeps it from being made
//   Control  what the library's function gets for it, one argument or several
//   End      after the call, whatever its status

// What needs nothing done before or after the call.
struct PlainArgument {
  bool Begin(JNIEnv*) { return true; }
  void End(JNIEnv*) {}
};

// A number or a switch.
template <class JavaValue, class ControlValue>
class Value : public PlainArgument {
public:
  explicit Value(JavaValue value) : m_value(static_cast<ControlValue>(value)) {}
  std::tuple<ControlValue> Control() const { return m_value; }

private:
  ControlValue m_value;
};
using Long = Value<jlong, XnUInt64>;
using Int = Value<jint, XnInt32>;
using Float = Value<jfloat, XnFloat>;
using Boolean = Value<jboolean, XnBool>;

// Three floats that the library takes as a point.
class Point : public PlainArgument {
public:
  Point(jfloat x, jfloat y, jfloat z) : m_point(xnCreatePoint3D(x, y, z)) {}
  std::tuple<const XnPoint3D*> Control() const { return &m_point; }

private:
  XnPoint3D m_point;
};

// Six floats that the library takes as a box, from its left, bottom and near corner to the opposite one.
class Box : public PlainArgument {
public:
  Box(jfloat x1, jfloat y1, jfloat z1, jfloat x2, jfloat y2, jfloat z2)
      : m_box{xnCreatePoint3D(x1, y1, z1), xnCreatePoint3D(x2, y2, z2)} {}
  std::tuple<const XnBoundingBox3D*> Control() const { return &m_box; }

private:
  XnBoundingBox3D m_box;
};

// A parameter that the library reserves.
struct Null : PlainArgument {
  std::tuple<void*> Control() const { return nullptr; }
};

// Where the library writes a value that the Java method does not ask for.
class UnusedFloat : public PlainArgument {
public:
  std::tuple<XnFloat*> Control() { return &m_fValue; }

private:
  XnFloat m_fValue = 0;
};

// False with a NullPointerException pending.
inline bool RequireObject(JNIEnv* env, jobject object, const char* message) {
  if (!object) ThrowJava(env, "java/lang/NullPointerException", message);
  return object != nullptr;
}

// A Java string as the library's characters, for as long as this object lives.
class Text {
public:
  explicit Text(jstring text) : m_pText(text) {}
  Text(const Text&) = delete;
  Text& operator=(const Text&) = delete;
  ~Text() {
    if (m_pCharacters) m_pEnv->ReleaseStringUTFChars(m_pText, m_pCharacters);
  }

  bool Begin(JNIEnv* env) {
    m_pEnv = env;
    m_pCharacters =
        RequireObject(env, m_pText, "A string is null") ? env->GetStringUTFChars(m_pText, nullptr) : nullptr;
    return m_pCharacters != nullptr;
  }
  std::tuple<const XnChar*> Control() const { return m_pCharacters; }
  void End(JNIEnv*) {}

private:
  jstring m_pText;
  JNIEnv* m_pEnv = nullptr;
  const char* m_pCharacters = nullptr;
};

// A value that the library returns; zero unless it writes one.
template <class ControlValue, auto SetOutArg>
class Out {
public:
  explicit Out(jobject outArg) : m_pOutArg(outArg) {}
  bool Begin(JNIEnv* env) { return RequireObject(env, m_pOutArg, "An OutArg is null"); }
  std::tuple<ControlValue*> Control() { return &m_value; }
  void End(JNIEnv* env) { SetOutArg(env, m_pOutArg, m_value); }

private:
  jobject m_pOutArg;
  ControlValue m_value{};
};
using OutLong = Out<XnUInt64, SetOutArgLong>;
using OutInt = Out<XnInt32, SetOutArgInt>;
using OutFloat = Out<XnFloat, SetOutArgFloat>;
using OutBoolean = Out<XnBool, SetOutArgBoolean>;
using OutPoint = Out<XnPoint3D, SetOutArgPoint>;

// A method of a Java object that gets callbacks from now on. The caller gets the registration's id even when the
// library refuses it: the id is what gives the cookie back.
template <class Callback>
class Listener {
public:
  Listener(jobject listener, jstring method, jobject registration)
      : m_pListener(listener), m_pMethod(method), m_pRegistration(registration) {}

  bool Begin(JNIEnv* env) {
    if (RequireObject(env, m_pListener, "The listener is null") &&
        RequireObject(env, m_pMethod, "The name of the listener's method is null") &&
        RequireObject(env, m_pRegistration, "The OutArg for the registration is null"))
      m_pCookie = CreateCookie(env, m_pListener, m_pMethod, m_trampoline.signature);
    return m_pCookie != nullptr;
  }
  std::tuple<Callback, void*, XnUInt64*> Control() const {
    return {m_trampoline.function, reinterpret_cast<void*>(m_pCookie->id), &m_pCookie->handle};
  }
  void End(JNIEnv* env) { SetOutArgLong(env, m_pRegistration, m_pCookie->id); }

private:
  static constexpr Trampoline<Callback> m_trampoline = std::get<Trampoline<Callback>>(Trampolines);

  jobject m_pListener;
  jstring m_pMethod;
  jobject m_pRegistration;
  JavaCallbackCookie* m_pCookie = nullptr;
};

// The id of a registration that ends.
class Registration {
public:
  explicit Registration(jlong id) : m_nId(static_cast<std::uintptr_t>(id)) {}

  bool Begin(JNIEnv*) {
    m_handle = ReleaseCookie(m_nId);
    return m_handle.has_value();
  }
  std::tuple<XnUInt64> Control() const { return *m_handle; }
  void End(JNIEnv* env) { DestroyCookie(env, m_nId); }

private:
  std::uintptr_t m_nId;
  std::optional<XnUInt64> m_handle;
};
