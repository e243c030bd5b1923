/*
 * Owns a tracker for each user and drives them with the data they share. Init must come first,
 * then LoadConfig, which needs the work level, then InitLbs, which needs the settings and the data
 * directory. In each frame Update refreshes the shared levels, hands every tracker its user's
 * statistics, derives edge distances and floor, and then runs the trackers one after another.
 * Adding and removing users is reported through the shared events.
 */
#include "Research/NewFeatureExtraction/Core/MultiUserFeatureExtractor.h"

#include "Research/NewFeatureExtraction/Silhouette/DistanceFromEdges.h"
#include "SceneAnalysis/SceneAnalyzer.h"
#include "SensorUtilities/Reports/SensorError.h"

namespace {

constexpr int ShiftStep = 20;

// Ids run from 1 to MaxUsers and index the flags directly, with 0 left for nobody; 10 users thus
// need a count of at least 11.
static_assert(MaxUsers < UserStatistics::UserIdCount);

}  // namespace

void MultiUserFeatureExtractor::Init(const xn::DepthGenerator& depth, SceneAnalyzer& sceneAnalyzer,
                                     const std::string& dataDirectory) {
  m_shared.sceneAnalyzer = &sceneAnalyzer;
  m_shared.workLevel = sceneAnalyzer.Settings().analysisResolution;
  m_strDataDirectory = dataDirectory;

  const std::optional<JointLimits> limits = JointLimits::Load(dataDirectory);
  // Thrown before the store and the levels are touched.
  if (!limits) throw SensorError("The skeleton tracker can't work without the joint limits");
  m_shared.jointLimits = *limits;

  SensorDataStore& store = SensorDataStore::Instance();
  // The levels are built on the store, so it must be ready first.
  if (!store.Init(depth, FeatureExtractor::FinestResolution, ShiftStep))
    throw SensorError("The skeleton tracker can't work with the depth node");
  m_shared.levels.Init(store, m_shared.workLevel, FeatureExtractor::FinestResolution);
}

void MultiUserFeatureExtractor::LoadConfig(const std::string& iniPath) {
  // The reader is given the module's present output settings, and its result replaces them for all
  // user nodes.
  m_shared.settings = ReadFeatureExtractorSettings(iniPath, m_shared.workLevel, ModuleOutputSettings());
  ModuleOutputSettings() = m_shared.settings.output;
  m_shared.levels.dilatedRes = m_shared.settings.resolutions.dilatedRes;
  m_shared.levels.distanceTransformRes = m_shared.settings.resolutions.distanceTransformRes;
}

void MultiUserFeatureExtractor::InitLbs() {
  m_shared.lbsModel = LbsModel::Create(m_shared.settings.lbs, m_strDataDirectory, SensorDataStore::Instance().Tables());
}

void MultiUserFeatureExtractor::SetRecordedUser(XnUserID id) {
  // Asking for the same user again must not restart his recording.
  if (id == m_nRecordedUser) return;
  if (FeatureExtractor* tracker = FindUser(m_nRecordedUser)) tracker->StopRecording();
  if (FeatureExtractor* tracker = FindUser(id)) tracker->StartRecording(m_strDataDirectory);
  // Kept even if there is no such tracker yet: AddUser then starts the recording when he appears.
  // An id that no user can have, such as 0, just stops it.
  m_nRecordedUser = id;
}

FeatureExtractor& MultiUserFeatureExtractor::AddUser(XnUserID id) {
  if (id < 1 || id > MaxUsers) throw SensorError("There is no user " + std::to_string(id));
  // An id in use gets a new tracker, as try_emplace would keep the old one. Listeners then hear of
  // the removal before the addition.
  RemoveUser(id);
  FeatureExtractor& tracker = m_users.try_emplace(id, m_shared, id).first->second;
  tracker.LoadGroundTruth(m_strGroundTruthName);
  if (id == m_nRecordedUser) tracker.StartRecording(m_strDataDirectory);
  // Sent last, so that a listener finds the tracker with its ground truth and recording set up.
  m_shared.events.Notify({FeatureExtractorEventKind::UserAdded, id, m_lastFrame});
  return tracker;
}

