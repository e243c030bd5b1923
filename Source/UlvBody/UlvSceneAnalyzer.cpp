/*
 * Runs the scene analysis on the depth node's frames and hands out the resulting label map and
 * floor. For a frame, ProcessFrame analyses, copies the labels into the node's own map and, from
 * the second frame on, publishes them to the scene server if that is on. The first frame may start
 * from points the server remembers, and properties can start the analysis again from points in
 * shared memory or a file. The analyzer itself is shared by address with the user nodes, so
 * replacing it or running it again must not happen while they use its results.
 */
#include "UlvBody/UlvSceneAnalyzer.h"

#include <XnOS.h>

#include <algorithm>
#include <optional>
#include <string_view>

#include "NodeUtilities/ExportedNode.h"
#include "NodeUtilities/NodeGuard.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Reports/SensorError.h"
#include "UlvBody/ScenePointsFile.h"

namespace {

// What the settings file has for this node.
struct Configuration {
  int resolution = QQVGA;  // of the analysis
  bool useServer = true;
};

Configuration ReadConfiguration(const std::string& path) {
  Configuration configuration;
  XnChar preference[10] = "";
  // A preference other than the two known words leaves the default QQVGA in place.
  if (xnOSReadStringFromINI(path.c_str(), "Generator", "Preference", preference, sizeof preference) == XN_STATUS_OK) {
    if (preference == std::string_view("Speed")) configuration.resolution = QQQVGA;
    if (preference == std::string_view("Quality")) configuration.resolution = QQVGA;
    LogLine(UlvSceneAnalyzer::Name, XN_LOG_VERBOSE)
        << "Internal resolution set to " << ResolutionNames[configuration.resolution];
  }
  XnUInt32 useServer = 1;
  // Only a readable 0 turns the server off; a missing entry keeps it on.
  if (xnOSReadIntFromINI(path.c_str(), "Server", "UseServer", &useServer) == XN_STATUS_OK && useServer == 0) {
    configuration.useServer = false;
    LogLine(UlvSceneAnalyzer::Name, XN_LOG_VERBOSE) << "Not using server";
  }
  return configuration;
}

}  // namespace

UlvSceneAnalyzer::UlvSceneAnalyzer(const xn::DepthGenerator& depth, const XnChar* configurationDir)
    : DepthDrivenNode(Name, depth), m_viewPoint(depth) {
  Configuration configuration;
  std::string serverConfiguration;
  if (configurationDir != nullptr) {
    configuration = ReadConfiguration(FindConfigFile(Name, configurationDir, "FeatureExtraction.ini"));
    serverConfiguration = std::string(configurationDir) + "/SceneServer.ini";
  }
  // Must be set before MakeAnalyzer, which reads it.
  m_nResolution = configuration.resolution;
  m_server.Init(m_depth, serverConfiguration, configuration.useServer);

  XnMapOutputMode mode;
  // An unknown size is refused here because the label map and the analysis are laid out for the
  // listed resolutions.
  if (m_depth.GetMapOutputMode(mode) != XN_STATUS_OK ||
      ResolutionOfSize(static_cast<int>(mode.nXRes), static_cast<int>(mode.nYRes)) == NoResolution)
    throw SensorError("Unsupported resolution of the depth node");
  m_pSceneAnalyzer = MakeAnalyzer();
  // Until the next frame the framework hands out the map's old address, whatever the mode: the map must not move.
  m_labels.Resize(ResolutionHeights[ResolutionCount - 1], ResolutionWidths[ResolutionCount - 1]);
  // Gives the map its real size and clears it, within the room for the largest resolution that the
  // line above has claimed.
  m_labels.Assign(static_cast<int>(mode.nYRes), static_cast<int>(mode.nXRes), 0);
}

// Throws instead of returning an analyzer that failed to initialise, so callers that assign the
// result keep their old one on failure.
std::unique_ptr<SceneAnalyzer> UlvSceneAnalyzer::MakeAnalyzer() const {
  auto analyzer = std::make_unique<SceneAnalyzer>();
  SceneAnalyzerSettings settings;
  settings.analysisResolution = m_nResolution;
  if (!analyzer->Init(m_depth, settings)) throw SensorError("The scene analysis can't work with the depth node");
  return analyzer;
}

XnBool UlvSceneAnalyzer::IsCapabilitySupported(const XnChar* name) {
  return name == std::string_view(XN_CAPABILITY_ALTERNATIVE_VIEW_POINT);
}

