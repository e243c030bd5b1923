#include "SceneAnalysis/SceneAnalyzer.h"

#include "SceneAnalysis/ShadowMask.h"
#include "SensorUtilities/Frames/SensorDataStore.h"

namespace {

constexpr int ShiftStep = 20;                  // which the frame store keeps for whoever asks
constexpr int FloorGridResolution = QQQVGA;    // of the search for a floor
constexpr int ReferenceBackgroundFrames = 60;  // after a reset, while the live background is young

}  // namespace

bool SceneAnalyzer::Init(const xn::DepthGenerator& depth, const SceneAnalyzerSettings& settings) {
  m_settings = settings;
  SensorDataStore& store = SensorDataStore::Instance();
  if (!store.Init(depth, settings.analysisResolution, ShiftStep)) return false;
  const int resolution = m_settings.analysisResolution;
  if (resolution < FloorGridResolution || resolution > store.DeviceResolution()) return false;

  m_motion.Init(settings.useSSE);
  m_floor.Init(store.Tables(), store.Converter(resolution), store.Converter(FloorGridResolution), settings.useSSE);
  m_background.Init(resolution, settings.useSSE);
  m_segmentation.Init(resolution, settings.useSSE);
  m_points.Init(store.RecordingSource(), ResolutionWidths[resolution], ResolutionHeights[resolution]);
  m_records.Init(settings, store.RecordingSource());
  if (settings.profileEnabled) OpenProfiles();
  return true;
}

void SceneAnalyzer::OpenProfiles() {
  const std::string folder = m_settings.outputFolder + "/";
  m_profile.Open(folder + "SAoverallProf.csv", "shadow, Farfield, motionDetector, Floor, segmentation, total");
  m_background.OpenProfile(folder + "farfieldProf.csv");
  m_segmentation.OpenProfile(folder + "segmentationProf.csv");
  m_motion.OpenProfile(folder + "motionProf.csv");
  m_floor.OpenProfile(folder + "floorProf.csv");
}

void SceneAnalyzer::Update() {
  UpdateFrame();
  RunStages(m_points.GetFramePoints(SensorDataStore::Instance().FrameId()));
}

void SceneAnalyzer::Update(const ScenePoints& points) {
  UpdateFrame();
  RunStages(points);
}

void SceneAnalyzer::UpdateAndRecord(const ScenePoints& points) {
  UpdateFrame();
  const int frameId = SensorDataStore::Instance().FrameId();
  m_points.RecordPoints(frameId, points);
  RunStages(m_points.GetFramePoints(frameId));
}

void SceneAnalyzer::UpdateFrame() {
  m_profile.BeginRow();
  SensorDataStore& store = SensorDataStore::Instance();
  store.Update();
  store.EnsureAnalysisLevel(m_settings.analysisResolution);
}

void SceneAnalyzer::RunStages(const ScenePoints& points) {
  SensorDataStore& store = SensorDataStore::Instance();
  const ConstMap shift = store.GetShiftLevel(m_settings.analysisResolution);
  m_profile.Run(ComputeShadowMask, shift, store.IsMirrored(), m_shadow);
  m_profile.Run(&SceneAnalyzer::UpdateBackground, this, store);
  m_profile.Run(&SceneAnalyzer::UpdateMotion, this, store);
  m_profile.Run(&SceneAnalyzer::UpdateFloor, this, store);
  m_profile.Run(&UserSegmentation::Update, m_segmentation, m_shadow, m_motion, m_floor, m_background, points);
  m_profile.EndRow();
  m_records.Write(*this, store.FrameId());
}

void SceneAnalyzer::UpdateBackground(SensorDataStore& store) {
  CollectUsers();
  const int resolution = m_settings.analysisResolution;
  m_background.Update(FarfieldFrame(store, resolution), m_shadow, Labels().GetLevel(resolution), m_users);
}

// The users of the frame before, each with all columns that he hides.
void SceneAnalyzer::CollectUsers() {
  m_users.clear();
  for (int id = 1; id <= MaxUsers; ++id) {
    const SceneUser& user = m_segmentation.GetUser(id);
    if (!user.alive || user.box.maxX < 0) continue;
    m_users.push_back({user.box, user.occluding});
    if (user.occluding) {
      m_users.back().box.minX = user.shadowLeft;
      m_users.back().box.maxX = user.shadowRight;
    }
  }
}

void SceneAnalyzer::UpdateMotion(SensorDataStore& store) {
  const int resolution = m_settings.analysisResolution;
  m_motion.Update({store.GetDepthLevel(resolution), store.GetShiftLevel(resolution), m_shadow, store.IsMirrored(),
                   RoomProjection(store.Converter(resolution))});
}

void SceneAnalyzer::UpdateFloor(SensorDataStore& store) {
  const bool useReference = m_background.Occluded() && m_background.FramesSinceReset() < ReferenceBackgroundFrames;
  m_floor.Update(useReference ? m_background.ReferenceBackground() : m_background.Background(),
                 store.GetShiftLevel(m_settings.analysisResolution), m_background.BackgroundReset(),
                 m_points.GetLatestPoints(store.FrameId()));
}
