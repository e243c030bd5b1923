/*
 * Judges how far each found joint can be relied on and steadies its motion in two ways.
 * CheckJointsOnUser compares the joints with the picture and sets their flags; it has to run
 * before SmoothJointMotion, which reads stable and wasStable. SmoothJointHistory replaces
 * positions in the joint states by a mean over recent ones, whereas SmoothJointMotion leaves the
 * states alone and keeps its blended positions in the object.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/JointSmoothing.h"

#include <algorithm>
#include <utility>

#include "SensorUtilities/Geometry/Vector3.h"

namespace {

// A joint lies on the user when his surface passes this near, within this radius in the picture.
constexpr float SurfaceSearchRadiusMm = 50;
constexpr float MaxSurfaceDistanceMm = 100;
constexpr float MaxOutsidePictureMm = 200;
// Three quarters of full confidence, which a joint must exceed.
constexpr int StableConfidence = 384;

// The run of a joint: its past positions near the present one, until too many lie elsewhere. Older ones count less.
constexpr float RunRadiusMm = 35;
// The fourth miss ends the run.
constexpr int MaxRunMisses = 3;
constexpr float RunFading = 0.9f;

constexpr float FollowRadiusAtQvgaMm = 50;  // a joint that is sure of a longer step is followed at once
// How many times the smoothed position counts beside the new one.
constexpr float LostInertia = 7;
constexpr float ConfidentInertia = 0.7f;
constexpr float MaxInertiaGain = 5;

// Every second pixel of every second row is looked at.
bool IsNearSurface(const Pixel& pixel, int radius, float depth, const LbsInput& input, const LbsUserRegion& region) {
  // The rows are cut to the region before they index it, and a window wholly outside leaves the
  // loop empty.
  for (int y = std::max(pixel.y - radius, region.firstRow); y <= std::min(pixel.y + radius, region.lastRow); y += 2) {
    const LbsUserRegion::Columns& columns = region.rows[y];
    for (int x = std::max(pixel.x - radius, columns.first); x <= std::min(pixel.x + radius, columns.last); x += 2)
      if (input.IsUser(x, y) && std::abs(input.depth(x, y) - depth) < MaxSurfaceDistanceMm) return true;
  }
  return false;
}

bool ProjectsOntoUser(const XnPoint3D& point, const LbsInput& input, const LbsCamera& camera) {
  const Pixel pixel = camera.converter.ProjectTruncated(point);
  return input.IsUser(pixel.x, pixel.y);
}

}  // namespace

void CheckJointsOnUser(const LbsInput& input, const LbsUserRegion& region, const LbsCamera& camera,
                       LbsJointStates& joints) {
  for (const int slot : LbsSlot::SearchOrder) {
    LbsJointState& joint = joints[slot];
    const Pixel pixel = camera.converter.ProjectTruncated(joint.position);
    const auto inPixels = [&](float length) {
      return Truncate(camera.converter.LengthToPixels(joint.position.Z, length));
    };
    joint.onUser = IsNearSurface(pixel, inPixels(SurfaceSearchRadiusMm), joint.position.Z, input, region);
    joint.rejected = !input.labels.Bounds().WidenedBy(inPixels(MaxOutsidePictureMm)).Contains(pixel.x, pixel.y);
    // The old flag has to be saved before the next line replaces it.
    joint.wasStable = joint.stable;
    joint.stable = joint.onUser && joint.confidence > StableConfidence;
  }
}

void JointSmoothing::SmoothJointHistory(LbsJointStates& joints) {
  PerSlot<XnPoint3D> positions;
  std::ranges::transform(joints, positions.begin(), &LbsJointState::position);
  // Positions are pushed before they are averaged, so the history holds what came in, and its
  // entry 0 is the present frame.
  m_history.Push(positions);
  for (const int slot : LbsSlot::SearchOrder)
    joints[slot].position = MeanOfRun(slot);
}

XnPoint3D JointSmoothing::MeanOfRun(int slot) const {
  const XnPoint3D& present = m_history[0][slot];
  XnPoint3D sum = present;
  float weight = 1;
  float weightSum = 1;
  int run = 0;
  for (int back = 1, misses = 0; back < m_history.Count() && misses <= MaxRunMisses; ++back) {
    const XnPoint3D& past = m_history[back][slot];
    // Distance is measured from the present position, not from the one before, so a slow drift
    // also leaves the run in time.
    if (SquaredDistance3(past, present) > RunRadiusMm * RunRadiusMm) {
      ++misses;
      continue;
    }
    ++run;
    // Only positions that count fade the weight: 1, 0.9, 0.81 and so on, whatever misses lie
    // between.
    weight *= RunFading;
    weightSum += weight;
    sum += past * weight;
  }
  // A single near position in the past is not enough to change the present one.
  return run > 1 ? sum / weightSum : present;
}

void JointSmoothing::SmoothJointMotion(const LbsJointStates& joints, const LbsInput& input, const LbsCamera& camera) {
  for (const int slot : LbsSlot::SearchOrder) {
    // Follow reads both smoothed positions, so it must finish before they move on by one frame.
    const XnPoint3D next = m_bIsFirstFrame ? joints[slot].position : Follow(slot, joints[slot], input, camera);
    m_previousSmoothed[slot] = std::exchange(m_smoothed[slot], next);
  }
  m_bIsFirstFrame = false;
}

XnPoint3D JointSmoothing::Follow(int slot, const LbsJointState& joint, const LbsInput& input,
                                 const LbsCamera& camera) const {
  float inertia = LostInertia;
  if (joint.stable || joint.wasStable) {
    // The nearer of the last two smoothed places counts, so a joint that springs back to where it
    // just was is blended, not jumped to.
    const float step =
        std::min(Distance3(joint.position, m_smoothed[slot]), Distance3(joint.position, m_previousSmoothed[slot]));
    if (step > FollowRadiusAtQvgaMm * static_cast<float>(camera.Scale())) return joint.position;
    // The lower limit of 1 avoids a division by zero. Full confidence gives an inertia of 0.7,
    // half gives 1.4, and a fifth or less gives 3.5.
    const float doubt = LbsJointState::FullConfidence / static_cast<float>(std::max(joint.confidence, 1));
    inertia = std::min(doubt, MaxInertiaGain) * ConfidentInertia;
  }
  // With an inertia of 7 a lost joint covers an eighth of the way, 10 mm of 80.
  const XnPoint3D blended = (m_smoothed[slot] * inertia + joint.position) / (inertia + 1);
  // Blending can leave the position in the air behind a moving limb; the new position is then
  // taken as it is.
  const bool lagsOffUser = ProjectsOntoUser(joint.position, input, camera) && !ProjectsOntoUser(blended, input, camera);
  return lagsOffUser ? joint.position : blended;
}