// Acts on two names. UseServer switches the mode by its value; InitFromSM ignores the value and
// analyses the current frame again with the points in shared memory, even while the mode is off.
XnStatus UlvSceneAnalyzer::SetIntProperty(const XnChar* name, XnUInt64 value) {
  const ModuleLock lock;
  if (name == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  if (name == std::string_view("UseServer")) return m_server.Switch(value != 0);
  if (name != std::string_view("InitFromSM")) return XN_STATUS_NOT_IMPLEMENTED;
  return RunGuarded(Name, [&] {
    ScenePoints points;
    XnStatus status = m_server.Open(m_depth);
    if (status == XN_STATUS_OK) status = m_server.ReadPoints(points);
    if (status == XN_STATUS_OK) AnalyseAgain(ToAnalysisPixels(points));
    return status;
  });
}

XnStatus UlvSceneAnalyzer::SetStringProperty(const XnChar* name, const XnChar* value) {
  if (name == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  return RunGuarded(Name, [&]() -> XnStatus {
    ScenePoints points;
    if (name == std::string_view("InitFromFile")) {
      const XnStatus status = ReadScenePointsFile(value, points);
      // The file holds pixels of the analysis resolution, so the points go in without conversion.
      // DumpToFile converts before it writes, which makes its files fit for reading here.
      if (status == XN_STATUS_OK) AnalyseAgain(points);
      return status;
    }
    if (name == std::string_view("DumpToFile")) {
      if (!m_server.IsOn()) return XN_STATUS_ERROR;
      const XnStatus status = m_server.ReadPoints(points);
      return status == XN_STATUS_OK ? WriteScenePointsFile(value, ToAnalysisPixels(points)) : status;
    }
    return XN_STATUS_NOT_IMPLEMENTED;
  });
}

// The depth node's current frame, with people at these points; the node's label map follows with the next frame.
void UlvSceneAnalyzer::AnalyseAgain(const ScenePoints& points) {
  // Nothing can be analysed again before a first frame has come, or while its results are in use.
  // These checks throw, so the callers run this inside RunGuarded.
  if (GetFrameID() == 0 && GetTimestamp() == 0) throw SensorError("There is no depth frame yet");
  if (IsBusy()) throw SensorError("The last depth frame is still being worked on");
  SensorDataStore::Instance().RequireServes(m_depth);
  m_pSceneAnalyzer->Update(points);
}

// The scene server speaks of pixels of the depth map, whose mode may be newer than the label map.
ScenePoints UlvSceneAnalyzer::ToAnalysisPixels(const ScenePoints& points) const {
  XnMapOutputMode mode{};
  m_depth.GetMapOutputMode(mode);
  const Rect2D depthMap = Rect2D::Whole(static_cast<int>(mode.nXRes), static_cast<int>(mode.nYRes));
  // A depth map 640 wide and an analysis 160 wide give scale 4, so the point (322, 201) becomes
  // (80, 50). The lower bound of 1 prevents a division by zero when the depth map is narrower than
  // the analysis.
  const int scale = std::max(1, static_cast<int>(mode.nXRes) / ResolutionWidths[m_nResolution]);
  ScenePoints analysisPoints;
  for (const ScenePoint& point : points)
    if (depthMap.Contains(point.x, point.y)) analysisPoints.push_back({point.x / scale, point.y / scale});
  return analysisPoints;
}

XnStatus UlvSceneAnalyzer::GetIntProperty(const XnChar* name, XnUInt64& value) const {
  const ModuleLock lock;
  if (name == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  // The user nodes of this module ask for it, for they work on the same analysis.
  if (name != std::string_view("SceneAnalyzer")) return XN_STATUS_NOT_IMPLEMENTED;
  // The node keeps ownership. The address holds until StartOver puts a new analyzer in its place,
  // so it must be asked for again after that.
  value = reinterpret_cast<XnUInt64>(m_pSceneAnalyzer.get());
  return XN_STATUS_OK;
}

XnStatus UlvSceneAnalyzer::StartGenerating() {
  m_depth.StartGenerating();
  m_bGenerating = true;
  return XN_STATUS_OK;
}

// The order matters: the labels are copied from the finished analysis, and the server gets that
// copy. The first-frame flag is cleared last because both Analyse and the publishing test read it;
// if the analysis throws, the next frame still counts as the first.
void UlvSceneAnalyzer::ProcessFrame(const xn::DepthMetaData& frame) {
  SensorDataStore::Instance().RequireServes(m_depth);
  Analyse();
  CopyLabels();
  if (m_server.IsOn() && !m_bFirstFrame) m_server.Publish(frame.Timestamp(), m_labels);
  m_bFirstFrame = false;
}

// The new analyzer is complete before the old one is destroyed, so a failure leaves the node with
// a working one.
void UlvSceneAnalyzer::StartOver() {
  SensorDataStore::Instance().RequireServes(m_depth);
  m_pSceneAnalyzer = MakeAnalyzer();
}

// The user node works on this node's results in place.
bool UlvSceneAnalyzer::IsBusy() const {
  return DepthDrivenNode::IsBusy() || SensorDataStore::Instance().IsHeld();
}

void UlvSceneAnalyzer::Analyse() {
  std::optional<ScenePoints> points;
  if (m_bFirstFrame) {
    if (m_server.IsOn())
      points = m_server.FirstPoints();
    else
      LogLine(Name, XN_LOG_VERBOSE) << "Not using server";
  }
  // No points and an empty list are different: without a value the analyzer runs its plain update,
  // while an empty list is passed on as the points to begin with.
  if (points)
    m_pSceneAnalyzer->Update(ToAnalysisPixels(*points));
  else
    m_pSceneAnalyzer->Update();
}

// Takes the label level that matches the device resolution. The copy gives the framework a map
// that stays unchanged while the analyzer works on the next frame.
void UlvSceneAnalyzer::CopyLabels() {
  const int resolution = SensorDataStore::Instance().DeviceResolution();
  const ConstMap labels = m_pSceneAnalyzer->Labels().GetLevel(resolution);
  m_labels.Resize(labels.Height(), labels.Width());
  std::copy_n(labels.Data(), labels.Count(), m_labels.Data());
}

XnUInt32 UlvSceneAnalyzer::GetDataSize() {
  const ModuleLock lock;
  // Counts the current map, not the room reserved for the largest: 640 x 480 labels of two bytes
  // make 614400.
  return static_cast<XnUInt32>(m_labels.Count() * sizeof(XnLabel));
}

XnStatus UlvSceneAnalyzer::GetSupportedMapOutputModes(XnMapOutputMode modes[], XnUInt32& count) {
  return m_depth.GetSupportedMapOutputModes(modes, count);
}

XnStatus UlvSceneAnalyzer::SetMapOutputMode(const XnMapOutputMode& mode) {
  const int width = static_cast<int>(mode.nXRes);
  const int height = static_cast<int>(mode.nYRes);
  if (ResolutionOfSize(width, height) == NoResolution) return XN_STATUS_BAD_PARAM;
  // The depth node must accept the mode before the label map changes, so a refusal leaves the map
  // as it was. The lock is taken only after that call.
  if (const XnStatus status = m_depth.SetMapOutputMode(mode); status != XN_STATUS_OK) return status;
  const ModuleLock lock;
  // Cleared so that labels laid out for the old size are not read with the new one before the next
  // frame.
  m_labels.Assign(height, width, 0);
  return XN_STATUS_OK;
}

XnStatus UlvSceneAnalyzer::GetMapOutputMode(XnMapOutputMode& mode) {
  const ModuleLock lock;
  if (const XnStatus status = m_depth.GetMapOutputMode(mode); status != XN_STATUS_OK) return status;
  // The size comes from the label map and the frame rate from the depth node, so the mode fits the
  // data handed out even when the depth node's size has already changed.
  mode.nXRes = static_cast<XnUInt32>(m_labels.Columns());
  mode.nYRes = static_cast<XnUInt32>(m_labels.Rows());
  return XN_STATUS_OK;
}

XnStatus UlvSceneAnalyzer::GetFloor(XnPlane3D& plane) {
  const ModuleLock lock;
  const FloorDetector& floor = m_pSceneAnalyzer->Floor();
  if (!floor.IsValid()) {
    // Without a floor the normal is zero, which no real plane has; the point is left untouched, so
    // callers must look at the status first.
    plane.vNormal = {0, 0, 0};
    return XN_STATUS_ERROR;
  }
  plane.vNormal = floor.Normal();
  plane.ptPoint = floor.Point();
  return XN_STATUS_OK;
}
