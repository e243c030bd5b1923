#pragma once

#include <XnModuleCppInterface.h>

#include <atomic>
#include <string>

#include "CallbackList.h"
#include "HandSmoothing.h"
#include "ZorHandTrackerManager.h"

// The hands generator: follows the hands that an application points out in the pictures of a depth node.
class UlvTracker : public xn::ModuleHandsGenerator,
                   public xn::ModuleHandTouchingFOVEdgeInterface,
                   private ZoEventListener<ZorHandEventRecord> {
public:
  static constexpr const char* Name = "UlvTracker";

  // Throws SensorError for a depth node that does not offer what is needed.
  UlvTracker(const xn::DepthGenerator& depth, const std::string& configPath);
  ~UlvTracker() override;

  XnBool IsCapabilitySupported(const XnChar* name) override;
  XnStatus GetIntProperty(const XnChar* name, XnUInt64& value) const override;

  XnStatus StartGenerating() override;
  XnBool IsGenerating() override { return m_bGenerating; }
  void StopGenerating() override;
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

  XnStatus RegisterHandCallbacks(XnModuleHandCreate created, XnModuleHandUpdate updated, XnModuleHandDestroy destroyed,
                                 void* cookie, XnCallbackHandle& handle) override;
  void UnregisterHandCallbacks(XnCallbackHandle handle) override;
  XnStatus StartTracking(const XnPoint3D& position) override;
  XnStatus StopTracking(XnUserID id) override;
  XnStatus StopTrackingAll() override;
  XnStatus SetSmoothing(XnFloat factor) override;

  xn::ModuleHandTouchingFOVEdgeInterface* GetHandTouchingFOVEdgeInterface() override { return this; }
  XnStatus RegisterToHandTouchingFOVEdge(XnModuleHandTouchingFOVEdge handler, void* cookie,
                                         XnCallbackHandle& handle) override;
  void UnregisterFromHandTouchingFOVEdge(XnCallbackHandle handle) override;

private:
  struct HandCallbacks {
    XnModuleHandCreate created;
    XnModuleHandUpdate updated;
    XnModuleHandDestroy destroyed;
    void* cookie;
  };
  struct EdgeCallback {
    XnModuleHandTouchingFOVEdge handler;
    void* cookie;
  };

  static void XN_CALLBACK_TYPE OnInputNewData(xn::ProductionNode& node, void* cookie);
  void OnEvent(const ZorHandEventRecord& record) override;

  xn::DepthGenerator m_depth;
  ZorHandTrackerManager m_manager;
  HandSmoothing m_smoothing;
  std::atomic<bool> m_bGenerating = false;  // read by the thread that delivers depth frames
  XnUInt64 m_nTimestamp = 0;  // of the last frame that was processed
  XnCallbackHandle m_hNewData = nullptr;

  CallbackList<HandCallbacks> m_handCallbacks;
  CallbackList<EdgeCallback> m_edgeCallbacks;
  StateEvent m_generationRunningEvent;
  StateEvent m_newDataEvent;
};