bool MultiUserFeatureExtractor::RemoveUser(XnUserID id) {
  if (!m_users.contains(id)) return false;
  // Sent before the erasure, while listeners can still ask the tracker. An unknown id causes no
  // event.
  m_shared.events.Notify({FeatureExtractorEventKind::UserRemoved, id, m_lastFrame});
  m_users.erase(id);
  return true;
}

void MultiUserFeatureExtractor::RemoveAllUsers() {
  // The first user is looked up anew each time, because RemoveUser erases him and would leave a
  // kept iterator invalid.
  while (!m_users.empty())
    RemoveUser(m_users.begin()->first);
  // Reset after the loop, so the removal events still carry the last frame's stamp.
  m_lastFrame = {};
}

FeatureExtractor* MultiUserFeatureExtractor::FindUser(XnUserID id) {
  const auto found = m_users.find(id);
  return found == m_users.end() ? nullptr : &found->second;
}

const FeatureExtractor* MultiUserFeatureExtractor::FindUser(XnUserID id) const {
  const auto found = m_users.find(id);
  return found == m_users.end() ? nullptr : &found->second;
}

void MultiUserFeatureExtractor::Update() {
  SensorDataStore& store = SensorDataStore::Instance();
  const FrameStamp frame{static_cast<uint32_t>(store.FrameId()), store.Timestamp()};
  // The order matters: the statistics are taken from the levels, and the edge distances need the
  // bounds that the statistics give each tracker. Without users none of this is done.
  if (!m_users.empty()) {
    UpdateMultiResContainer(store);
    ComputeFrameStatistics();
    CopySceneAnalyzerState();
  }
  for (auto& [id, tracker] : m_users)
    tracker.Update(frame);
  // Set when the trackers are done; until then an added or removed user is reported with the frame
  // before.
  m_lastFrame = frame;
}

// The masks and the maps made from them show the users who are calibrated or tracked, or are to be.
void MultiUserFeatureExtractor::UpdateMultiResContainer(SensorDataStore& store) {
  UserStatistics::UserFlags tracked{};
  for (const auto& [id, tracker] : m_users)
    tracked[id] = tracker.GetMode() != FeatureExtractor::Mode::NotTracking;
  m_shared.levels.Update(store, m_shared.sceneAnalyzer->Labels().GetLevel(m_shared.workLevel), tracked);
  m_shared.levels.BuildDilatedMap(m_shared.settings.SSE);
  m_shared.levels.BuildDistanceTransform();
}

void MultiUserFeatureExtractor::ComputeFrameStatistics() {
  // Unlike the masks, the statistics cover idle users too. With user 1 tracked and user 3 not, the
  // masks show 1, and both are counted here.
  UserStatistics::UserFlags present{};
  for (const auto& [id, tracker] : m_users)
    present[id] = 1;
  m_statistics.Update(m_shared.levels, m_shared.workLevel, present);
  for (auto& [id, tracker] : m_users)
    tracker.SetUser(m_statistics[static_cast<int>(id)]);
}

void MultiUserFeatureExtractor::CopySceneAnalyzerState() {
  const int resolution = m_shared.settings.resolutions.handFilterRes;
  Rect2D users;
  // One rectangle around all users limits the edge distances: bounds from 10 to 50 and from 80 to
  // 120 give 10 to 120.
  for (const auto& [id, tracker] : m_users)
    users.Add(tracker.User().boundsPix[resolution]);
  ComputeDistanceFromEdges(m_shared.levels, resolution, users, m_shared.settings.distanceFromEdges, m_shared.edges);

  const FloorDetector& floor = m_shared.sceneAnalyzer->Floor();
  // Without a valid floor, point and normal keep their last values, so valid has to be checked
  // before they are used.
  m_shared.floor.valid = floor.IsValid();
  if (floor.IsValid()) m_shared.floor = {true, floor.Point(), floor.Normal()};
}
