#include "SceneAnalysis/Segmentation/UserSegmentation.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "SceneAnalysis/Segmentation/CameraReset.h"
#include "SceneAnalysis/Segmentation/HoleFilling.h"
#include "SceneAnalysis/Segmentation/LabelGluing.h"
#include "SceneAnalysis/Segmentation/LabelPartition.h"
#include "SceneAnalysis/Segmentation/Redetection.h"
#include "SceneAnalysis/Segmentation/RegionOwner.h"
#include "SceneAnalysis/Segmentation/TouchingUsers.h"
#include "SceneAnalysis/Segmentation/UserDetection.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/OcclusionFlags.h"
#include "SceneAnalysis/Users/RobustCenter.h"
#include "SceneAnalysis/Users/TouchingPairs.h"
#include "SceneAnalysis/Users/UserExtent.h"
#include "SceneAnalysis/Users/UserUpdate.h"
#include "SensorUtilities/Frames/FrameGap.h"
#include "SensorUtilities/Frames/SensorDataStore.h"
#include "SensorUtilities/Geometry/FixedPoint.h"

namespace {

constexpr int SettledFrames = 30;                // after a reset, before there are new users
constexpr int DetectionSteps = 8;                // of DetectUsers
constexpr uint64_t LongestAbsence = 10'000'000;  // microseconds, as long as somebody may be hidden

constexpr const char* ProfileHeader =
    "UpdateFrame(Seg),  DepthForCC,  Detector.Run(Seg),  DerivateLabels,  ComputeImageDiff\t\t\t\t\t\t   ,  "
    "ComputeCC,  FindTouching,  FirstTreatment,  HandleReset,  ExcludeBgCC,  LabelPartition1,  "
    "LabelPartition2\t\t\t\t\t\t   ,  "
    "MergeResetCC,  LabelGluing(1),  RedetectByBG,  RedetectSamePlace,  LabelGluing(2)\t\t\t\t\t\t   ,  "
    "DetectionBysuspects,  DetectionByBg,  LabelGluing(3),  FillHoles,  UpdateUsers,  RemapLabels,  "
    "UpdateUsersFG\t\t\t\t\t\t   ,  remapTouching,  Feedback(Seg),  Total";

// Turns the room until the floor is level.
void LevelRoom(const FloorDetector& floor, RoomProjection& room) {
  if (!floor.IsValid()) return;
  const XnVector3D& normal = floor.Normal();
  const float length = std::sqrt(normal.Y * normal.Y + normal.Z * normal.Z);
  room.SetTilt(ToFixedPoint(normal.Y / length, RoomProjection::TiltBits),
               ToFixedPoint(normal.Z / length, RoomProjection::TiltBits));
}

// Whoever walked on may be behind somebody at first.
void FollowGap(uint64_t newGap, SegmentationFrame& frame) {
  constexpr int UpdatesToShow = 30;
  if (newGap != 0) {
    frame.gap = newGap;
    frame.updatesSinceGap = 0;
  } else if (frame.gap != 0 && ++frame.updatesSinceGap > UpdatesToShow) {
    frame.gap = 0;
  }
}

// What shows less height than this (mm) after a long gap is something that the user left behind. But of somebody at a
// desk or close to the camera little showed before the gap, too. Half of that is enough: he may have had his hands up.
int MinHeightAfterGap(const SceneUser& user, const SceneUsers& users, const RoomProjection& room) {
  // Somebody whom he touched may have had all of his pixels.
  const SceneUser& seen = user.area < HiddenArea ? users[user.takenOverBy] : user;
  if (seen.area < HiddenArea) return MinPersonHeight;  // he was hidden
  const int heightBefore = room.Length(seen.box.maxY - seen.box.minY, seen.box.maxZ);
  return std::min(heightBefore / 2, MinPersonHeight);
}

// After a long gap nobody can tell whether these are still the same people. Whoever is there stays a user, but with the
// record of somebody new.
void ForgetUsers(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                 const ContactMatrix& contacts) {
  for (SceneUser& user : users) {
    if (!user.alive) continue;
    user.ccs.RemoveIf([&](int label) { return components[label].userId != user.id; });
    if (const auto body = user.ccs; !body.Empty()) {
      const int minHeight = MinHeightAfterGap(user, users, frame.room);
      user.InitFromBox(BoundsOf(user, components), user.id, frame.room);
      user.ccs = body;
      if (user.height < minHeight) users.Kill(user, components);
    } else if (contacts[user.takenOverBy][user.id] > TouchingArea) {
      user.Reset(user.id);
      user.isNew = false;  // else he would have to have components of his own
    } else {
      users.Kill(user, components);
    }
  }
}

// Lets the background learn what the steps before found to be a part of it.
void FeedBackground(const SegmentationFrame& frame, ComponentTable& components) {
  for (int label = 1; label <= components.Count(); ++label) {
    Component& component = components[label];
    if (!component.m_feedbackToBg || component.userId != 0) continue;
    component.isFg = false;
    frame.background->Learn(frame.labels, label, ToRect(component.bounds));
    frame.background->AddLearnedArea(component.area);
  }
}

// From component numbers to user ids.
void RemapLabels(const SegmentationFrame& frame, const ComponentTable& components, const SceneUsers& users) {
  std::array<uint16_t, ComponentTable::Capacity> ids{};
  for (int label = 1; label <= components.Count(); ++label) {
    const int id = components[label].userId;
    ids[label] = static_cast<uint16_t>(users[id].alive ? id : 0);
  }
  for (int i = 0; i < frame.labels.Count(); ++i) {
    uint16_t& label = frame.labels[i];
    label = label < ComponentTable::Capacity ? ids[label] : uint16_t{0};
  }
}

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
  m_profile.Run([&] { UpdateFrame(shadow, floor, background); });

