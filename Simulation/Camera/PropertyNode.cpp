/*
 * Stores properties of four types in one map, where setting a name again replaces the value, even
 * one of another type. A getter finds a value only under the type it was set with and otherwise
 * leaves the caller's variable alone. NotifyExState passes the whole map on to a recorder.
 */
#include "Simulation/Camera/PropertyNode.h"

#include <algorithm>
#include <string_view>

XnStatus PropertyNode::SetIntProperty(const XnChar* name, XnUInt64 value) {
  m_properties[name] = value;
  return XN_STATUS_OK;
}

XnStatus PropertyNode::SetRealProperty(const XnChar* name, XnDouble value) {
  m_properties[name] = value;
  return XN_STATUS_OK;
}

XnStatus PropertyNode::SetStringProperty(const XnChar* name, const XnChar* value) {
  // Here the value is the name of the property to remove. A name that is not in the map is no
  // error.
  if (std::string_view(name) == "RemoveProperty")
    m_properties.erase(value);
  else
    m_properties[name] = std::string(value);
  return XN_STATUS_OK;
}

XnStatus PropertyNode::SetGeneralProperty(const XnChar* name, XnUInt32 size, const void* buffer) {
  const auto* bytes = static_cast<const unsigned char*>(buffer);
  // The bytes are copied, so the caller may reuse the buffer afterwards.
  m_properties[name] = Bytes(bytes, bytes + size);
  return XN_STATUS_OK;
}

// Null both for an unknown name and for a value of another type. The pointer holds until the
// property is set again or removed.
template <class T>
const T* PropertyNode::Find(const XnChar* name) const {
  const auto found = m_properties.find(name);
  return found == m_properties.end() ? nullptr : std::get_if<T>(&found->second);
}

XnStatus PropertyNode::GetIntProperty(const XnChar* name, XnUInt64& value) const {
  const auto* found = Find<XnUInt64>(name);
  if (!found) return XN_STATUS_NO_MATCH;
  value = *found;
  return XN_STATUS_OK;
}

XnStatus PropertyNode::GetRealProperty(const XnChar* name, XnDouble& value) const {
  const auto* found = Find<XnDouble>(name);
  if (!found) return XN_STATUS_NO_MATCH;
  value = *found;
  return XN_STATUS_OK;
}

XnStatus PropertyNode::GetStringProperty(const XnChar* name, XnChar* value, XnUInt32 size) const {
  const auto* found = Find<std::string>(name);
  if (!found) return XN_STATUS_NO_MATCH;
  // The terminating zero needs room too: "abc" fits into 4 characters but not into 3.
  if (size <= found->size()) return XN_STATUS_OUTPUT_BUFFER_OVERFLOW;
  std::copy_n(found->c_str(), found->size() + 1, value);
  return XN_STATUS_OK;
}

XnStatus PropertyNode::GetGeneralProperty(const XnChar* name, XnUInt32 size, void* buffer) const {
  const auto* found = Find<Bytes>(name);
  if (!found) return XN_STATUS_NO_MATCH;
  // Unlike for strings, a larger buffer is refused as well, since the caller would not learn how
  // much of it was filled.
  if (size != found->size()) return XN_STATUS_INVALID_BUFFER_SIZE;
  std::copy(found->begin(), found->end(), static_cast<unsigned char*>(buffer));
  return XN_STATUS_OK;
}

XnBool PropertyNode::IsCapabilitySupported(const XnChar* name) {
  return std::string_view(name) == XN_CAPABILITY_EXTENDED_SERIALIZATION;
}

XnStatus PropertyNode::NotifyExState(XnNodeNotifications* notifications, void* cookie) {
  // A visitor with one overload for each type in the map; a type added to the variant needs one
  // here, or std::visit does not compile.
  struct {
    XnStatus operator()(XnUInt64 value) const { return to->OnNodeIntPropChanged(cookie, node, name, value); }
    XnStatus operator()(XnDouble value) const { return to->OnNodeRealPropChanged(cookie, node, name, value); }
    XnStatus operator()(const std::string& value) const {
      return to->OnNodeStringPropChanged(cookie, node, name, value.c_str());
    }
    XnStatus operator()(const Bytes& value) const {
      return to->OnNodeGeneralPropChanged(cookie, node, name, static_cast<XnUInt32>(value.size()), value.data());
    }
    XnNodeNotifications* to;
    void* cookie;
    const char* node;
    const char* name;
  } notify = {notifications, cookie, m_strName.c_str(), nullptr};
  for (const auto& [name, value] : m_properties) {
    notify.name = name.c_str();
    // The first failure ends the report, and the properties after it in the order of names are not
    // passed on.
    if (const XnStatus status = std::visit(notify, value); status != XN_STATUS_OK) return status;
  }
  return XN_STATUS_OK;
}
