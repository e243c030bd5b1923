#pragma once

#include <sstream>
#include <tuple>
#include <type_traits>

#include "Simulation/UlvControlsC/ControlObjects.h"
#include "UlvJava/UlvControlsTypes.h"

// What the stand-in's functions do. Their arguments tell: a callback is registered, a pointer to a value asks for a
// property, and values are stored.

template <class Argument>
constexpr bool IsOut = std::is_pointer_v<Argument> && !std::is_const_v<std::remove_pointer_t<Argument>> &&
                       !std::is_void_v<std::remove_pointer_t<Argument>>;

// The text of an argument in the record of calls.
template <class Argument>
void Describe(std::ostream& out, Argument argument) {
  if constexpr (IsOut<Argument>)
    out << "out";
  else if constexpr (std::is_pointer_v<Argument>)
    out << (argument ? "pointer" : "null");
  else
    out << argument;
}
inline void Describe(std::ostream& out, const XnChar* text) {
  out << '"' << text << '"';
}
inline void Describe(std::ostream& out, const XnPoint3D* point) {
  out << '(' << point->X << ", " << point->Y << ", " << point->Z << ')';
}
inline void Describe(std::ostream& out, const XnBoundingBox3D* box) {
  Describe(out << '[', &box->LeftBottomNear);
  Describe(out << ", ", &box->RightTopFar);
  out << ']';
}

// Leaves a call for the test to see: "function(argument, argument)".
template <class... Arguments>
void Record(const char* function, Arguments... arguments) {
  std::ostringstream text;
  text << function;
  const char* separator = "(";
  const auto describe = [&](auto argument) {
    Describe(text << separator, argument);
    separator = ", ";
  };
  (describe(arguments), ...);
  text << ')';
  ControlObjects::Instance().Record(text.str());
}

// Adds an argument to the values that a setter stores.
inline void Append(ControlObjects::Values& values, const XnPoint3D* point) {
  for (const XnFloat coordinate : {point->X, point->Y, point->Z})
    values.push_back(coordinate);
}
inline void Append(ControlObjects::Values& values, const XnBoundingBox3D* box) {
  Append(values, &box->LeftBottomNear);
  Append(values, &box->RightTopFar);
}
template <class Argument>
void Append(ControlObjects::Values& values, Argument argument) {
  if constexpr (std::is_arithmetic_v<Argument>) values.push_back(static_cast<long double>(argument));
}

// Moves the first of the values to an argument that takes one.
template <class Argument>
void Take(ControlObjects::Values& values, Argument argument) {
  if constexpr (std::is_same_v<Argument, XnPoint3D*>) {
    Take(values, &argument->X);
    Take(values, &argument->Y);
    Take(values, &argument->Z);
  } else if constexpr (IsOut<Argument>) {
    if (!values.empty()) {
      *argument = static_cast<std::remove_pointer_t<Argument>>(values.front());
      values.erase(values.begin());
    }
  }
}

// Made-up arguments of a callback, different for each place.
template <class Argument>
Argument Sample(int& place, void* context) {
  ++place;
  static constexpr XnPoint3D point = {10.5f, 20.5f, 30.5f};
  static constexpr HandPointRecord hand = {point, 7, 99, 0.25f, 0.75f};
  static constexpr CircleRecord circle = {point, 40.5f};
  if constexpr (std::is_same_v<Argument, XnFloat>)
    return static_cast<XnFloat>(place) + 0.5f;
  else if constexpr (std::is_same_v<Argument, XnInt32>)
    return -place;
  else if constexpr (std::is_same_v<Argument, XnUInt32>)
    return 256;  // also a boolean, and true
  else if constexpr (std::is_same_v<Argument, XnUInt64>)
    return XnUInt64(1) << 40;
  else if constexpr (std::is_same_v<Argument, const XnChar*>)
    return "Wave";
  else if constexpr (std::is_same_v<Argument, const XnPoint3D*>)
    return &point;
  else if constexpr (std::is_same_v<Argument, const HandPointRecord*>)
    return &hand;
  else if constexpr (std::is_same_v<Argument, const CircleRecord*>)
    return &circle;
  else
    return context;
}

inline XnStatus StatusOf(bool isFound) {
  return isFound ? XnStatus(XN_STATUS_OK) : XnStatus(XN_STATUS_NO_MATCH);
}

// A function that creates an object; its last argument is the object's name.
template <class... Arguments>
XnUInt64 CreateObject(const char* function, Arguments... arguments) {
  Record(function, arguments...);
  return ControlObjects::Instance().Create(function, std::get<sizeof...(Arguments) - 1>(std::tuple(arguments...)));
}

// A function that registers a callback.
template <class... Arguments>
XnStatus CallObject(const char* function, XnUInt64 id, void (*callback)(Arguments...), void* context,
                    XnUInt64* handle) {
  ControlObjects& objects = ControlObjects::Instance();
  const bool isKnown = objects.HasObject(function, id);
  if (isKnown) {
    *handle = objects.Register(id, function, [=] {
      int place = 0;
      std::apply(callback, std::tuple<Arguments...>{Sample<Arguments>(place, context)...});
    });
  }
  Record(function, id, *handle);
  return StatusOf(isKnown);
}

// Any other function of an object.
template <class... Arguments>
XnStatus CallObject(const char* function, XnUInt64 id, Arguments... arguments) {
  Record(function, id, arguments...);
  ControlObjects& objects = ControlObjects::Instance();
  if (!objects.HasObject(function, id)) return XN_STATUS_NO_MATCH;
  const std::string_view operation = ControlObjects::Operation(function);
  if (operation == "Destroy") return StatusOf(objects.Destroy(id));
  ControlObjects::Values values;
  if constexpr ((IsOut<Arguments> || ...)) {
    values = objects.GetProperty(id, function);
    (Take(values, arguments), ...);
    return XN_STATUS_OK;
  } else {
    (Append(values, arguments), ...);
    if (operation.starts_with("Unregister"))
      return StatusOf(objects.Unregister(id, static_cast<XnUInt64>(values.front())));
    objects.SetProperty(id, function, values);
    return XN_STATUS_OK;
  }
}