  // Which pixels hang together, and whose they are.
  m_labelling.LabelFrame(m_frame, m_profile);
  m_profile.Run([&] {
    m_labelling.MeasureComponents(m_frame, m_components);
    m_users.AssignComponentsByOverlap(m_components);
  });
  ContactMatrix contacts = m_profile.Run(FindTouching, m_components, m_users, m_touchingPairs);
  m_profile.Run(FirstTreatment, m_components, m_users, contacts);
  m_profile.Run(HandleReset, m_frame, m_components, m_users);

  // What is no part of them.
  m_profile.Run(ExcludeBgCC, m_components, m_users, m_touchingPairs);
  m_profile.Run(LabelPartition1, m_frame, m_components, m_users, contacts);
  m_profile.Run(LabelPartition2, m_frame, m_components, m_users, contacts);
  m_profile.Run(FeedBackground, m_frame, m_components);

  // Who is new or back. While the camera may be moving, everything looks new.
  if (background.FramesSinceReset() >= SettledFrames && !background.MotionDetected() && !background.MotionSuspected())
    DetectUsers(motion, points);
  else
    m_profile.Skip(DetectionSteps);
  m_profile.Run(FillHoles, m_frame, m_components, m_users);
  // Only now, since the steps before find people by where they were.
  if (m_frame.updatesSinceGap == 0 && m_frame.gap > LongestAbsence)
    ForgetUsers(m_frame, m_components, m_users, contacts);

  m_usersBox = m_profile.Run(UpdateUserRecords, m_frame, m_components, m_users, contacts, m_touchingPairs);
  m_profile.Run(RemapLabels, m_frame, m_components, m_users);

  // From here on the labels are user ids.
  m_profile.Run(UpdateRobustCenters, m_frame, m_users, m_histograms);
  m_profile.Run(CheckReferenceBoxes, m_frame, m_users);
  m_profile.Run(RemapTouching, m_frame, m_users, m_touchingPairs);
  m_profile.Run([&] { background.AgeBackground(m_frame.labels); });
  m_profile.EndRow();
}

void UserSegmentation::UpdateFrame(ConstMap shadow, const FloorDetector& floor, Farfield& background) {
  SensorDataStore& store = SensorDataStore::Instance();
  m_frame.frameId = store.FrameId();
  m_frame.depth = store.GetDepthLevel(m_nResolution);
  m_frame.previousDepth = store.GetDepthLevel(m_nResolution, 1);
  FollowGap(GapBetween(std::exchange(m_nTimestamp, store.Timestamp()), store.Timestamp()), m_frame);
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
  LevelRoom(floor, m_frame.room);

  if (background.BackgroundReset())
    for (SceneUser& user : m_users) {
      user.referenceLost = false;
      user.referenceBox = user.box;
    }
}

void UserSegmentation::DetectUsers(const MotionDetector& motion, const ScenePoints& points) {
  const auto glueAgainIf = [&](bool hasChanged) {
    if (hasChanged) LabelGluing(m_frame, m_components, m_users);
  };
  m_profile.Run(LabelGluing, m_frame, m_components, m_users);

  PerUser<bool> redetected{};
  // First, since the next step takes whoever shows behind somebody for the user whom that one hid. After a gap it may
  // be that one himself, who has stepped back.
  bool foundAgain = RedetectAfterGap(m_frame, m_components, m_users);
  foundAgain |= m_profile.Run(RedetectByBG, m_frame, m_components, m_users, redetected);
  foundAgain |= m_profile.Run(RedetectSamePlace, m_frame, m_components, m_users, redetected);
  m_profile.Run(glueAgainIf, foundAgain);

  bool isNew = m_profile.Run(DetectBySuspects, m_frame, m_components, m_users, motion.Suspects());
  isNew |= m_profile.Run(DetectByBg, m_frame, m_components, m_users);
  m_profile.Run(DetectAtScenePoints, m_frame, m_components, m_users, points);
  m_profile.Run(glueAgainIf, isNew);
}
