#pragma once

#include <XnCppWrapper.h>

#include <array>
#include <optional>
#include <string>

#include "SensorUtilities/Frames/Pyramid.h"
#include "SensorUtilities/Frames/ShiftTables.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"
#include "SensorUtilities/Maps/Rect2D.h"

// The module's one holder of the current sensor frame: the depth and shift maps of the last three frames at every
// internal resolution, and the device's conversions. Whoever needs a frame brings the store up to date first; the
// second to do so in a frame costs nothing. The nodes see to it that one thread at a time works here.
class SensorDataStore {
public:
  static constexpr int RingSize = 3;

  static SensorDataStore& Instance();

  SensorDataStore() = default;
  SensorDataStore(const SensorDataStore&) = delete;
  SensorDataStore& operator=(const SensorDataStore&) = delete;

  // Every node that uses the store counts itself; with the last one the store lets go of the depth node.
  void AddRef();
  void Release();

  // Makes the store serve this depth node at this resolution or a finer one (NoResolution: one level below the
  // device's, and never finer than the device). Does nothing when it already does. False, with the reason on the
  // error stream and in the log, when the device does not offer what is needed; the store then stays as it was.
  bool Init(const xn::DepthGenerator& depth, int resolution, int shiftStep);

  // There is one store for all cameras, and the newest node has it. Throws SensorError when it serves another one.
  void RequireServes(const xn::DepthGenerator& depth) const;

  // While one of these lives, the store keeps its frame: somebody works on its maps and calls the application
  // meanwhile.
  class Hold {
  public:
    Hold() { ++Instance().m_nHolds; }
    ~Hold() { --Instance().m_nHolds; }
    Hold(const Hold&) = delete;
    Hold& operator=(const Hold&) = delete;
  };
  bool IsHeld() const { return m_nHolds > 0; }

  // Takes in the depth node's newest frame, once. Throws SensorError when the frame cannot be used.
  void Update();

  // Brings the current depth map of this resolution up to date and measures where the frame has depth.
  void EnsureAnalysisLevel(int resolution);

  // The maps of the current frame or of one or two frames earlier. Throws SensorError for a resolution finer than the
  // analysis resolution. Only the depth map of the device's own resolution is always there, then without history.
  const xn::DepthMetaData& GetDepthLevel(int resolution, int framesBack = 0);
  const Array2D<uint16_t>& GetShiftLevel(int resolution, int framesBack = 0);

  // Where the frame has depth, as EnsureAnalysisLevel found it: (0, 0, 0, 0) when nowhere. Throws SensorError above
  // the device's resolution.
  const Rect2D& GetResolutionEntry(int resolution) const;

  // A pixel of this resolution with its shift value, in millimetres.
  XnPoint3D ProjectiveToRealWorld(int resolution, const XnPoint3D& pixelAndShift) const;

  bool IsReady() const { return m_depthGenerator.IsValid(); }
  int FrameId() const { return m_nFrameId; }
  XnUInt64 Timestamp() const { return m_nTimestamp; }
  bool IsMirrored() const { return xnIsMirrored(m_depthGenerator.GetHandle()) != FALSE; }
  int DeviceResolution() const { return m_nDeviceResolution; }
  int AnalysisResolution() const { return m_nAnalysisResolution; }
  int ShiftStep() const { return m_nShiftStep; }

  const ShiftTables& Tables() const { return m_tables; }
  const WorldPointConverter& Converter(int resolution) const { return *m_converters[resolution]; }

  // The recording that the depth node's context plays; empty for a live camera.
  const std::string& RecordingSource() const { return m_strRecordingSource; }
  const std::string& RecordingFileName() const { return m_strRecordingFileName; }
  const std::string& RecordingBaseName() const { return m_strRecordingBaseName; }

private:
  void CheckNotHeld() const;
  void BuildConversions(const xn::DepthGenerator& depth);
  void RestartRings(int deviceResolution);
  void FindRecording();
  void TakeFrame(const xn::DepthMetaData& frame);
  void FillDepth(DepthPyramid& pyramid, const xn::DepthMetaData& frame);
  void FillShift();
  const xn::DepthMetaData& DeviceLevel();
  int RingEntry(int framesBack) const { return (m_nCurrent + RingSize - framesBack) % RingSize; }

  int m_nRefCount = 0;
  int m_nHolds = 0;
  xn::DepthGenerator m_depthGenerator;
  int m_nFrameId = 0;
  XnUInt64 m_nTimestamp = 0;
  std::optional<int> m_lastFrameId;  // none: the next Update takes in whatever frame is there
  int m_nDeviceResolution = NoResolution;
  int m_nFinestRequest = 0;
  int m_nAnalysisResolution = NoResolution;  // the finest request, as far as the device goes
  int m_nShiftStep = 0;
  bool m_bNoValidFrameYet = true;

  std::array<DepthPyramid, RingSize> m_depthPyramids;
  std::array<ShiftPyramid, RingSize> m_shiftPyramids;
  int m_nCurrent = 0;
  xn::DepthMetaData m_deviceLevel;  // the device's map without pixels above the maximum depth, made on request
  bool m_bDeviceLevelUpToDate = false;
  std::array<Rect2D, ResolutionCount> m_validBox;

  ShiftTables m_tables;
  std::array<std::optional<WorldPointConverter>, ResolutionCount> m_converters;

  std::string m_strRecordingSource;
  std::string m_strRecordingFileName;
  std::string m_strRecordingBaseName;
};

// Counts its owner among the users of the store.
class SensorDataStoreReference {
public:
  SensorDataStoreReference() { SensorDataStore::Instance().AddRef(); }
  ~SensorDataStoreReference() { SensorDataStore::Instance().Release(); }
  SensorDataStoreReference(const SensorDataStoreReference&) = delete;
  SensorDataStoreReference& operator=(const SensorDataStoreReference&) = delete;
};
