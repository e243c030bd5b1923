#pragma once

#include <XnTypes.h>

#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

// The objects of a control library that stands in for the real one. It detects nothing: an object has a kind and a
// name, keeps the values that its setters get, returns them from its getters and holds its registered callbacks, which
// only a test calls. An id that no object has, or one of another kind, fails.
class ControlObjects {
public:
  using Values = std::vector<long double>;  // exact for 64-bit ids too
  using Callback = std::function<void()>;

  static ControlObjects& Instance();

  // The library's functions are named "family_Operation".
  static std::string_view Family(std::string_view function);
  static std::string_view Operation(std::string_view function);

  // What the functions do.
  XnUInt64 Create(std::string_view function, const std::string& name);
  bool Destroy(XnUInt64 id);
  bool HasObject(std::string_view function, XnUInt64 id);

  void SetProperty(XnUInt64 id, std::string_view function, const Values& values);
  Values GetProperty(XnUInt64 id, std::string_view function);

  XnUInt64 Register(XnUInt64 id, std::string_view function, Callback callback);
  bool Unregister(XnUInt64 id, XnUInt64 handle);

  void Record(const std::string& call);

  // For tests: the calls that the library has received since the last time, a line for each.
  std::string TakeCalls();
  // Calls what was registered with the function `event`, on this thread, `times` times and with made-up values.
  // Callbacks that are unregistered meanwhile are called all the same, as one is that another thread has already begun.
  void Fire(XnUInt64 id, const std::string& event, int times);
  // Does the same as Fire, but from inside the next call that the library receives.
  void FireInNextCall(XnUInt64 id, const std::string& event, int times);

private:
  // A callback and the function that registered it.
  struct Registration {
    std::string event;
    Callback call;
  };
  struct Object {
    std::string kind;
    std::string name;
    std::map<std::string, Values, std::less<>> properties;
    std::map<XnUInt64, Registration> registrations;
  };

  std::mutex m_mutex;  // not held while callbacks run
  std::map<XnUInt64, Object> m_objects;
  XnUInt64 m_nLastId = 0;  // of objects and registrations
  std::string m_strCalls;
  Callback m_fireInNextCall;
};
