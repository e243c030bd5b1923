#include "Research/NewFeatureExtraction/LearnedSearch/BodyScale.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "SensorUtilities/Geometry/Vector3.h"

namespace {

using enum LbsSlot::Index;

// One in so many frames, a length or height that does not suit the earlier ones is accepted all the same.
constexpr int BoneOutlierPeriod = 6;
constexpr int HeightOutlierPeriod = 5;

constexpr float MinHeightMm = 700;
constexpr float MaxHeightMm = 2500;
constexpr float TrendStepMm = 1;        // a smaller change of the arm height is none
constexpr float MaxSteadyTrend = 0.3f;  // the share of frames by which rises may outnumber falls, or falls rises

// A bone is steady while its deviation is below this share of its mean. Joints lie less exactly at 160x120.
constexpr float MaxDeviation = 0.1f;
constexpr float MaxDeviationAtQqvga = 0.13f;
constexpr float MaxForearmDeviation = 0.15f;
constexpr float MaxForearmDeviationAtQqvga = 0.195f;

// The forearm that goes with the other bones, and how far a plausible one may be from that.
constexpr float ForearmPerUpperArm = 0.8235294f;
constexpr float ForearmPerShoulderLine = 0.7629427f;
constexpr float MinForearmShare = 0.6f;
constexpr float MaxForearmShare = 1.4f;

constexpr float TorsoStretchByRaisedArm = 0.12f;  // the share by which a level upper arm lengthens the torso's side

// Proportions. The first three give the height while it is being learnt, the last two the one that is reported.
constexpr float ArmHeightPerArmBone = 5.4f;
constexpr float HeightPerArmHeight = 1.242f;
constexpr float HeightPerLegHeight = 2.162f;  // which is a torso side and an upper leg
constexpr float HeightPerLongerArmBone = 6.45f;
constexpr float HeightPerTorsoAndThigh = 2.01f;

constexpr float MotionPerHeight = 0.015f;    // what a joint may move in a frame, beside an arm bone's length
constexpr float ExpectedBoneStretch = 1.1f;  // the search expects bones longer than they were measured

// The limits of the pose in which the scale may be fixed, in the warped world.
constexpr float MaxLeanMm = 150;     // in depth, from the torso's middle to a shoulder or hip
constexpr float MaxTurnMm = 120;     // in depth, from the middle between the shoulders, or the hips, to one of them
constexpr float MinElbowOutMm = 40;  // sideways from the shoulder
constexpr float MinHandOutMm = 60;   // sideways from the hip; not asked of a raised hand
constexpr float MinHandUpMm = 20;    // above the shoulder, of a raised hand

// The scale is fixed only for a user who is farther away than this and whose heights by arms and by body agree.
constexpr int MinFixingDepthMm = 1300;
constexpr double MaxHeightDisagreement = 0.03;  // share of the height
// After so many frames with both arms on the user, it is fixed without heights that agree, or without steady bones.
constexpr int FramesToAgree = 300;
constexpr int FramesToSteady = 600;

// The distance from hip to shoulder, made shorter the higher the elbow is: a shoulder rises with its arm.
float TorsoSideLength(const XnPoint3D& hip, const XnPoint3D& shoulder, const XnPoint3D& elbow) {
  const float length = Distance3(hip, shoulder);
  return length == 0 ? 0 : length * (1 + TorsoStretchByRaisedArm * ((shoulder.Y - elbow.Y) / length - 1));
}

void AddHeight(float height, uint32_t frameId, RecentLengths& heights) {
  if (IsAcceptableLength(height, heights.Count(), heights.Mean(), frameId, HeightOutlierPeriod)) heights.Push(height);
}

// Whether the user faces the camera, upright, with both arms clear of the body. The limits shrink with the body.
bool CheckCalibrationPose(const LbsJointStates& joints, float bodyScale) {
  const auto at = [&](LbsSlot::Index slot) { return joints[slot].position; };
  const auto isWithin = [&](float limitMm, float a, float b) { return std::abs(a - b) <= limitMm / bodyScale; };
  const float shoulderDepth = (at(LeftShoulder).Z + at(RightShoulder).Z) / 2;
  const float hipDepth = (at(LeftHip).Z + at(RightHip).Z) / 2;
  const float torsoDepth = (shoulderDepth + hipDepth) / 2;
  const bool isUpright = isWithin(MaxLeanMm, at(LeftShoulder).Z, torsoDepth) &&
                         isWithin(MaxLeanMm, at(RightShoulder).Z, torsoDepth) &&
                         isWithin(MaxLeanMm, at(LeftHip).Z, torsoDepth);
  const bool facesCamera =
      isWithin(MaxTurnMm, at(LeftShoulder).Z, shoulderDepth) && isWithin(MaxTurnMm, at(LeftHip).Z, hipDepth);

  const auto isArmClear = [&](float outwards, XnPoint3D shoulder, XnPoint3D elbow, XnPoint3D hand, XnPoint3D hip) {
    return outwards * (elbow.X - shoulder.X) >= MinElbowOutMm / bodyScale &&
           (outwards * (hand.X - hip.X) > MinHandOutMm / bodyScale || hand.Y > shoulder.Y + MinHandUpMm / bodyScale);
  };
  return isUpright && facesCamera && isArmClear(-1, at(LeftShoulder), at(LeftElbow), at(LeftHand), at(LeftHip)) &&
         isArmClear(1, at(RightShoulder), at(RightElbow), at(RightHand), at(RightHip));
}

}  // namespace

