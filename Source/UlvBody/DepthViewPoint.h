#pragma once

#include <XnModuleCppInterface.h>

#include "NodeUtilities/CallbackList.h"

// The view point of a node that sees what its depth node sees. Where that one can change its view point, all is
// forwarded to it.
class DepthViewPoint : public xn::ModuleAlternativeViewPointInterface {
public:
  explicit DepthViewPoint(const xn::DepthGenerator& depth);
  ~DepthViewPoint() override;
  DepthViewPoint(const DepthViewPoint&) = delete;
  DepthViewPoint& operator=(const DepthViewPoint&) = delete;

  XnBool IsViewPointSupported(xn::ProductionNode& other) override;
  XnStatus SetViewPoint(xn::ProductionNode& other) override;
  XnBool IsViewPointAs(xn::ProductionNode& other) override;
  XnStatus ResetViewPoint() override;

  XnStatus RegisterToViewPointChange(XnModuleStateChangedHandler handler, void* cookie,
                                     XnCallbackHandle& handle) override {
    return m_changeEvent.Register(handler, cookie, handle);
  }
  void UnregisterFromViewPointChange(XnCallbackHandle handle) override { m_changeEvent.Remove(handle); }

protected:
  virtual bool IsInput(const xn::ProductionNode& node) const { return node.GetHandle() == m_depth.GetHandle(); }

private:
  static void XN_CALLBACK_TYPE OnInputViewPointChange(xn::ProductionNode& node, void* cookie);
  bool CanForward() const { return m_depth.IsCapabilitySupported(XN_CAPABILITY_ALTERNATIVE_VIEW_POINT); }

  xn::DepthGenerator m_depth;
  StateEvent m_changeEvent;
  XnCallbackHandle m_hDepthChange = nullptr;
};

// The view point of a node that also needs a scene node: that of both its inputs, wherever they look from.
class SceneViewPoint : public DepthViewPoint {
public:
  SceneViewPoint(const xn::DepthGenerator& depth, const xn::SceneAnalyzer& scene)
      : DepthViewPoint(depth), m_hScene(scene.GetHandle()) {}

  XnBool IsViewPointAs(xn::ProductionNode& other) override {
    return IsInput(other) || DepthViewPoint::IsViewPointAs(other);
  }

private:
  bool IsInput(const xn::ProductionNode& node) const override {
    return node.GetHandle() == m_hScene || DepthViewPoint::IsInput(node);
  }

  XnNodeHandle m_hScene;
};
