/*
 * Keeps the list of users in step with the scene analyzer, drives a tracker for each and tells the
 * application who comes, goes or hides. ProcessFrame runs the steps of a frame in a fixed order:
 * depth data, scene analyzer, depth size, users, trackers, poses. The people come from the
 * SceneAnalyzer behind the scene node, whose address is read anew for each frame; m_users mirrors
 * them, and m_trackers holds a FeatureExtractor under the same id. Tracker reports return through
 * OnEvent, which passes on those for listed users.
 */
#include "UlvBody/UlvSkeletonGenerator.h"

#include <algorithm>
#include <utility>

#include "NodeUtilities/ExportedNode.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Reports/SensorError.h"

namespace {

// The values of the property "SkeletonHeuristics".
constexpr XnUInt64 HeuristicsOff = 0, HeuristicsOn = 255;
// The values of the property "SkeletonTrackerType".
constexpr XnUInt64 TrackedByModel = 0, TrackedByLearnedSearch = 1, NotTracked = 254, NoSuchUser = 255;

// Users and their centers are found in smaller frames too, skeletons not.
bool IsTooSmall(XnUInt32 width) {
  return width < static_cast<XnUInt32>(ResolutionWidths[FeatureExtractor::FinestResolution]);
}

}  // namespace

// Members are set in the order of their declaration, so m_scene must stand before
// m_pSceneAnalyzer, which ReadSceneAnalyzer gets from it. A scene node without that property makes
// the constructor throw.
UlvSkeletonGenerator::UlvSkeletonGenerator(const xn::DepthGenerator& depth, const xn::SceneAnalyzer& scene,
                                           const XnChar* configurationDir)
    : DepthDrivenNode(Name, depth), m_scene(scene), m_pSceneAnalyzer(&ReadSceneAnalyzer()), m_viewPoint(depth, scene) {
  m_users.reserve(MaxUsers);
  const std::string path = FindConfigFile(Name, configurationDir, "FeatureExtraction.ini");
  m_trackers.Init(m_depth, *m_pSceneAnalyzer, configurationDir ? configurationDir : "");
  m_trackers.LoadConfig(path);
  m_trackers.Events().AddListener(this);
  m_trackers.InitLbs();
}

// The address travels as an integer property, so both nodes have to live in the same process. It
// holds until the scene node makes a new analyzer, hence the new reading in FollowSceneAnalyzer.
SceneAnalyzer& UlvSkeletonGenerator::ReadSceneAnalyzer() const {
  XnUInt64 address = 0;
  if (m_scene.GetIntProperty("SceneAnalyzer", address) != XN_STATUS_OK || address == 0)
    throw SensorError("The scene node has no property \"SceneAnalyzer\"");
  return *reinterpret_cast<SceneAnalyzer*>(address);
}

XnBool UlvSkeletonGenerator::IsCapabilitySupported(const XnChar* name) {
  return name == std::string_view(XN_CAPABILITY_SKELETON) || name == std::string_view(XN_CAPABILITY_POSE_DETECTION) ||
         name == std::string_view(XN_CAPABILITY_ALTERNATIVE_VIEW_POINT);
}