BodyScale::BodyScale(const LbsParameters& parameters, int resolution)
    : m_fUserHeight(parameters.userHeight),
      m_fDeviationLimit(resolution == QQVGA ? MaxDeviationAtQqvga : MaxDeviation),
      m_fForearmDeviationLimit(resolution == QQVGA ? MaxForearmDeviationAtQqvga : MaxForearmDeviation),
      m_expectedBoneLengths(parameters.voting.boneLengths) {}

bool BodyScale::EstimateBodyScale(const LbsJointStates& joints, int userDepth, uint32_t frameId) {
  if (m_memory.sizes.fixed) return true;
  const bool standsWell = userDepth > MinFixingDepthMm && CheckCalibrationPose(joints, Factor());
  const Observation observation = ObserveBones(joints, frameId);
  UpdateArmHeight(observation, frameId);
  UpdateLegHeight(observation, frameId);
  m_memory.framesWithArms += observation.armsOnUser;
  if (!UpdateFactor(observation)) return false;

  ComputeLimbScores();
  SetExpectedBoneLengths();
  if (standsWell && AreLengthsSettled(observation)) {
    m_memory.sizes.fixed = true;
    m_memory.factor = m_fUserHeight / m_memory.sizes.height;
  }
  return true;
}

float BodyScale::DeviationLimit(int bone) const {
  return IsForearm(bone) ? m_fForearmDeviationLimit : m_fDeviationLimit;
}

BodyScale::Observation BodyScale::ObserveBones(const LbsJointStates& joints, uint32_t frameId) {
  enum class Part { Arms, Legs, Torso, Head };
  static constexpr struct {
    LbsSlot::Index from, to;
    Part part;
  } Bones[BoneCount] = {
      {LeftShoulder, RightShoulder, Part::Arms}, {LeftShoulder, LeftElbow, Part::Arms},
      {LeftElbow, LeftHand, Part::Arms},         {LeftHip, LeftKnee, Part::Legs},
      {LeftKnee, LeftFoot, Part::Legs},          {RightShoulder, RightElbow, Part::Arms},
      {RightElbow, RightHand, Part::Arms},       {RightHip, RightKnee, Part::Legs},
      {RightKnee, RightFoot, Part::Legs},        {LeftHip, LeftShoulder, Part::Torso},
      {RightHip, RightShoulder, Part::Torso},    {Head, Neck, Part::Head},
  };

  const float forearm = ForearmReference();
  Observation observation;
  for (int bone = 0; bone < BoneCount; ++bone) {
    const auto [from, to, part] = Bones[bone];
    const XnPoint3D& elbow = joints[bone == LeftTorsoSide ? LeftElbow : RightElbow].position;
    const float length = part == Part::Torso ? TorsoSideLength(joints[from].position, joints[to].position, elbow)
                                             : Distance3(joints[from].position, joints[to].position);
    const bool isUsable = joints[from].onUser && joints[to].onUser;
    BoneStatistics& statistics = m_memory.bones[bone];
    observation.lengths[bone] = length;
    if (part == Part::Legs) observation.legsOnUser &= isUsable;
    if (part == Part::Arms) {
      observation.armsOnUser &= isUsable;
      observation.armsReady &= statistics.IsTrusted(DeviationLimit(bone));
    }
    if (!isUsable) continue;
    const bool isPlausible =
        IsForearm(bone) ? MinForearmShare * forearm < length && length < MaxForearmShare * forearm
                        : IsAcceptableLength(length, statistics.Count(), statistics.Mean(), frameId, BoneOutlierPeriod);
    statistics.Observe(length, isPlausible, DeviationLimit(bone), frameId);
  }
  return observation;
}

// The mean of the forearms that upper arms and shoulders suggest; 0 until all three have been seen.
float BodyScale::ForearmReference() const {
  if (std::min({Mean(LeftUpperArm), Mean(RightUpperArm), Mean(ShoulderLine)}) <= 0) return 0;
  return ((Mean(LeftUpperArm) + Mean(RightUpperArm)) * ForearmPerUpperArm +
          Mean(ShoulderLine) * ForearmPerShoulderLine) *
         (1 / 3.0f);
}

