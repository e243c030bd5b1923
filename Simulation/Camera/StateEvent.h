#pragma once

#include <XnModuleInterface.h>

#include <list>
#include <mutex>

// An event of a node, raised on any thread. A handler may register and unregister handlers, itself too; once another
// thread has unregistered a handler, it is not running any more.
class StateEvent {
public:
  XnStatus Register(XnModuleStateChangedHandler handler, void* cookie, XnCallbackHandle& handle);
  void Unregister(XnCallbackHandle handle);
  void Raise();

private:
  struct Callback {
    XnModuleStateChangedHandler handler;  // none: unregistered while the event was raised
    void* cookie;
  };
  std::recursive_mutex m_mutex;
  std::list<Callback> m_callbacks;
  int m_nRaising = 0;
};