XnStatus UlvSkeletonGenerator::SetIntProperty(const XnChar* name, XnUInt64 value) {
  const ModuleLock lock;
  if (name == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  if (name == std::string_view("SkeletonFixedLength")) {
    if (m_bStartedOnce) {
      LogLine(Name, XN_LOG_WARNING) << "Can't change fixed length after start";
      return XN_STATUS_ERROR;
    }
    ModuleOutputSettings().UseFixedLengthSkeleton = static_cast<XnUInt32>(value) != 0;
    return XN_STATUS_OK;
  }
  if (name == std::string_view("SkeletonHeuristics")) {
    if (value != HeuristicsOff && value != HeuristicsOn) {
      LogLine(Name, XN_LOG_WARNING) << "Skeleton hueristics: Unknown mode " << value;
      return XN_STATUS_ERROR;
    }
    ModuleOutputSettings().UseSkeletonPostProcessing = value == HeuristicsOn;
    return XN_STATUS_OK;
  }
  return XN_STATUS_ERROR;
}

XnStatus UlvSkeletonGenerator::GetIntProperty(const XnChar* name, XnUInt64& value) const {
  const ModuleLock lock;
  if (name == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  if (name == std::string_view("SkeletonFixedLength"))
    value = ModuleOutputSettings().UseFixedLengthSkeleton;
  else if (name == std::string_view("SkeletonHeuristics"))
    value = ModuleOutputSettings().UseSkeletonPostProcessing ? HeuristicsOn : HeuristicsOff;
  else if (name == std::string_view("MultiUserFeatureExtractor"))
    value = reinterpret_cast<XnUInt64>(&m_trackers);
  else if (name == std::string_view("SkeletonTrackerType"))
    value = GetTrackerType(static_cast<XnUserID>(value));  // the caller has put the user there
  else
    return XN_STATUS_ERROR;
  return XN_STATUS_OK;
}

// The answer for "SkeletonTrackerType": 255 without a tracker, 254 in a mode other than Tracking,
// else 1 in LBS mode and 0 outside it.
XnUInt64 UlvSkeletonGenerator::GetTrackerType(XnUserID user) const {
  const FeatureExtractor* tracker = m_trackers.FindUser(user);
  if (!tracker) return NoSuchUser;
  if (tracker->GetMode() != FeatureExtractor::Mode::Tracking) return NotTracked;
  return tracker->IsInLbsMode() ? TrackedByLearnedSearch : TrackedByModel;
}

XnStatus UlvSkeletonGenerator::StartGenerating() {
  const ModuleLock lock;
  m_bGenerating = true;
  // Makes SetIntProperty refuse "SkeletonFixedLength" from now on.
  m_bStartedOnce = true;
  return XN_STATUS_OK;
}

XnUInt16 UlvSkeletonGenerator::GetNumberOfUsers() {
  const ModuleLock lock;
  return static_cast<XnUInt16>(m_users.size());
}

XnStatus UlvSkeletonGenerator::GetUsers(XnUserID* users, XnUInt16& count) {
  const ModuleLock lock;
  // count brings the room in users and takes back the number written: with 6 users, room for 4
  // gives 4 and room for 10 gives 6.
  count = std::min(count, GetNumberOfUsers());
  for (int i = 0; i < count; ++i)
    users[i] = m_users[i].id;
  return XN_STATUS_OK;
}

XnStatus UlvSkeletonGenerator::GetCoM(XnUserID user, XnPoint3D& com) {
  const ModuleLock lock;
  const FeatureExtractor* tracker = m_trackers.FindUser(user);
  if (!tracker) return XN_STATUS_ERROR;
  com = tracker->User().com;
  return XN_STATUS_OK;
}

// The labels cover the whole scene, whichever user is asked for; the caller picks his pixels by
// the id.
XnStatus UlvSkeletonGenerator::GetUserPixels(XnUserID, XnSceneMetaData* labels) {
  xnGetSceneMetaData(m_scene.GetHandle(), labels);
  return XN_STATUS_OK;
}

void UlvSkeletonGenerator::ProcessFrame(const xn::DepthMetaData& frame) {
  m_nFrameTime = frame.Timestamp();
  SensorDataStore& store = SensorDataStore::Instance();
  store.RequireServes(m_depth);
  store.Update();
  const SensorDataStore::Hold hold;  // a handler that updates the context moves the depth node on

  FollowSceneAnalyzer();
  FollowDepthMode(frame);
  // Users come before trackers, so that a newcomer's tracker already works on this frame, and
  // poses last, as they are judged by the joints just found.
  UpdateUsers();
  m_trackers.Update();
  UpdatePoses();
}

// A scene node that starts over makes a new analyzer, whose user ids stand for other people. This node may have been
// stopped at that moment.
void UlvSkeletonGenerator::FollowSceneAnalyzer() {
  SceneAnalyzer* analyzer = &ReadSceneAnalyzer();
  if (analyzer == m_pSceneAnalyzer && !m_bRewound) return;
  m_pSceneAnalyzer = analyzer;
  m_bRewound = false;
  while (!m_users.empty())
    LoseUser(m_users.front().id);
  m_trackers.RemoveAllUsers();
  m_trackers.SetSceneAnalyzer(*analyzer);
}

void UlvSkeletonGenerator::FollowDepthMode(const xn::DepthMetaData& frame) {
  // Resets on the change alone: of frames large, small, small the first small one resets the users
  // and the next does nothing.
  const bool wereTooSmall = std::exchange(m_bFramesTooSmall, IsTooSmall(frame.XRes()));
  if (!m_bFramesTooSmall || wereTooSmall) return;
  for (const User& user : m_users)
    Reset(user.id);
}

bool UlvSkeletonGenerator::CheckDepthMode(const char* request) const {
  XnMapOutputMode mode{};
  m_depth.GetMapOutputMode(mode);
  // Both are asked, since the mode may have changed after the last frame was processed.
  if (!m_bFramesTooSmall && !IsTooSmall(mode.nXRes)) return true;
  LogLine(Name, XN_LOG_WARNING) << request << ": Skeletons need depth frames of 320x240 or more";
  return false;
}

void UlvSkeletonGenerator::UpdateUsers() {
  const UserSegmentation& scene = m_pSceneAnalyzer->Users();
  for (XnUserID id = 1; id <= MaxUsers; ++id) {
    const SceneUser& record = scene.GetUser(static_cast<int>(id));
    if (!record.alive) continue;
    // While this node was stopped, the id of somebody who left may have become another person's.
    const auto isSomebodyElse = [&](const User& user) { return user.id == id && user.person != record.person; };
    if (std::ranges::any_of(m_users, isSomebodyElse)) LoseUser(id);
    if (!IsListed(id)) AddUser(record);
    WatchSides(*std::ranges::find(m_users, id, &User::id), record);
  }
  // i stays where it is after a loss, because the next user moves into the gap.
  for (std::size_t i = 0; i < m_users.size();) {
    if (scene.GetUser(static_cast<int>(m_users[i].id)).alive)
      ++i;
    else
      LoseUser(m_users[i].id);
  }
}

bool UlvSkeletonGenerator::IsListed(XnUserID user) const {
  return std::ranges::count(m_users, user, &User::id) > 0;
}

void UlvSkeletonGenerator::AddUser(const SceneUser& record) {
  const XnUserID user = static_cast<XnUserID>(record.id);
  // The tracker comes first: PlaceUser writes into it, and a handler of the new user event may ask
  // for him at once.
  m_trackers.AddUser(user);
  m_users.push_back({user, record.person});
  PlaceUser(record);
  m_newAndLostUserEvents.RaiseStart(user);
}

// Whoever comes is somewhere already in the event, though his tracker sees the frame only after it.
void UlvSkeletonGenerator::PlaceUser(const SceneUser& record) {
  FeatureExtractor& tracker = *m_trackers.FindUser(static_cast<XnUserID>(record.id));
  const SceneUser::Point& center = record.Center();
  // Starts from the tracker's own record, so that only the center changes when it is written back.
  UserInfo info = tracker.User();
  info.com = {static_cast<XnFloat>(center.x), static_cast<XnFloat>(center.y), static_cast<XnFloat>(center.z)};
  tracker.SetUser(info);
}

// Leaving needs both signs: an occlusionTime above 0 and a cut at a side. Once out, a user who is
// still occluded with a time above 0 stays out even if no side cuts him off any more; a time of 0
// and no cut bring him back.
void UlvSkeletonGenerator::WatchSides(User& user, const SceneUser& record) {
  const bool isCutOff = record.occludedByLeftSide || record.occludedByRightSide;
  const bool isHidden = record.occlusionTime > 0;
  // A child who comes in where an adult left gets the adult's record, whose height never shrinks. Too little shows of
  // the child for that height, so he counts as occluded for good.
  if (user.hasExited && (!record.occluded || (!isHidden && !isCutOff))) {
    user.hasExited = false;
    // His center is set first, so a handler of the event finds him where he came in.
    PlaceUser(record);
    m_userReEnterEvent.Raise(user.id);
  } else if (!user.hasExited && isHidden && isCutOff) {
    user.hasExited = true;
    m_userExitEvent.Raise(user.id);
  }
}

// The order matters: IsCalibrating needs the tracker that RemoveUser takes away, and the lost user
// event goes out last, when he is neither tracked nor listed. The id comes by value, since callers
// pass it from the very entry erased here.
void UlvSkeletonGenerator::LoseUser(XnUserID user) {
  StopPoseDetection(user);
  const bool wasCalibrating = IsCalibrating(user);
  m_trackers.RemoveUser(user);
  m_users.erase(std::ranges::find(m_users, user, &User::id));
  if (wasCalibrating) OnCalibrationComplete(user, XN_CALIBRATION_STATUS_NO_USER);
  m_newAndLostUserEvents.RaiseEnd(user);
}

void UlvSkeletonGenerator::OnEvent(const FeatureExtractorEventData& event) {
  // During AddUser this drops reports of the new tracker until the entry is in m_users.
  if (!IsListed(event.user)) return;
  using enum FeatureExtractorEventKind;
  switch (event.kind) {
    // The application hears of users from AddUser and LoseUser, so passing these on would tell it
    // twice.
    case UserAdded:
    case UserRemoved:
      break;
    case CalibrationStarted:
      OnCalibrationStarted(event.user);
      break;
    case CalibrationInProgress:
      OnCalibrationInProgress(event.user, event.failureBits);
      break;
    case CalibrationEnded:
      OnCalibrationEnded(event.user, event.success, event.failureBits);
      break;
    case PoseDetected:
      OnCalibrationPoseDetected(event.user);
      break;
    case PoseInProgress:
      OnCalibrationPoseInProgress(event.user, event.failureBits);
      break;
    case OutOfPose:
      OnCalibrationPoseLeft(event.user);
      break;
  }
}
