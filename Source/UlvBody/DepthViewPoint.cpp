#include "UlvBody/DepthViewPoint.h"

DepthViewPoint::DepthViewPoint(const xn::DepthGenerator& depth) : m_depth(depth) {
  const ModuleUnlock unlock;  // as in DepthDrivenNode
  if (CanForward() && m_depth.GetAlternativeViewPointCap().RegisterToViewPointChange(OnInputViewPointChange, this,
                                                                                     m_hDepthChange) != XN_STATUS_OK)
    m_hDepthChange = nullptr;
}

DepthViewPoint::~DepthViewPoint() {
  const ModuleUnlock unlock;
  if (m_hDepthChange) m_depth.GetAlternativeViewPointCap().UnregisterFromViewPointChange(m_hDepthChange);
}

XnBool DepthViewPoint::IsViewPointSupported(xn::ProductionNode& other) {
  return IsInput(other) || (CanForward() && m_depth.GetAlternativeViewPointCap().IsViewPointSupported(other));
}

XnStatus DepthViewPoint::SetViewPoint(xn::ProductionNode& other) {
  if (CanForward()) return m_depth.GetAlternativeViewPointCap().SetViewPoint(other);
  if (!IsInput(other)) return XN_STATUS_ERROR;
  m_changeEvent.Raise();
  return XN_STATUS_OK;
}

XnBool DepthViewPoint::IsViewPointAs(xn::ProductionNode& other) {
  return CanForward() ? m_depth.GetAlternativeViewPointCap().IsViewPointAs(other) : IsInput(other);
}

XnStatus DepthViewPoint::ResetViewPoint() {
  if (CanForward()) return m_depth.GetAlternativeViewPointCap().ResetViewPoint();
  m_changeEvent.Raise();
  return XN_STATUS_OK;
}

void XN_CALLBACK_TYPE DepthViewPoint::OnInputViewPointChange(xn::ProductionNode&, void* cookie) {
  static_cast<DepthViewPoint*>(cookie)->m_changeEvent.Raise();
}
