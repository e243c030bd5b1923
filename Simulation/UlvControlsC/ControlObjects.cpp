/*
 * Keeps the state behind the control functions in one process-wide registry: objects by id, each
 * with its properties and registered callbacks. A function's full name drives the work, as the
 * part before the underscore selects the kind of object and the rest the property. Callers ask
 * HasObject first, because the property and registration methods throw on an unknown id. One mutex
 * guards the state and is released before callbacks run, so that these can call the library again.
 */
#include "Simulation/UlvControlsC/ControlObjects.h"

#include <algorithm>
#include <array>
#include <utility>

namespace {

// Setters and getters of a property share its name.
std::string_view PropertyName(std::string_view function) {
  // Operations whose property does not follow from dropping "Set" or "Get". The two
  // QuickRefocusArea setters take different arguments, so the box is stored under a name of its
  // own and does not overwrite the value set by length.
  static const std::map<std::string_view, std::string_view> others = {
      {"Reposition", "Center"},
      {"ForceSession", "FocusPoint"},
      {"SetQuickRefocusArea", "QuickRefocusBox"},
      {"SetQuickRefocusAreaByLength", "QuickRefocusArea"},
  };
  const std::string_view operation = ControlObjects::Operation(function);
  if (const auto other = others.find(operation); other != others.end()) return other->second;
  // "SetCenter" and "GetCenter" both become "Center", the name that "Reposition" has in the table.
  return operation.starts_with("Set") || operation.starts_with("Get") ? operation.substr(3) : operation;
}

// These families work on the objects of the others.
bool IsBaseFamily(std::string_view family) {
  constexpr std::array<std::string_view, 4> families = {"ulvMessageGenerator", "ulvMessageListener", "ulvPointControl",
                                                        "ulvSessionGenerator"};
  return std::ranges::find(families, family) != families.end();
}

}  // namespace

ControlObjects& ControlObjects::Instance() {
  static ControlObjects objects;
  return objects;
}

std::string_view ControlObjects::Family(std::string_view function) {
  return function.substr(0, function.find('_'));
}

std::string_view ControlObjects::Operation(std::string_view function) {
  // Without an underscore find gives npos, and npos + 1 wraps to 0, so the whole name is returned.
  return function.substr(function.find('_') + 1);
}

XnUInt64 ControlObjects::Create(std::string_view function, const std::string& name) {
  const std::lock_guard lock(m_mutex);
  // Ids start at 1 and share their counter with the registration handles, so a handle never equals
  // an object's id.
  m_objects[++m_nLastId] = {std::string(Family(function)), name, {}, {}};
  return m_nLastId;
}

bool ControlObjects::Destroy(XnUInt64 id) {
  const std::lock_guard lock(m_mutex);
  return m_objects.erase(id) > 0;
}

bool ControlObjects::HasObject(std::string_view function, XnUInt64 id) {
  const std::lock_guard lock(m_mutex);
  const auto object = m_objects.find(id);
  return object != m_objects.end() && (object->second.kind == Family(function) || IsBaseFamily(Family(function)));
}

void ControlObjects::SetProperty(XnUInt64 id, std::string_view function, const Values& values) {
  const std::lock_guard lock(m_mutex);
  m_objects.at(id).properties.insert_or_assign(std::string(PropertyName(function)), values);
}

ControlObjects::Values ControlObjects::GetProperty(XnUInt64 id, std::string_view function) {
  const std::lock_guard lock(m_mutex);
  const auto& properties = m_objects.at(id).properties;
  const auto property = properties.find(PropertyName(function));
  // An empty result means that the property was never set; Take then leaves the caller's variables
  // as they were.
  return property == properties.end() ? Values() : property->second;
}

XnUInt64 ControlObjects::Register(XnUInt64 id, std::string_view function, Callback callback) {
  const std::lock_guard lock(m_mutex);
  m_objects.at(id).registrations[++m_nLastId] = {std::string(function), std::move(callback)};
  return m_nLastId;
}

bool ControlObjects::Unregister(XnUInt64 id, XnUInt64 handle) {
  const std::lock_guard lock(m_mutex);
  return m_objects.at(id).registrations.erase(handle) > 0;
}

void ControlObjects::Record(const std::string& call) {
  std::unique_lock lock(m_mutex);
  m_strCalls += call + "\n";
  // Cleared before it runs, so that a callback that calls the library, and so comes back here,
  // does not fire it again.
  const Callback fire = std::exchange(m_fireInNextCall, nullptr);
  // The mutex is not recursive: a callback that called the library with the lock held would block
  // itself.
  lock.unlock();
  if (fire) fire();
}

std::string ControlObjects::TakeCalls() {
  const std::lock_guard lock(m_mutex);
  return std::exchange(m_strCalls, {});
}

void ControlObjects::Fire(XnUInt64 id, const std::string& event, int times) {
  // Copies, so that a callback may unregister itself or destroy the object without disturbing the
  // loop. Events are compared with the full function name, not with the property name.
  std::vector<Callback> callbacks;
  {
    const std::lock_guard lock(m_mutex);
    for (const auto& [handle, registration] : m_objects.at(id).registrations)
      if (registration.event == event) callbacks.push_back(registration.call);
  }
  for (int i = 0; i < times; ++i)
    for (const Callback& call : callbacks)
      call();
}

void ControlObjects::FireInNextCall(XnUInt64 id, const std::string& event, int times) {
  const std::lock_guard lock(m_mutex);
  // Holds one request: a second one before the next call replaces the first. The id is looked up
  // when it fires, so the object must still exist then.
  m_fireInNextCall = [=, this] { Fire(id, event, times); };
}
