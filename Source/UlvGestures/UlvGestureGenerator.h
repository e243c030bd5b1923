/*
 * Declares a node that stands between three parties: the depth node that delivers frames, the
 * manager that searches them for gestures, and the application's handlers. Frames go in through
 * ProcessFrame, and results come back through OnEvent, for which the class is privately a listener
 * of its own manager. Handlers for recognition and progress share one registration, while the two
 * intermediate stages and changes to the active gestures have an event each.
 */
#pragma once

#include <XnModuleCppInterface.h>

#include <vector>

#include "HandAnalysis/Gestures/ZorGestureRecognizerManager.h"
#include "NodeUtilities/CallbackList.h"
#include "NodeUtilities/DepthDrivenNode.h"

// The gesture generator: recognises the gestures that an application has added in the pictures of a depth node.
class UlvGestureGenerator : public xn::ModuleGestureGenerator,
                            public DepthDrivenNode,
                            private ZoEventListener<ZorGestureEventData> {
public:
  static constexpr const char* Name = "UlvGestureGenerator";
  // ExportedNode uses this both to describe the node and to enumerate its production trees, so the
  // two agree.
  static constexpr XnProductionNodeDescription Description = {
      XN_NODE_TYPE_GESTURE, "Orvane", "UlvGestureGenrator", {1, 4, 2, 5}};

  // Generates from the start. Throws SensorError for a depth node that does not offer what is needed.
  UlvGestureGenerator(const xn::DepthGenerator& depth, const XnChar* configurationDir);

  // Knows a single property, the address of the manager; another name gives an error and leaves
  // the value alone.
  XnStatus GetIntProperty(const XnChar* name, XnUInt64& value) const override;

  XnStatus StartGenerating() override;
  void StopGenerating() override;

  // A null area enables the gesture without a box.
  XnStatus AddGesture(const XnChar* gesture, XnBoundingBox3D* area) override;
  XnStatus RemoveGesture(const XnChar* gesture) override;
  // In this and the next three methods the count is the number of buffers on entry and the number
  // of names written on return.
  XnStatus GetActiveGestures(XnChar** names, XnUInt16& count) override;
  XnStatus GetAllActiveGestures(XnChar** names, XnUInt32 nameLength, XnUInt16& count) override;
  XnStatus EnumerateGestures(XnChar** names, XnUInt16& count) override;
  XnStatus EnumerateAllGestures(XnChar** names, XnUInt32 nameLength, XnUInt16& count) override;
  XnBool IsGestureAvailable(const XnChar* gesture) override;
  // Each known gesture counts as supporting progress, although the value reported is a fixed one
  // half.
  XnBool IsGestureProgressSupported(const XnChar* gesture) override { return IsGestureAvailable(gesture); }

  XnStatus RegisterGestureCallbacks(XnModuleGestureRecognized recognized, XnModuleGestureProgress progress,
                                    void* cookie, XnCallbackHandle& handle) override;
  void UnregisterGestureCallbacks(XnCallbackHandle handle) override;
  XnStatus RegisterToGestureChange(XnModuleStateChangedHandler handler, void* cookie,
                                   XnCallbackHandle& handle) override;
  void UnregisterFromGestureChange(XnCallbackHandle handle) override;
  XnStatus RegisterToGestureIntermediateStageCompleted(XnModuleGestureIntermediateStageCompleted handler, void* cookie,
                                                       XnCallbackHandle& handle) override;
  void UnregisterFromGestureIntermediateStageCompleted(XnCallbackHandle handle) override;
  XnStatus RegisterToGestureReadyForNextIntermediateStage(XnModuleGestureReadyForNextIntermediateStage handler,
                                                          void* cookie, XnCallbackHandle& handle) override;
  void UnregisterFromGestureReadyForNextIntermediateStage(XnCallbackHandle handle) override;

private:
  // A client's functions and cookie.
  struct GestureCallbacks {
    // Neither function is ever null, since registration refuses that.
    XnModuleGestureRecognized recognized;
    XnModuleGestureProgress progress;
    void* cookie;
  };
  using StageEvent = NodeEvent<const XnChar*, const XnPoint3D*>;  // the gesture's name, and where the hand is

  void ProcessFrame(const xn::DepthMetaData& frame) override { m_manager.Update(frame); }
  // Forgets movements only; the gestures that the application added remain in m_activeGestures.
  void StartOver() override { m_manager.Reset(); }
  void OnEvent(const ZorGestureEventData& event) override;

  // Its address is given out by GetIntProperty, so it must stay a direct member that does not
  // move.
  ZorGestureRecognizerManager m_manager;
  // Holds no type twice, and filters what OnEvent passes on.
  std::vector<GestureType> m_activeGestures;  // in the order in which they were added

  CallbackList<GestureCallbacks> m_gestureCallbacks;
  StageEvent m_intermediateStageCompletedEvent;
  StageEvent m_readyForNextIntermediateStageEvent;
  // Raised by AddGesture and RemoveGesture on success, even when the list stays the same.
  StateEvent m_gestureChangeEvent;
};
