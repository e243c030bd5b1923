/*
 * Gives nodes a common store of named properties and offers it to the framework as extended
 * serialization. A derived node may override a setter to act on some names and pass the others on
 * to this class, as the depth node does. The production node is a virtual base, so that a node
 * which also derives from a generator interface has just one.
 */
#pragma once

#include <XnModuleCppInterface.h>

#include <map>
#include <string>
#include <variant>
#include <vector>

// A node that keeps whatever properties it is given, and has them recorded.
// Setting the string property "RemoveProperty" takes away the property of that name.
class PropertyNode : public virtual xn::ModuleProductionNode, public xn::ModuleExtendedSerializationInterface {
public:
  explicit PropertyNode(const char* instanceName) : m_strName(instanceName) {}

  XnStatus SetIntProperty(const XnChar* name, XnUInt64 value) override;
  XnStatus SetRealProperty(const XnChar* name, XnDouble value) override;
  XnStatus SetStringProperty(const XnChar* name, const XnChar* value) override;
  XnStatus SetGeneralProperty(const XnChar* name, XnUInt32 size, const void* buffer) override;
  XnStatus GetIntProperty(const XnChar* name, XnUInt64& value) const override;
  XnStatus GetRealProperty(const XnChar* name, XnDouble& value) const override;
  XnStatus GetStringProperty(const XnChar* name, XnChar* value, XnUInt32 size) const override;
  XnStatus GetGeneralProperty(const XnChar* name, XnUInt32 size, void* buffer) const override;

  XnBool IsCapabilitySupported(const XnChar* name) override;
  xn::ModuleExtendedSerializationInterface* GetExtendedSerializationInterface() override { return this; }
  XnStatus NotifyExState(XnNodeNotifications* notifications, void* cookie) override;
  // Nothing to undo, because NotifyExState does not keep the notifications it is given.
  void UnregisterExNotifications() override {}

protected:
  const std::string& Name() const { return m_strName; }

private:
  using Bytes = std::vector<unsigned char>;
  // Defined in PropertyNode.cpp, so it can be used there only.
  template <class T>
  const T* Find(const XnChar* name) const;

  std::string m_strName;
  std::map<std::string, std::variant<XnUInt64, XnDouble, std::string, Bytes>> m_properties;
};
