#pragma once

#include <XnModuleCppInterface.h>

#include <memory>

#include "NodeUtilities/CallbackList.h"
#include "NodeUtilities/DepthDrivenNode.h"
#include "SceneAnalysis/SceneAnalyzer.h"
#include "SensorUtilities/Frames/SensorDataStore.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "UlvBody/DepthViewPoint.h"
#include "UlvBody/SceneServerLink.h"

// The scene analyzer node: for every frame of a depth node, a map of user ids as large as the frame, and the floor.
class UlvSceneAnalyzer : public xn::ModuleSceneAnalyzer, public DepthDrivenNode {
public:
  static constexpr const char* Name = "UlvSceneAnalyzer";
  static constexpr XnProductionNodeDescription Description = {
      XN_NODE_TYPE_SCENE, "Orvane", "UlvSceneAnalyzer", {1, 5, 2, 21}};

  // Throws SensorError for a depth node that does not offer what is needed. Without configuration folder the defaults
  // hold.
  UlvSceneAnalyzer(const xn::DepthGenerator& depth, const XnChar* configurationDir);

  XnBool IsCapabilitySupported(const XnChar* name) override;
  XnStatus SetIntProperty(const XnChar* name, XnUInt64 value) override;
  XnStatus SetStringProperty(const XnChar* name, const XnChar* value) override;
  XnStatus GetIntProperty(const XnChar* name, XnUInt64& value) const override;

  XnStatus StartGenerating() override;
  void StopGenerating() override { m_bGenerating = false; }
  XnUInt32 GetDataSize() override;

  XnUInt32 GetSupportedMapOutputModesCount() override { return m_depth.GetSupportedMapOutputModesCount(); }
  XnStatus GetSupportedMapOutputModes(XnMapOutputMode modes[], XnUInt32& count) override;
  XnStatus SetMapOutputMode(const XnMapOutputMode& mode) override;
  XnStatus GetMapOutputMode(XnMapOutputMode& mode) override;

  // Holds until the next update or mode.
  const XnLabel* GetLabelMap() override { return m_labels.Data(); }
  XnStatus GetFloor(XnPlane3D& plane) override;

  xn::ModuleAlternativeViewPointInterface* GetAlternativeViewPointInterface() override { return &m_viewPoint; }

  XnStatus RegisterToMapOutputModeChange(XnModuleStateChangedHandler handler, void* cookie,
                                         XnCallbackHandle& handle) override {
    return m_mapOutputModeEvent.Register(handler, cookie, handle);
  }
  void UnregisterFromMapOutputModeChange(XnCallbackHandle handle) override { m_mapOutputModeEvent.Remove(handle); }

private:
  std::unique_ptr<SceneAnalyzer> MakeAnalyzer() const;
  void ProcessFrame(const xn::DepthMetaData& frame) override;
  void StartOver() override;
  bool IsBusy() const override;
  void Analyse();
  void AnalyseAgain(const ScenePoints& points);
  ScenePoints ToAnalysisPixels(const ScenePoints& points) const;
  void CopyLabels();

  SensorDataStoreReference m_store;
  int m_nResolution;  // of the analysis
  std::unique_ptr<SceneAnalyzer> m_pSceneAnalyzer;
  Array2D<XnLabel> m_labels;
  SceneServerLink m_server;
  bool m_bFirstFrame = true;

  StateEvent m_mapOutputModeEvent;
  DepthViewPoint m_viewPoint;
};
