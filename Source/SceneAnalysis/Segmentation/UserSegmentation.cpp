#include "SceneAnalysis/Segmentation/UserSegmentation.h"

#include <cmath>

#include "SceneAnalysis/Segmentation/HoleFilling.h"
#include "SceneAnalysis/Segmentation/LabelGluing.h"
#include "SceneAnalysis/Segmentation/LabelPartition.h"
#include "SceneAnalysis/Segmentation/Redetection.h"
#include "SceneAnalysis/Segmentation/TouchingUsers.h"
#include "SceneAnalysis/Segmentation/UserDetection.h"
#include "SceneAnalysis/Users/OcclusionFlags.h"
#include "SceneAnalysis/Users/TouchingPairs.h"
#include "SceneAnalysis/Users/UserUpdate.h"
#include "SensorUtilities/Frames/SensorDataStore.h"

namespace {

constexpr int SettledFrames = 30;  // after a reset, before there are new users

constexpr const char* ProfileHeader =
    "UpdateFrame(Seg),  DepthForCC,  Detector.Run(Seg),  DerivateLabels,  ComputeImageDiff\t\t\t\t\t\t   ,  "
    "ComputeCC,  FindTouching,  FirstTreatment,  HandleReset,  ExcludeBgCC,  LabelPartition1,  "
    "LabelPartition2\t\t\t\t\t\t   ,  "
    "MergeResetCC,  LabelGluing(1),  RedetectByBG,  RedetectSamePlace,  LabelGluing(2)\t\t\t\t\t\t   ,  "
    "DetectionBysuspects,  DetectionByBg,  LabelGluing(3),  FillHoles,  UpdateUsers,  RemapLabels,  "
    "UpdateUsersFG\t\t\t\t\t\t   ,  remapTouching,  Feedback(Seg),  Total";

}  // namespace

void UserSegmentation::Init(int resolution, bool useSSE) {
  m_nResolution = resolution;
  m_bUseSSE = useSSE;
  for (LabelPyramid& labels : m_labelPyramids) {
    labels.SetNativeLevel(resolution);
    labels.BeginFill();
    labels.EndFill();
  }
  m_edges.Assign(ResolutionHeights[resolution], ResolutionWidths[resolution], 0);
}

void UserSegmentation::OpenProfile(const std::string& path) {
  m_profile.Open(path, ProfileHeader);
}

void UserSegmentation::Update(ConstMap shadow, const MotionDetector& motion, const FloorDetector& floor,
                              Farfield& background, const ScenePoints& points) {
  m_profile.BeginRow();
  UpdateFrame(shadow, floor, background);
  m_profile.Lap();

  m_labelling.LabelFrame(m_frame, m_profile);
  m_labelling.MeasureComponents(m_frame, m_components, m_users);
  m_profile.Lap();

  ContactMatrix contacts = FindTouching(m_components, m_users, m_touchingPairs);
  m_profile.Lap();
  FirstTreatment(m_components, m_users, contacts);
  m_profile.Lap();
  HandleReset(m_frame, m_components, m_users);
  m_profile.Lap();
  ExcludeBgCC(m_components, m_users, m_touchingPairs);
  m_profile.Lap();
  LabelPartition1(m_frame, m_components, m_users, contacts);
  m_profile.Lap();
  LabelPartition2(m_frame, m_components, m_users, contacts);
  m_profile.Lap();
  FeedBackground();
  m_profile.Lap();

  // While the camera may be moving, everything looks new.
  if (background.FramesSinceReset() >= SettledFrames && !background.MotionDetected() && !background.MotionSuspected())
    DetectUsers(motion, points);
  else
    m_profile.Skip(8);
  FillHoles(m_frame, m_components, m_users);
  m_profile.Lap();

  m_usersBox = UpdateUserRecords(m_frame, m_components, m_users, contacts, m_touchingPairs);
  m_profile.Lap();
  RemapLabels();
  m_profile.Lap();
  UpdateRobustCenters(m_frame, m_users, m_histograms);
  m_profile.Lap();
  CheckReferenceBoxes(m_frame, m_users);
  m_profile.Lap();
  RemapTouching(m_frame, m_users, m_touchingPairs);
  m_profile.Lap();
  background.AgeBackground(m_frame.labels);
  m_profile.Lap();
  m_profile.EndRow();
}

