/*
 * Turns each joint's votes into one position and a confidence, in an order where joints already
 * found help to weigh the votes for later ones. Votes are weighed in warped space, the strongest
 * mode is taken, and the result goes back to real space for the caller. The trails keep real
 * positions between frames because the warp may differ in each, so they are warped anew before a
 * search. Consecutive frame ids decide whether the past counts at all.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/JointSearch.h"

#include <algorithm>
#include <cmath>

#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr int FullWeight = VotingParameters::FullWeight;
constexpr int FullConfidence = LbsJointState::FullConfidence;
constexpr int FullScore = 800;               // of a mode that gives full confidence
constexpr int EnoughNearVotes = 200;         // with this many, those from afar have no weight
constexpr float MaxTrackedStepMm = 400;      // a joint that has moved farther is not expected where it was
constexpr float MaxStepInReferences = 1.5f;  // a joint that moves farther has leapt; in units of the usual motion
constexpr int ConfidenceAfterLeap = 128;

constexpr int LargestDisplacementCode = 64;
constexpr int ClosenessAtPatchQ10 = 1434;
constexpr int ClosenessLossQ10 = 1456;

// The closeness falls from 1.4 beside the patch to 0 at the largest displacement code, and counts squared.
int BaseWeight(const JointVote& vote, int slot, int nearDisplacement) {
  // A vote from beyond nearDisplacement weighs as much as one right at that limit, if it counts at
  // all. Code 4, for example, gives a closeness of 1434 - 4 * 1456 / 64 = 1343.
  const int displacement = std::min(vote.displacementCode, nearDisplacement);
  const int closenessQ10 = ClosenessAtPatchQ10 - displacement * ClosenessLossQ10 / LargestDisplacementCode;
  const int weight = closenessQ10 * closenessQ10 / FullWeight;
  return LbsSlot::IsArm(slot) ? weight * vote.matchWeightQ8 / 256 : weight;
}

// The loss is limited while it still has 64 bits, so a huge one cannot wrap around in the cast.
int WeightAfterLoss(int64_t loss, const VotingParameters::Falloff& falloff) {
  return static_cast<int>(std::max<int64_t>(FullWeight - loss, falloff.leastWeight));
}

// The weight falls in a straight line and has lost half at half the falloff distance. The sign of
// the error is dropped, so a bone too short costs as much as one too long.
int DistanceWeight(int64_t errorMm, const VotingParameters::Falloff& falloff) {
  return WeightAfterLoss(std::abs(errorMm) * FullWeight / falloff.distance, falloff);
}

int ImageWeight(const Pixel& patch, const ImagePoint& partner, int scale, const VotingParameters::Falloff& falloff) {
  const int64_t distanceQ4 = Truncate(Length(ToImagePoint(patch) - partner) * 16);
  const int lossPerPixelQ16 = (1 << 16) / falloff.distance;
  // The factors 65536 and 16, shifted by 10, leave a loss of about 1024 * scale * pixels /
  // falloff.distance.
  return WeightAfterLoss(lossPerPixelQ16 * scale * distanceQ4 >> 10, falloff);
}

// A limb runs over the silhouette, not through the air.
int DepthWeight(const Pixel& patch, const ImagePoint& partner, int slot, const SilhouetteWarp& warp) {
  // Only the point midway between patch and partner is looked at, not the whole line.
  const Pixel between = Truncate((ToImagePoint(patch) + partner) * 0.5f);
  if (warp.DepthAt(between.x, between.y) == 0) return FullWeight / 16;
  return LbsSlot::IsArm(slot) && warp.DepthAt(patch.x, patch.y) == 0 ? FullWeight / 2 : FullWeight;
}

int64_t WholeDistance(const XnPoint3D& a, const XnPoint3D& b) {
  return Truncate(Distance3(a, b));
}

// A joint that is surely found twice in a row is trusted at once. Doubt comes slowly, and goes a little faster.
int SmoothConfidence(int smoothed, int confidence, int lastConfidence) {
  // From 512, one frame without any confidence leaves 426. From 0, one sure frame gives 128 and a
  // second gives 512.
  if (confidence < FullConfidence) return (5 * smoothed + confidence) / 6;
  return lastConfidence == FullConfidence ? FullConfidence : (3 * smoothed + FullConfidence) / 4;
}

}  // namespace

// Camera and parameters are kept by reference, so they must outlive the search, and later changes
// to them take effect.
JointSearch::JointSearch(const LbsCamera& camera, const VotingParameters& parameters)
    : m_camera(camera), m_parameters(parameters) {
  m_weightedVotes.reserve(JointVotes::MaxVotes);
}

void JointSearch::FindJointModes(const Input& input, LbsJointStates& joints) {
  for (int slot = 0; slot < LbsSlot::Count; ++slot) {
    const std::optional<XnPoint3D>& last = m_memory.trails[slot].last;
    m_warped[slot] = last ? std::optional(input.warp.Transform().ToWarped(*last)) : std::nullopt;
  }
  // Store replaces the warped place of each joint in turn. A partner earlier in the order
  // therefore gives its place in this frame, a later one its place from the last search.
  for (const int slot : LbsSlot::SearchOrder)
    Store(slot, slot == LbsSlot::Neck ? FindNeck(joints) : FindJoint(slot, input), input, joints[slot]);
  // This must come before the new id is stored, since FollowsLastFrame compares with the old one.
  m_memory.lastFrameFollowed = FollowsLastFrame(input);
  m_memory.lastFrameId = input.frameId;
}

// Both shoulders must have been stored before, as their warped places are read unchecked. The
// confidence is their geometric mean, so 281 and 512 give 379, and one lost shoulder gives 0.
JointSearch::Finding JointSearch::FindNeck(const LbsJointStates& joints) const {
  const int product = joints[LbsSlot::LeftShoulder].confidence * joints[LbsSlot::RightShoulder].confidence;
  return {Midpoint(*m_warped[LbsSlot::LeftShoulder], *m_warped[LbsSlot::RightShoulder]),
          static_cast<int>(std::sqrt(product))};
}

// Votes that do not gather well are searched with the wide kernel, but earn no confidence by that.
JointSearch::Finding JointSearch::FindJoint(int slot, const Input& input) {
  WeighVotes(slot, input);
  const std::optional<VoteMode> narrow = FindMode(m_weightedVotes, ModeKernel::Narrow, m_parameters);
  // A narrow score of 440 gives 440 * 512 / 800 = 281. With no narrow mode, the position may still
  // come from the wide kernel, at confidence 0.
  const int score = narrow ? narrow->score : 0;
  if (score >= FullScore) return {narrow->position, FullConfidence};
  if (const std::optional<VoteMode> wide = FindMode(m_weightedVotes, ModeKernel::Wide, m_parameters))
    return {wide->position, score * FullConfidence / FullScore};
  // Without any mode the joint stays where it was in the frame just before, or falls back to the
  // user's center.
  return {FollowsLastFrame(input) ? *m_warped[slot] : input.warp.Transform().ToWarped(input.center), 0};
}

// A negative index means that the slot has no such partner. No partner, or one without a place
// yet, leaves the votes unchanged by that factor.
std::optional<XnPoint3D> JointSearch::PartnerOf(int slot, const PerSlot<int32_t>& partners) const {
  return partners[slot] < 0 ? std::nullopt : m_warped[partners[slot]];
}

// Where the joint was, unless it has just leapt there.
std::optional<XnPoint3D> JointSearch::Predict(int slot, const Input& input) const {
  if (!FollowsLastFrame(input)) return {};
  const Trail& trail = m_memory.trails[slot];
  // Two places exist only if the last frame also followed its predecessor, so that is tested
  // before both are read.
  if (m_memory.lastFrameFollowed && Distance3(*trail.last, *trail.beforeLast) >= MaxTrackedStepMm) return {};
  return m_warped[slot];
}

void JointSearch::WeighVotes(int slot, const Input& input) {
  const auto inImage = [&](const std::optional<XnPoint3D>& point) {
    return point ? std::optional(m_camera.converter.Project(*point)) : std::nullopt;
  };
  const std::optional<ImagePoint> imagePartner = inImage(PartnerOf(slot, m_parameters.imagePartners));
  const std::optional<XnPoint3D> bonePartner = PartnerOf(slot, m_parameters.bonePartners);
  const std::optional<ImagePoint> depthPartner =
      inImage(input.isAllInView ? PartnerOf(slot, m_parameters.depthPartners) : std::nullopt);
  const std::optional<XnPoint3D> predicted = Predict(slot, input);
  const bool farVotesCount = input.votes[slot].nearCount < EnoughNearVotes;

  m_weightedVotes.clear();
  for (const JointVote& vote : input.votes[slot].votes) {
    // With enough near votes the far ones get weight 0, but they stay in the list.
    const bool counts = farVotesCount || vote.displacementCode <= m_parameters.nearDisplacement;
    int weight = counts ? BaseWeight(vote, slot, m_parameters.nearDisplacement) : 0;
    // Factors are shares of FullWeight and multiply: two halves leave a quarter, rounded down at
    // each step.
    const auto apply = [&](int factor) { weight = weight * factor / FullWeight; };
    if (imagePartner) apply(ImageWeight(vote.patch, *imagePartner, m_camera.Scale(), m_parameters.image));
    if (bonePartner)
      apply(DistanceWeight(WholeDistance(vote.position, *bonePartner) - input.boneLengths[slot], m_parameters.bone));
    if (depthPartner) apply(DepthWeight(vote.patch, *depthPartner, slot, input.warp));
    if (predicted) apply(DistanceWeight(WholeDistance(vote.position, *predicted), m_parameters.tracking));
    m_weightedVotes.push_back({vote.position, weight});
  }
}

void JointSearch::Store(int slot, const Finding& finding, const Input& input, LbsJointState& joint) {
  XnPoint3D position = input.warp.Transform().ToReal(finding.position);
  // Written as a negation so that a depth that is not a number also ends up at the center.
  if (!(position.Z >= 1)) position = input.center;
  // The joint still holds its earlier position here, so this must precede the assignment below.
  // Joints that were stable may move any distance.
  const bool hasLeapt =
      !joint.stable && Distance3(position, joint.position) > MaxStepInReferences * input.motionReference;
  const int confidence = hasLeapt ? ConfidenceAfterLeap : finding.confidence;

  Trail& trail = m_memory.trails[slot];
  joint.position = position;
  // A leap lowers only the smoothed confidence and the trail; the caller still sees how well the
  // votes gathered.
  joint.confidence = finding.confidence;
  joint.smoothedConfidence = SmoothConfidence(joint.smoothedConfidence, confidence, trail.lastConfidence);
  trail = {position, trail.last, confidence};
  m_warped[slot] = finding.position;
}
