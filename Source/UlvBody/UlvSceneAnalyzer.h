#pragma once

#include <XnModuleCppInterface.h>

#include <atomic>
#include <memory>
#include <string>

#include "Events/CallbackList.h"
#include "Frames/SensorDataStore.h"
#include "Maps/Array2D.h"
#include "SceneAnalyzer.h"
#include "SceneServerLink.h"

// The scene analyzer node: for every frame of a depth node, a map of user ids as large as the frame, and the floor.
class UlvSceneAnalyzer : public xn::ModuleSceneAnalyzer, public xn::ModuleAlternativeViewPointInterface {
public:
  static constexpr const char* Name = "UlvSceneAnalyzer";

  // Throws SensorError for a depth node that does not offer what is needed. Without configuration folder the defaults
  // hold.
  UlvSceneAnalyzer(const xn::DepthGenerator& depth, const std::string& configurationDir);
  ~UlvSceneAnalyzer() override;

  XnBool IsCapabilitySupported(const XnChar* name) override;
  XnStatus SetIntProperty(const XnChar* name, XnUInt64 value) override;
  XnStatus SetStringProperty(const XnChar* name, const XnChar* value) override;
  XnStatus GetIntProperty(const XnChar* name, XnUInt64& value) const override;

  XnStatus StartGenerating() override;
  XnBool IsGenerating() override { return m_bGenerating; }
  void StopGenerating() override { m_bGenerating = false; }
  XnBool IsNewDataAvailable(XnUInt64& timestamp) override;
  XnStatus UpdateData() override;
  XnUInt32 GetDataSize() override { return static_cast<XnUInt32>(m_labels.Count() * sizeof(XnLabel)); }
  XnUInt64 GetTimestamp() override { return m_depth.GetTimestamp(); }
  XnUInt32 GetFrameID() override { return m_depth.GetFrameID(); }

  XnUInt32 GetSupportedMapOutputModesCount() override { return m_depth.GetSupportedMapOutputModesCount(); }
  XnStatus GetSupportedMapOutputModes(XnMapOutputMode modes[], XnUInt32& count) override;
  XnStatus SetMapOutputMode(const XnMapOutputMode& mode) override;
  XnStatus GetMapOutputMode(XnMapOutputMode& mode) override;

  // Holds until the next update or mode.
  const XnLabel* GetLabelMap() override { return m_labels.Data(); }
  XnStatus GetFloor(XnPlane3D& plane) override;

  // The depth node's view point is this node's too.
  xn::ModuleAlternativeViewPointInterface* GetAlternativeViewPointInterface() override { return this; }
  XnBool IsViewPointSupported(xn::ProductionNode& other) override;
  XnStatus SetViewPoint(xn::ProductionNode& other) override;
  XnBool IsViewPointAs(xn::ProductionNode& other) override;
  XnStatus ResetViewPoint() override;

#define NODE_EVENT(name, event)                                                                                     \
  XnStatus RegisterTo##name(XnModuleStateChangedHandler handler, void* cookie, XnCallbackHandle& handle) override { \
    return event.Register(handler, cookie, handle);                                                                 \
  }                                                                                                                 \
  void UnregisterFrom##name(XnCallbackHandle handle) override {                                                     \
    event.Remove(handle);                                                                                           \
  }
  NODE_EVENT(GenerationRunningChange, m_generationRunningEvent)
  NODE_EVENT(NewDataAvailable, m_newDataEvent)
  NODE_EVENT(MapOutputModeChange, m_mapOutputModeEvent)
  NODE_EVENT(ViewPointChange, m_viewPointEvent)
#undef NODE_EVENT

private:
  static void XN_CALLBACK_TYPE OnInputNewData(xn::ProductionNode& node, void* cookie);
  static void XN_CALLBACK_TYPE OnInputViewPointChange(xn::ProductionNode& node, void* cookie);

  bool HasViewPoints() const;  // whether the depth node has the capability
  std::unique_ptr<SceneAnalyzer> MakeAnalyzer() const;
  void StartOverAfterRewind(XnUInt64 timestamp);
  void Analyse();
  void AnalyseAgain(const ScenePoints& points);
  ScenePoints ToAnalysisPixels(const ScenePoints& points) const;
  void CopyLabels();

  xn::DepthGenerator m_depth;
  SensorDataStoreReference m_store;
  int m_nResolution;  // of the analysis
  std::unique_ptr<SceneAnalyzer> m_pSceneAnalyzer;
  Array2D<XnLabel> m_labels;
  SceneServerLink m_server;

  std::atomic<bool> m_bGenerating = false;  // asked for by the thread that delivers the depth frames, too
  bool m_bFirstFrame = true;
  XnUInt64 m_nLastTimestamp = 0;  // of the frame that was updated last
  XnUInt32 m_nLastFrameId = 0;
  bool m_bStartedOver = false;  // the analyzer is new since that frame

  StateEvent m_generationRunningEvent;
  StateEvent m_newDataEvent;
  StateEvent m_mapOutputModeEvent;
  StateEvent m_viewPointEvent;
  XnCallbackHandle m_hDepthNewData = nullptr;
  XnCallbackHandle m_hDepthViewPoint = nullptr;
};
