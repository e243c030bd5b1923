#include "NodeUtilities/DepthDrivenNode.h"

#include "NodeUtilities/NodeGuard.h"
#include "SensorUtilities/Reports/SensorError.h"

// The depth node's list of handlers is busy as long as one of them runs, which may be the application's and wait for
// this module.
DepthDrivenNode::DepthDrivenNode(const char* name, const xn::DepthGenerator& depth) : m_depth(depth), m_strName(name) {
  const ModuleUnlock unlock;
  XnUInt64 constShift;
  if (m_depth.GetIntProperty("ConstShift", constShift) != XN_STATUS_OK)
    throw SensorError("The depth node has no property \"ConstShift\"");
  if (m_depth.RegisterToNewDataAvailable(OnInputNewData, this, m_hNewData) != XN_STATUS_OK) m_hNewData = nullptr;
}

DepthDrivenNode::~DepthDrivenNode() {
  const ModuleUnlock unlock;
  if (m_hNewData != nullptr) m_depth.UnregisterFromNewDataAvailable(m_hNewData);
}

XnStatus DepthDrivenNode::RegisterToGenerationRunningChange(XnModuleStateChangedHandler handler, void* cookie,
                                                            XnCallbackHandle& handle) {
  return m_generationRunningEvent.Register(handler, cookie, handle);
}

void DepthDrivenNode::UnregisterFromGenerationRunningChange(XnCallbackHandle handle) {
  m_generationRunningEvent.Remove(handle);
}

XnStatus DepthDrivenNode::RegisterToNewDataAvailable(XnModuleStateChangedHandler handler, void* cookie,
                                                     XnCallbackHandle& handle) {
  return m_newDataEvent.Register(handler, cookie, handle);
}

void DepthDrivenNode::UnregisterFromNewDataAvailable(XnCallbackHandle handle) {
  m_newDataEvent.Remove(handle);
}

void XN_CALLBACK_TYPE DepthDrivenNode::OnInputNewData(xn::ProductionNode&, void* cookie) {
  DepthDrivenNode& node = *static_cast<DepthDrivenNode*>(cookie);
  if (node.m_bGenerating) node.m_newDataEvent.Raise();
}

// The framework asks before the depth node has taken in its new frame and again after it.
XnBool DepthDrivenNode::IsNewDataAvailable(XnUInt64& timestamp) {
  if (!m_bGenerating) return FALSE;
  if (m_depth.IsNewDataAvailable(&timestamp)) return TRUE;
  timestamp = GetTimestamp();
  const ModuleLock lock;
  StartOverAfterRewind(timestamp);
  // By its time alone, 0, the first frame of a recording would look old.
  return timestamp != m_nTimestamp || GetFrameID() != m_nFrameId;
}

void DepthDrivenNode::StartOverAfterRewind(XnUInt64 timestamp) {
  if (timestamp >= m_nTimestamp || m_bStartedOver) return;
  // Whoever asks for news while another thread updates must not wait for that one's handlers.
  const std::unique_lock frame(FrameMutex(), std::try_to_lock);
  if (!frame || IsBusy()) return;
  RunGuarded(m_strName, [&] {
    m_bStartedOver = true;
    StartOver();
    return XN_STATUS_OK;
  });
}

XnStatus DepthDrivenNode::UpdateData() {
  const std::lock_guard frameLock(FrameMutex());
  const ModuleLock lock;
  if (IsBusy()) return XN_STATUS_ERROR;
  const XnUInt64 timestamp = GetTimestamp();
  // Nobody has compared the times when the depth node had yet another frame waiting.
  if (m_bGenerating) StartOverAfterRewind(timestamp);
  m_nTimestamp = timestamp;
  m_nFrameId = GetFrameID();
  m_bStartedOver = false;
  if (!m_bGenerating) return XN_STATUS_ERROR;
  struct Updating {
    bool& flag;
    ~Updating() { flag = false; }  // also when a handler throws what nobody here catches
  };
  const Updating updating{m_bUpdating = true};
  return RunGuarded(m_strName, [&] {
    xn::DepthMetaData frame;
    m_depth.GetMetaData(frame);
    ProcessFrame(frame);
    return XN_STATUS_OK;
  });
}