void UserSegmentation::UpdateFrame(ConstMap shadow, const FloorDetector& floor, Farfield& background) {
  SensorDataStore& store = SensorDataStore::Instance();
  m_frame.frameId = store.FrameId();
  m_frame.depth = store.GetDepthLevel(m_nResolution);
  m_frame.previousDepth = store.GetDepthLevel(m_nResolution, 1);
  m_frame.shift = store.GetShiftLevel(m_nResolution);
  m_frame.shadow = shadow;
  m_frame.width = m_frame.depth.Width();
  m_frame.height = m_frame.depth.Height();
  m_frame.activeArea = store.GetResolutionEntry(m_nResolution);
  m_frame.useSSE = m_bUseSSE;
  m_frame.isMirrored = store.IsMirrored();

  m_frame.previousLabels = CurrentLabels().GetLevel(m_nResolution);
  m_nCurrentLabels = 1 - m_nCurrentLabels;
  xn::SceneMetaData& labels = CurrentLabels().BeginFill();
  m_frame.labels = {labels.WritableData(), m_frame.width, m_frame.height};
  CurrentLabels().EndFill();
  m_frame.edges = m_edges;

  m_frame.background = &background;
  m_frame.floor = &floor;
  m_frame.room = RoomProjection(store.Converter(m_nResolution));
  m_frame.tables = &store.Tables();
  LevelRoom();

  if (background.BackgroundReset())
    for (SceneUser& user : m_users) {
      user.referenceLost = false;
      user.referenceBox = user.box;
    }
}

// Turns the room until the floor is level.
void UserSegmentation::LevelRoom() {
  if (!m_frame.floor->IsValid()) return;
  const XnVector3D& normal = m_frame.floor->Normal();
  const float length = std::sqrt(normal.Y * normal.Y + normal.Z * normal.Z);
  const auto toQ10 = [&](float part) { return static_cast<int>(std::floor(part / length * 1024 + 0.5f)); };
  m_frame.room.SetTilt(toQ10(normal.Y), toQ10(normal.Z));
}

void UserSegmentation::FeedBackground() {
  for (int label = 1; label <= m_components.Count(); ++label) {
    Component& c = m_components[label];
    if (!c.m_feedbackToBg || c.userId != 0) continue;
    c.isFg = false;
    m_frame.background->Learn(m_frame.labels, label, ToRect(c.bounds));
    m_frame.background->AddLearnedArea(c.area);
  }
}

void UserSegmentation::DetectUsers(const MotionDetector& motion, const ScenePoints& points) {
  LabelGluing(m_frame, m_components, m_users);
  m_profile.Lap();

  PerUser<bool> redetected{};
  bool foundAgain = RedetectByBG(m_frame, m_components, m_users, redetected);
  m_profile.Lap();
  foundAgain |= RedetectSamePlace(m_frame, m_components, m_users, redetected);
  m_profile.Lap();
  if (foundAgain) LabelGluing(m_frame, m_components, m_users);
  m_profile.Lap();

  bool isNew = DetectBySuspects(m_frame, m_components, m_users, motion.Suspects());
  m_profile.Lap();
  isNew |= DetectByBg(m_frame, m_components, m_users);
  m_profile.Lap();
  DetectAtScenePoints(m_frame, m_components, m_users, points);
  m_profile.Lap();
  if (isNew) LabelGluing(m_frame, m_components, m_users);
  m_profile.Lap();
}

// From component numbers to user ids.
void UserSegmentation::RemapLabels() {
  std::array<uint16_t, ComponentTable::Capacity> ids{};
  for (int label = 1; label <= m_components.Count(); ++label) {
    const int id = m_components[label].userId;
    ids[label] = static_cast<uint16_t>(m_users[id].alive ? id : 0);
  }
  for (int i = 0; i < m_frame.labels.Count(); ++i) {
    uint16_t& label = m_frame.labels[i];
    label = label < ComponentTable::Capacity ? ids[label] : uint16_t{0};
  }
}
