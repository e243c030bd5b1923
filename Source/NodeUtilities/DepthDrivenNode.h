#pragma once

#include <XnModuleCppInterface.h>

#include <atomic>

#include "NodeUtilities/CallbackList.h"

// What the nodes of our modules have in common: they work on every frame of one depth node.
class DepthDrivenNode : virtual public xn::ModuleGenerator {
public:
  ~DepthDrivenNode() override;
  DepthDrivenNode(const DepthDrivenNode&) = delete;
  DepthDrivenNode& operator=(const DepthDrivenNode&) = delete;

  XnBool IsGenerating() override { return m_bGenerating; }
  XnStatus RegisterToGenerationRunningChange(XnModuleStateChangedHandler handler, void* cookie,
                                             XnCallbackHandle& handle) override;
  void UnregisterFromGenerationRunningChange(XnCallbackHandle handle) override;
  XnStatus RegisterToNewDataAvailable(XnModuleStateChangedHandler handler, void* cookie,
                                      XnCallbackHandle& handle) override;
  void UnregisterFromNewDataAvailable(XnCallbackHandle handle) override;

  XnBool IsNewDataAvailable(XnUInt64& timestamp) override;
  XnStatus UpdateData() override;
  XnUInt32 GetDataSize() override { return 0; }
  XnUInt64 GetTimestamp() override { return m_depth.GetTimestamp(); }
  XnUInt32 GetFrameID() override { return m_depth.GetFrameID(); }

protected:
  // Throws SensorError for a depth node without "ConstShift".
  DepthDrivenNode(const char* name, const xn::DepthGenerator& depth);

  virtual void ProcessFrame(const xn::DepthMetaData& frame) = 0;
  // The depth node has gone back in time: a recording that starts over has nothing of what was learnt or followed.
  virtual void StartOver() = 0;
  // An application may update from inside a callback. While a node is busy it refuses that, and takes the frame later.
  virtual bool IsBusy() const { return m_bUpdating; }

  xn::DepthGenerator m_depth;
  std::atomic<bool> m_bGenerating = false;  // read by the thread that delivers depth frames
  StateEvent m_generationRunningEvent;

private:
  static void XN_CALLBACK_TYPE OnInputNewData(xn::ProductionNode& node, void* cookie);
  void StartOverAfterRewind(XnUInt64 timestamp);

  const char* m_strName;
  XnUInt64 m_nTimestamp = 0;  // of the last frame that was processed
  XnUInt32 m_nFrameId = 0;
  bool m_bStartedOver = false;  // since that frame
  bool m_bUpdating = false;
  StateEvent m_newDataEvent;
  XnCallbackHandle m_hNewData = nullptr;
};
