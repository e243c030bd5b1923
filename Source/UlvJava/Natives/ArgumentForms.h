#pragma once

#include <string_view>

// A form in which a native method takes an argument and hands it to the control library.
struct ArgumentForm {
  std::string_view converter;  // the bridge's class for it, in Arguments.h
  std::string_view java;       // parameters of the Java method
  std::string_view control;    // parameters of the library's function
};

inline constexpr ArgumentForm Id{"Long", "long id", "XnUInt64 id"};
inline constexpr ArgumentForm Long{"Long", "long value", "XnUInt64 value"};
inline constexpr ArgumentForm Int{"Int", "int value", "XnInt32 value"};
inline constexpr ArgumentForm Float{"Float", "float value", "XnFloat value"};
inline constexpr ArgumentForm Boolean{"Boolean", "boolean value", "XnBool value"};
inline constexpr ArgumentForm Name{"Text", "String name", "const XnChar* name"};
inline constexpr ArgumentForm Text{"Text", "String text", "const XnChar* text"};
inline constexpr ArgumentForm Point{"Point", "float x, float y, float z", "const XnPoint3D* point"};
inline constexpr ArgumentForm Box{"Box", "float x, float y, float z, float x, float y, float z",
                                  "const XnBoundingBox3D* box"};

inline constexpr ArgumentForm OutLong{"OutLong", "OutArg<Long> value", "XnUInt64* value"};
inline constexpr ArgumentForm OutInt{"OutInt", "OutArg<Integer> value", "XnInt32* value"};
inline constexpr ArgumentForm OutFloat{"OutFloat", "OutArg<Float> value", "XnFloat* value"};
inline constexpr ArgumentForm OutBoolean{"OutBoolean", "OutArg<Boolean> value", "XnBool* value"};
inline constexpr ArgumentForm OutPoint{"OutPoint", "OutArg<Point3D> point", "XnPoint3D* point"};

// What the library's function takes and the Java method does not.
inline constexpr ArgumentForm UnusedFloat{"UnusedFloat", "", "XnFloat* value"};
inline constexpr ArgumentForm Null{"Null", "", "void* reserved"};

// Callbacks go to a method of a listener object. The method's name is the caller's choice, its signature belongs to the
// type of the callback, see Trampolines.h.
#define LISTENER(callback)                                                                  \
  {                                                                                         \
    "Listener<" #callback ">", "Object listener, String method, OutArg<Long> registration", \
        #callback " callback, void* context, XnUInt64* handle"                              \
  }
inline constexpr ArgumentForm OnEvent LISTENER(UlvEventCallback);
inline constexpr ArgumentForm OnLong LISTENER(UlvLongCallback);
inline constexpr ArgumentForm OnUnsigned LISTENER(UlvUnsignedCallback);
inline constexpr ArgumentForm OnHandPoint LISTENER(UlvHandPointCallback);
inline constexpr ArgumentForm OnHandPointAndPoint LISTENER(UlvHandPointAndPointCallback);
inline constexpr ArgumentForm OnHandPointReplace LISTENER(UlvHandPointReplaceCallback);
inline constexpr ArgumentForm OnFloat LISTENER(UlvFloatCallback);
inline constexpr ArgumentForm OnTwoFloats LISTENER(UlvTwoFloatsCallback);
inline constexpr ArgumentForm OnTwoInts LISTENER(UlvTwoIntsCallback);
inline constexpr ArgumentForm OnThreeInts LISTENER(UlvThreeIntsCallback);
inline constexpr ArgumentForm OnPoint LISTENER(UlvPointCallback);
inline constexpr ArgumentForm OnFocusProgress LISTENER(UlvFocusProgressCallback);
inline constexpr ArgumentForm OnIntAndFloat LISTENER(UlvIntAndFloatCallback);
inline constexpr ArgumentForm OnIntAndTwoFloats LISTENER(UlvIntAndTwoFloatsCallback);
inline constexpr ArgumentForm OnCircle LISTENER(UlvCircleCallback);
inline constexpr ArgumentForm OnFloatAndInt LISTENER(UlvFloatAndIntCallback);
#undef LISTENER
inline constexpr ArgumentForm Registration{"Registration", "long registration", "XnUInt64 handle"};
