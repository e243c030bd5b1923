/*
 * Foretells where the joints will be one frame after the newest, by a straight line through their
 * last positions. Adding a pose stores its joints with the frame's number; predicting starts from
 * the newest pose and replaces each joint whose history allows a line. The torso's axes are then
 * rebuilt from the predicted shoulders, so that they agree with the moved joints.
 */
#include "Research/NewFeatureExtraction/Pose/JointLinearPredictor.h"

namespace {

// Shoulders and hips take the torso's confidence. Joints not filled in here stay at confidence 0
// and so get no prediction.
PerJoint<XnSkeletonJointPosition> JointsOf(const SkeletonPose& pose) {
  PerJoint<XnSkeletonJointPosition> joints{};
  joints[Joint::Torso] = {pose.torso.origin, pose.torsoConfidence};
  joints[Joint::Head] = {pose.head, pose.headConfidence};
  for (const int side : BothSides) {
    const LimbPose &arm = pose.arms[side], &leg = pose.legs[side];
    joints[Joint::Shoulder(side)] = {arm.root, pose.torsoConfidence};
    joints[Joint::Elbow(side)] = {arm.middle, arm.middleConfidence};
    joints[Joint::Hand(side)] = {arm.end, arm.endConfidence};
    joints[Joint::Hip(side)] = {leg.root, pose.torsoConfidence};
    joints[Joint::Knee(side)] = {leg.middle, leg.middleConfidence};
    joints[Joint::Foot(side)] = {leg.end, leg.endConfidence};
  }
  return joints;
}

// The second cross product makes the axes perpendicular even though the torso lies at a slant
// below the shoulder. The three points must not be on one line, or the first cross product has no
// direction.
Frame3D BuildTorsoFrameFromShoulders(const XnPoint3D& left, const XnPoint3D& right, const XnPoint3D& torso) {
  const XnVector3D across = Normalize3(right - left);
  const XnVector3D back = Normalize3(Cross(across, right - torso));
  return {torso, FromColumns(across, Cross(back, across), back)};
}

}  // namespace

void JointLinearPredictor::AddPose(const SkeletonPose& pose, uint32_t frameId) {
  m_history.Push({frameId, JointsOf(pose)});
  m_newestPose = pose;
  if (m_history.Count() < Window) return;
  for (const int side : BothSides) {
    float sum = 0;
    for (int age = 0; age < Window; ++age)
      sum += m_history[age].joints[Joint::Elbow(side)].fConfidence;
    // With confidences of at most 1 the sum reaches Window only if the elbow was fully sure in
    // each frame. Once set, the flag stays when the elbow is lost later.
    if (sum == Window) m_elbowReady[side] = true;
  }
}

SkeletonPose JointLinearPredictor::PredictPose() const {
  SkeletonPose pose = m_newestPose;
  pose.hasTorso = pose.hasHead = true;
  MoveAhead(Joint::Torso, pose.torso.origin, pose.torsoConfidence);
  MoveAhead(Joint::Head, pose.head, pose.headConfidence);
  for (const int side : BothSides) {
    MoveAhead(Joint::Shoulder(side), Joint::Elbow(side), Joint::Hand(side), pose.arms[side]);
    MoveAhead(Joint::Hip(side), Joint::Knee(side), Joint::Foot(side), pose.legs[side]);
  }
  // Must follow the moves, as it needs both predicted shoulders and the predicted origin.
  pose.torso = BuildTorsoFrameFromShoulders(pose.arms[LeftSide].root, pose.arms[RightSide].root, pose.torso.origin);
  return pose;
}

void JointLinearPredictor::MoveAhead(Joint::Index joint, XnPoint3D& position, float& confidence) const {
  if (const std::optional<XnPoint3D> predicted = PredictJoint(joint)) {
    position = *predicted;
    // Holds also for a joint that is unsure in the newest frame, if earlier samples give a line.
    confidence = 1;
  }
}

// A limb whose root stays behind does so as a whole.
void JointLinearPredictor::MoveAhead(Joint::Index root, Joint::Index middle, Joint::Index end, LimbPose& limb) const {
  if (const std::optional<XnPoint3D> predictedRoot = PredictJoint(root)) {
    limb.root = *predictedRoot;
    MoveAhead(middle, limb.middle, limb.middleConfidence);
    MoveAhead(end, limb.end, limb.endConfidence);
  }
  // Comes after the moves to undo them: older samples could still have predicted a limb that the
  // newest pose lacks. The root keeps its place.
  if (!limb.present) {
    limb.middle = limb.end = {0, 0, 0};
    limb.middleConfidence = limb.endConfidence = 0;
  }
}

// All three coordinates or none, so that a position does not mix predicted and old values.
std::optional<XnPoint3D> JointLinearPredictor::PredictJoint(Joint::Index joint) const {
  XnPoint3D position{0, 0, 0};
  for (const auto coordinate : {&XnPoint3D::X, &XnPoint3D::Y, &XnPoint3D::Z}) {
    const std::optional<float> value = PredictCoordinate(joint, coordinate);
    if (!value) return std::nullopt;
    position.*coordinate = *value;
  }
  return position;
}

// By a line of least squares. Time counts from the newest frame, so that the sums stay exact however long the camera
// has run.
std::optional<float> JointLinearPredictor::PredictCoordinate(Joint::Index joint, float XnPoint3D::*coordinate) const {
  double count = 0, sumOfTimes = 0, sumOfValues = 0, sumOfSquaredTimes = 0, sumOfProducts = 0;
  for (int age = 0; age < Window; ++age) {
    const XnSkeletonJointPosition& sample = m_history[age].joints[joint];
    const double value = sample.position.*coordinate;
    // A coordinate of exactly 0 counts as missing; the samples used may therefore differ between
    // X, Y and Z.
    if (value == 0 || sample.fConfidence == 0) continue;
    // The unsigned difference read as signed gives 0 or a negative time, even where the frame
    // number has wrapped around.
    const double time = static_cast<int32_t>(m_history[age].frameId - m_history[0].frameId);
    count += 1;
    sumOfTimes += time;
    sumOfValues += value;
    sumOfSquaredTimes += time * time;
    sumOfProducts += time * value;
  }
  // For 100, 200, 300 at times -2, -1, 0 this is 3 * 5 - 3 * 3 = 6; the slope becomes (-1200 +
  // 1800) / 6 = 100 and the value now 300.
  const double determinant = count * sumOfSquaredTimes - sumOfTimes * sumOfTimes;
  if (determinant <= 0) return std::nullopt;  // fewer than two different times
  const double slope = (count * sumOfProducts - sumOfTimes * sumOfValues) / determinant;
  const double valueNow = (sumOfValues - slope * sumOfTimes) / count;
  // Time 0 is the newest frame, so adding the slope once goes one frame ahead: 400 in the example.
  return static_cast<float>(valueNow + slope);
}
