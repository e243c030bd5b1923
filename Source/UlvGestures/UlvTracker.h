#pragma once

#include <XnModuleCppInterface.h>

#include <optional>
#include <thread>
#include <vector>

#include "HandAnalysis/Tracking/HandSmoothing.h"
#include "HandAnalysis/Tracking/ZorHandTrackerManager.h"
#include "NodeUtilities/CallbackList.h"
#include "NodeUtilities/DepthDrivenNode.h"

// The hands generator: follows the hands that an application points out in the pictures of a depth node.
class UlvTracker : public xn::ModuleHandsGenerator,
                   public DepthDrivenNode,
                   public xn::ModuleHandTouchingFOVEdgeInterface,
                   private ZoEventListener<ZorHandEventRecord> {
public:
  static constexpr const char* Name = "UlvTracker";
  static constexpr XnProductionNodeDescription Description = {
      XN_NODE_TYPE_HANDS, "Orvane", "UlvHandTracker", {1, 4, 2, 5}};

  // Throws SensorError for a depth node that does not offer what is needed.
  UlvTracker(const xn::DepthGenerator& depth, const XnChar* configurationDir);

  XnBool IsCapabilitySupported(const XnChar* name) override;
  XnStatus GetIntProperty(const XnChar* name, XnUInt64& value) const override;

  XnStatus StartGenerating() override;
  void StopGenerating() override;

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
  // A client's functions and cookie.
  struct HandCallbacks {
    XnModuleHandCreate created;
    XnModuleHandUpdate updated;
    XnModuleHandDestroy destroyed;
    void* cookie;
  };

  void ProcessFrame(const xn::DepthMetaData& frame) override { m_manager.Update(frame); }
  void StartOver() override { m_manager.StopTrackingAll(); }
  void OnEvent(const ZorHandEventRecord& record) override;
  void CallHandlers(const ZorHandEventRecord& record, const bool& isOver = false);

  // While a thread tells the application of a hand.
  struct Telling {
    XnUserID hand;
    std::thread::id thread;
    std::optional<ZorHandEventRecord> end;  // when another thread has ended the hand meanwhile
    bool isOver = false;                    // when a handler has ended it on this thread
  };

  ZorHandTrackerManager m_manager;
  HandSmoothing m_smoothing;
  std::vector<Telling*> m_tellings;
  CallbackList<HandCallbacks> m_handCallbacks;
  NodeEvent<XnUserID, const XnPoint3D*, XnFloat, XnDirection> m_touchingEdgeEvent;  // hand, place, seconds, edge
};
