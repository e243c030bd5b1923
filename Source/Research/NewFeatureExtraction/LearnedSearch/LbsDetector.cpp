/*
 * Runs the search for one user's joints frame by frame. One Update picks the maps of the model's
 * resolution and hands them to the other, which finds patches, lets their neighbours vote, seeks
 * the joints among the votes, checks them, measures the body and smooths. Scale, search and
 * smoothing carry what they learned into the next frame; a failed step goes through Fail, which
 * drops it. Callers get a reference to the one result, which the next update changes.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsDetector.h"

namespace {

constexpr int VoteThreshold = 150;  // the smoothed confidence above which a joint counts as found

// PublishJoints leaves a joint that is not listed here as it is in the result.
constexpr std::pair<Joint::Index, LbsSlot::Index> SlotsOfJoints[] = {
    {Joint::Head, LbsSlot::Head},
    {Joint::Neck, LbsSlot::Neck},
    {Joint::LeftShoulder, LbsSlot::LeftShoulder},
    {Joint::LeftElbow, LbsSlot::LeftElbow},
    {Joint::LeftHand, LbsSlot::LeftHand},
    {Joint::LeftHip, LbsSlot::LeftHip},
    {Joint::LeftKnee, LbsSlot::LeftKnee},
    {Joint::LeftFoot, LbsSlot::LeftFoot},
    {Joint::RightShoulder, LbsSlot::RightShoulder},
    {Joint::RightElbow, LbsSlot::RightElbow},
    {Joint::RightHand, LbsSlot::RightHand},
    {Joint::RightHip, LbsSlot::RightHip},
    {Joint::RightKnee, LbsSlot::RightKnee},
    {Joint::RightFoot, LbsSlot::RightFoot},
};

}  // namespace

LbsDetector::LbsDetector(LbsModel& model, bool useSSE)
    : m_model(model),
      m_patchFinder(model.Camera(), model.Parameters().descriptor, model.PatchLimit(), useSSE),
      m_search(model.Camera(), model.Parameters().voting),
      m_scale(model.Parameters(), model.Resolution()) {}

const LbsResult& LbsDetector::Update(const TrackerFrame& frame) {
  const int resolution = m_model.Resolution();
  // Whole-number division: 2 at 320x240, 1 at 160x120 and 0 at 80x60, which the check below turns
  // into a failure.
  const int boxScale = ResolutionWidths[resolution] / ResolutionWidths[QQVGA];
  const Rect2D& box = frame.user.boundsPix[QQVGA];
  SensorDataStore& store = frame.store;
  if (boxScale == 0 || box.IsEmpty() || resolution > store.AnalysisResolution()) return Fail();

  // The level has to be there before its maps are fetched below.
  store.EnsureAnalysisLevel(resolution);
  return Update({.frameId = frame.id,
                 .depth = store.GetDepthLevel(resolution),
                 .shift = store.GetShiftLevel(resolution),
                 .labels = frame.sceneLabels.GetLevel(resolution),
                 .validBox = store.GetResolutionEntry(resolution),
                 .userId = frame.user.id,
                 .box = {box.minX * boxScale, box.minY * boxScale, box.maxX * boxScale, box.maxY * boxScale},
                 .center = frame.user.com});
}

const LbsResult& LbsDetector::Update(const LbsInput& input) {
  // The first test asks whether there was a user at all, so an id of 0 counts as one, too.
  if (m_lastUserId && m_lastUserId != input.userId) Reset();
  m_lastUserId = input.userId;

  if (!m_patchFinder.Update(input, m_scale.Factor(), m_model.Random(), m_result.contours)) return Fail();
  if (!FindJoints(input)) return Fail();
  CheckJointsOnUser(input, m_patchFinder.Region(), m_model.Camera(), m_joints);
  // Takes the joints before SmoothJointHistory moves them. What it learns reaches the patches and
  // the search in the next frame, as both have run by now.
  if (!m_scale.EstimateBodyScale(m_joints, Truncate(input.center.Z), input.frameId)) return Fail();
  m_smoothing.SmoothJointHistory(m_joints);
  // This leaves m_joints as it is; the followed positions stay in m_smoothing, where PublishJoints
  // gets them.
  m_smoothing.SmoothJointMotion(m_joints, input, m_model.Camera());

  PublishJoints();
  m_result.sizes = m_scale.Sizes();
  m_result.valid = true;
  return m_result;
}

// The votes need no clearing here, since CastVotes empties them first.
void LbsDetector::Reset() {
  m_lastUserId.reset();
  m_search.Reset();
  m_joints = {};
  m_scale.Reset();
  m_smoothing = {};
  m_result.sizes.fixed = false;
}

bool LbsDetector::FindJoints(const LbsInput& input) {
  if (!m_model.FindNeighbours(m_patchFinder.Descriptors(), m_neighbours)) return false;
  CastVotes(m_patchFinder.Patches(), m_neighbours, m_model, m_votes);
  m_search.FindJointModes({.frameId = input.frameId,
                           .center = input.center,
                           .votes = m_votes,
                           .warp = m_patchFinder.Warp(),
                           .isAllInView = m_patchFinder.Region().IsAllClear(),
                           .boneLengths = m_scale.ExpectedBoneLengths(),
                           .motionReference = m_scale.MotionReference()},
                          m_joints);
  return true;
}

void LbsDetector::PublishJoints() {
  for (const auto& [joint, slot] : SlotsOfJoints) {
    // Exactly 150 is not enough. The position is published in either case, so a reader has to look
    // at the confidence.
    const bool isFound = m_joints[slot].smoothedConfidence > VoteThreshold && !m_joints[slot].rejected;
    m_result.joints[joint] = {m_smoothing.Smoothed(slot), isFound ? 1.0f : 0.0f};
  }
}

// The joints of the last good frame stay in the result, so valid has to be read before them.
const LbsResult& LbsDetector::Fail() {
  Reset();
  m_result.valid = false;
  return m_result;
}
