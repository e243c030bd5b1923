/*
 * Pairs each callback type of the control library with a function of that type and with the
 * signature of the Java method it ends in. The library calls the function with the context given
 * at registration, which carries the cookie's id; Deliver turns that into a ListenerCall, which
 * finds the listener and converts the arguments. A callback type may stand in the tuple only once,
 * or std::get by type does not compile.
 */
#pragma once

#include <tuple>

#include "UlvJava/ListenerCall.h"

// What the control library calls for a kind of callback, and the signature of the Java method that then gets called.
template <class Callback>
struct Trampoline {
  // Must match what the function delivers, in order and type. The virtual machine reads the
  // argument values by this signature, and the compiler does not compare the two.
  const char* signature;
  // The lambdas capture nothing, so they convert to this plain pointer, which also settles their
  // auto parameters.
  Callback function;
};

template <class... Arguments>
void Deliver(void* context, Arguments... arguments) {
  // The temporary lives until the end of the statement, so the thread stays attached and the local
  // references stay valid while the listener runs.
  ListenerCall(context).Deliver(arguments...);
}

// One for each kind; std::get finds it by its type.
inline constexpr std::tuple Trampolines{
    Trampoline<UlvEventCallback>{"()V", [](void* context) { Deliver(context); }},
    Trampoline<UlvLongCallback>{"(J)V", [](auto value, void* context) { Deliver(context, value); }},
    Trampoline<UlvUnsignedCallback>{"(I)V", [](auto value, void* context) { Deliver(context, value); }},
    Trampoline<UlvHandPointCallback>{"(Lcom/orvane/Velk/HandPointContext;)V",
                                     [](auto hand, void* context) { Deliver(context, hand); }},
    Trampoline<UlvHandPointAndPointCallback>{
        "(Lcom/orvane/Velk/HandPointContext;Lorg/OpenNI/Point3D;)V",
        [](auto hand, auto point, void* context) { Deliver(context, hand, point); }},
    // The only one whose arguments change places.
    Trampoline<UlvHandPointReplaceCallback>{"(Lcom/orvane/Velk/HandPointContext;I)V",
                                            [](auto id, auto hand, void* context) { Deliver(context, hand, id); }},
    Trampoline<UlvFloatCallback>{"(F)V", [](auto value, void* context) { Deliver(context, value); }},
    Trampoline<UlvTwoFloatsCallback>{"(FF)V", [](auto a, auto b, void* context) { Deliver(context, a, b); }},
    Trampoline<UlvTwoIntsCallback>{"(II)V", [](auto a, auto b, void* context) { Deliver(context, a, b); }},
    Trampoline<UlvThreeIntsCallback>{"(III)V",
                                     [](auto a, auto b, auto c, void* context) { Deliver(context, a, b, c); }},
    Trampoline<UlvPointCallback>{"(Lorg/OpenNI/Point3D;)V", [](auto point, void* context) { Deliver(context, point); }},
    Trampoline<UlvFocusProgressCallback>{
        "(Ljava/lang/String;Lorg/OpenNI/Point3D;F)V",
        [](auto focus, auto point, auto progress, void* context) { Deliver(context, focus, point, progress); }},
    Trampoline<UlvIntAndFloatCallback>{"(IF)V", [](auto a, auto b, void* context) { Deliver(context, a, b); }},
    Trampoline<UlvIntAndTwoFloatsCallback>{"(IFF)V",
                                           [](auto a, auto b, auto c, void* context) { Deliver(context, a, b, c); }},
    Trampoline<UlvCircleCallback>{"(FZLorg/OpenNI/Point3D;F)V",
                                  [](auto times, XnBool confident, auto circle, void* context) {
                                    // The comparison yields a bool, which ToJava stores as a Java
                                    // boolean; an XnBool is an integer and would be stored as an
                                    // int. The record is spread over two Java arguments, its
                                    // center and its radius.
                                    Deliver(context, times, confident != 0, &circle->Center, circle->Radius);
                                  }},
    Trampoline<UlvFloatAndIntCallback>{"(FI)V", [](auto a, auto b, void* context) { Deliver(context, a, b); }},
};
