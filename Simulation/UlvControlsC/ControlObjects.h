#pragma once

#include <XnTypes.h>

#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

// The objects that the stand-in's functions work on, which are named "family_Operation".
class ControlObjects {
public:
  using Values = std::vector<long double>;  // exact for 64-bit ids too
  using Callback = std::function<void()>;

  static ControlObjects& Instance();

  XnUInt64 Create(std::string_view function, const std::string& name);
  bool Destroy(XnUInt64 id);
  bool HasObject(std::string_view function, XnUInt64 id);

  void SetProperty(XnUInt64 id, std::string_view function, const Values& values);
  Values GetProperty(XnUInt64 id, std::string_view function);

  XnUInt64 Register(XnUInt64 id, std::string_view function, Callback callback);
  bool Unregister(XnUInt64 id, XnUInt64 handle);

  void Record(const std::string& call);
  std::string TakeCalls();

  void Fire(XnUInt64 id, const std::string& event, int times);
  void FireInNextCall(Callback fire);

private:
  struct Registration {
    std::string Event;
    Callback Call;
  };
  struct Object {
    std::string Kind;
    std::string Name;
    std::map<std::string, Values, std::less<>> Properties;
    std::map<XnUInt64, Registration> Registrations;
  };

  std::mutex m_mutex;  // not held while callbacks run
  std::map<XnUInt64, Object> m_objects;
  XnUInt64 m_lastId = 0;  // of objects and registrations
  std::string m_calls;
  Callback m_fireInNextCall;
};
