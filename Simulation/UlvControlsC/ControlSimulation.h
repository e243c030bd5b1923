#pragma once

#include <XnTypes.h>

#include <string>

// A stand-in for the control library. It detects nothing: an object has a kind and a name, keeps the values that its
// setters get, returns them from its getters and holds its registered callbacks, which only the functions below call.
// An id that no object has, or one of another kind, fails.
namespace ControlSimulation {

// The calls that the library has received since the last time, a line for each.
std::string TakeCalls();

// Calls what was registered with the function `event`, on this thread, `times` times and with made-up values. Callbacks
// that are unregistered meanwhile are called all the same, as one is that another thread has already begun.
void Fire(XnUInt64 object, const std::string& event, int times);

// The same from inside the next call that the library receives.
void FireInNextCall(XnUInt64 object, const std::string& event, int times);

}  // namespace ControlSimulation
