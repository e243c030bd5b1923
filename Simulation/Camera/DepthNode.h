#pragma once

#include <atomic>
#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "Simulation/Camera/PropertyNode.h"
#include "Simulation/Camera/StateEvent.h"
#include "Simulation/Scene/SyntheticScene.h"

// The depth node of the synthetic camera. By itself it plays the built-in scene at 30 frames a second. Once somebody
// sets one of the properties that the framework's player uses to feed a node, it delivers exactly the frames it is
// given: XN_PROP_FRAME_ID and XN_PROP_TIMESTAMP first, then the depth as XN_PROP_NEWDATA.
class DepthNode : public virtual xn::ModuleDepthGenerator,
                  public PropertyNode,
                  public xn::ModuleMirrorInterface,
                  public xn::ModuleAlternativeViewPointInterface {
public:
  explicit DepthNode(const XnChar* instanceName);

  XnBool IsCapabilitySupported(const XnChar* name) override;
  XnStatus SetIntProperty(const XnChar* name, XnUInt64 value) override;
  XnStatus SetGeneralProperty(const XnChar* name, XnUInt32 size, const void* buffer) override;

  XnStatus StartGenerating() override;
  XnBool IsGenerating() override { return m_bGenerating; }
  void StopGenerating() override { SetGenerating(false); }
  XnBool IsNewDataAvailable(XnUInt64& timestamp) override;
  XnStatus UpdateData() override;
  XnDepthPixel* GetDepthMap() override { return m_current.pixels.data(); }
  XnUInt32 GetDataSize() override { return static_cast<XnUInt32>(m_current.pixels.size() * sizeof(XnDepthPixel)); }
  XnUInt64 GetTimestamp() override { return m_current.timestamp; }
  XnUInt32 GetFrameID() override { return m_current.id; }

  XnUInt32 GetSupportedMapOutputModesCount() override;
  XnStatus GetSupportedMapOutputModes(XnMapOutputMode modes[], XnUInt32& count) override;
  XnStatus SetMapOutputMode(const XnMapOutputMode& mode) override;
  XnStatus GetMapOutputMode(XnMapOutputMode& mode) override;
  XnDepthPixel GetDeviceMaxDepth() override { return m_nMaxDepth; }
  void GetFieldOfView(XnFieldOfView& view) override { view = m_fieldOfView; }

  // The state tells how the frames are to be read: fed ones are delivered as they are, only the built-in scene turns.
  xn::ModuleMirrorInterface* GetMirrorInterface() override { return this; }
  XnStatus SetMirror(XnBool mirror) override;
  XnBool IsMirrored() override { return m_bMirror; }

  // An image camera is taken to stand at the same place: its view point is supported and changes no depth.
  xn::ModuleAlternativeViewPointInterface* GetAlternativeViewPointInterface() override { return this; }
  XnBool IsViewPointSupported(xn::ProductionNode& other) override;
  XnStatus SetViewPoint(xn::ProductionNode& other) override;
  XnBool IsViewPointAs(xn::ProductionNode& other) override { return m_strViewPoint == other.GetName(); }
  XnStatus ResetViewPoint() override;

#define NODE_EVENT(name, event)                                                                                     \
  XnStatus RegisterTo##name(XnModuleStateChangedHandler handler, void* cookie, XnCallbackHandle& handle) override { \
    return event.Register(handler, cookie, handle);                                                                 \
  }                                                                                                                 \
  void UnregisterFrom##name(XnCallbackHandle handle) override {                                                     \
    event.Unregister(handle);                                                                                       \
  }
  NODE_EVENT(GenerationRunningChange, m_generatingChanged)
  NODE_EVENT(NewDataAvailable, m_newData)
  NODE_EVENT(MapOutputModeChange, m_modeChanged)
  NODE_EVENT(FieldOfViewChange, m_fieldOfViewChanged)
  NODE_EVENT(MirrorChange, m_mirrorChanged)
  NODE_EVENT(ViewPointChange, m_viewPointChanged)
#undef NODE_EVENT

private:
  using Clock = std::chrono::steady_clock;
  struct DepthFrame {
    XnUInt32 id = 0;
    XnUInt64 timestamp = 0;  // microseconds
    std::vector<XnDepthPixel> pixels;
  };

  void SetGenerating(bool generating);
  void Play();
  void ExpectFrames();
  XnUInt32 DueFrame() const;
  void ChangeMode(const XnMapOutputMode& mode);

  std::atomic<bool> m_bGenerating = false;
  bool m_bMirror = false;
  XnMapOutputMode m_mode = {};
  XnFieldOfView m_fieldOfView;
  XnDepthPixel m_nMaxDepth;
  std::string m_strViewPoint;

  DepthFrame m_current;
  bool m_bFed = false;
  bool m_bNextIsComplete = false;
  DepthFrame m_next;          // what is fed
  Simulation::Scene m_scene;  // what is played
  Clock::time_point m_playedFrom;

  StateEvent m_generatingChanged;
  StateEvent m_newData;
  StateEvent m_modeChanged;
  StateEvent m_fieldOfViewChanged;
  StateEvent m_mirrorChanged;
  StateEvent m_viewPointChanged;

  std::jthread m_ticker;  // announces the played frames, as the framework does not ask by itself
};