void BodyScale::UpdateArmHeight(const Observation& observation, uint32_t frameId) {
  const auto& lengths = observation.lengths;
  if (std::min({Mean(ShoulderLine), PickLength(lengths[LeftUpperArm], lengths[RightUpperArm]),
                PickLength(lengths[LeftForearm], lengths[RightForearm])}) <= 0)
    return;
  const float meanArmBone = (Mean(LeftUpperArm) + Mean(LeftForearm) + Mean(RightUpperArm) + Mean(RightForearm)) * 0.25f;
  const float height = meanArmBone * ArmHeightPerArmBone;
  AddHeight(height, frameId, m_memory.armHeights);
  if (m_memory.armHeights.Count() < 2 || frameId % 2 == 1) return;

  const float change = height - std::exchange(m_fPreviousArmHeight, height);
  auto& trend = m_memory.armHeightTrend;
  trend.Push(change > TrendStepMm ? 1 : change < -TrendStepMm ? -1 : 0);
  m_memory.armHeightSteady = trend.IsFull() && std::abs(trend.Mean()) < MaxSteadyTrend;
}

void BodyScale::UpdateLegHeight(const Observation& observation, uint32_t frameId) {
  float sum = 0;
  for (const Bone bone : {LeftUpperLeg, RightUpperLeg, LeftTorsoSide, RightTorsoSide}) {
    if (observation.lengths[bone] <= 0) return;
    sum += observation.lengths[bone];
  }
  RecentLengths& heights = m_memory.legHeights;
  const bool hadEnough = heights.Count() >= BoneStatistics::MinSampleCount;
  const float meanBefore = heights.Mean();
  AddHeight(sum * 0.5f, frameId, heights);
  m_memory.legHeightSteady = hadEnough && heights.Deviation() / meanBefore < m_fDeviationLimit;
}

bool BodyScale::UpdateFactor(const Observation& observation) {
  if (m_memory.armHeights.Count() == 0 || m_memory.legHeights.Count() == 0) return true;
  if (!observation.armsOnUser && !observation.legsOnUser) return true;
  const float height = std::max(observation.armsOnUser ? m_memory.armHeights.Mean() * HeightPerArmHeight : 0,
                                observation.legsOnUser ? m_memory.legHeights.Mean() * HeightPerLegHeight : 0);
  if (height <= MinHeightMm || height >= MaxHeightMm) return false;
  m_memory.factor = m_fUserHeight / height;
  return true;
}

void BodyScale::ComputeLimbScores() {
  const auto pair = [&](Bone left, Bone right, BonePairRule rule) {
    return PairLength(m_memory.bones[left], m_memory.bones[right], DeviationLimit(left), rule);
  };
  LbsBodySizes& sizes = m_memory.sizes;
  sizes.shoulderWidth = Mean(ShoulderLine);
  sizes.headToNeck = Mean(HeadToNeck);
  sizes.upperArmLength = pair(LeftUpperArm, RightUpperArm, BonePairRule::Longer);
  sizes.lowerArmLength = pair(LeftForearm, RightForearm, BonePairRule::Longer);
  sizes.lowerLegLength = pair(LeftLowerLeg, RightLowerLeg, BonePairRule::Longer);
  sizes.torsoHeight = pair(LeftTorsoSide, RightTorsoSide, BonePairRule::Mean);
  sizes.upperLegLength = pair(LeftUpperLeg, RightUpperLeg, BonePairRule::Mean);

  const float armBone = std::max(sizes.upperArmLength, sizes.lowerArmLength);
  sizes.armHeight = armBone * HeightPerLongerArmBone;
  sizes.bodyHeight = (sizes.upperLegLength + sizes.torsoHeight) * HeightPerTorsoAndThigh;
  sizes.height = (sizes.armHeight + sizes.bodyHeight) * 0.5f;
  m_fMotionReference = sizes.height * MotionPerHeight + armBone;
}

bool BodyScale::AreLengthsSettled(const Observation& observation) const {
  const LbsBodySizes& sizes = m_memory.sizes;
  const bool heightsAgree = std::abs(sizes.armHeight - sizes.bodyHeight) < MaxHeightDisagreement * sizes.height;
  const bool bonesSteady = m_memory.legHeightSteady && observation.armsReady;
  return (heightsAgree || m_memory.framesWithArms > FramesToAgree) &&
         (bonesSteady || m_memory.framesWithArms > FramesToSteady) && m_memory.armHeightSteady &&
         observation.armsOnUser;
}

// A knee is expected at the lower leg's length from its hip, and a foot at the upper leg's from its knee: the two are
// nearly equal.
void BodyScale::SetExpectedBoneLengths() {
  const LbsBodySizes& sizes = m_memory.sizes;
  const auto expect = [&](std::initializer_list<LbsSlot::Index> slots, float length) {
    for (const int slot : slots)
      m_expectedBoneLengths[slot] = Truncate(length * (ExpectedBoneStretch * Factor()));
  };
  expect({LeftElbow, LeftHand, RightElbow, RightHand}, std::max(sizes.upperArmLength, sizes.lowerArmLength));
  expect({RightShoulder}, sizes.shoulderWidth);
  expect({LeftKnee, RightKnee}, sizes.lowerLegLength);
  expect({LeftFoot, RightFoot}, sizes.upperLegLength);
  expect({LeftHip, RightHip}, sizes.torsoHeight);
  expect({Head}, sizes.headToNeck);
}
