/*
 * Renders random figures and collects from them the tables that the learned search compares with.
 * For each figure, MakeExampleDatabase cuts off the soles, lets the patch finder choose patches
 * and compute descriptors, and brings the true joints to the same warped space. ExampleTables then
 * appends the joints once per figure and the other data once per patch, in the same order
 * throughout. A figure that the finder or the warp refuses is left out of all tables.
 */
#include "Simulation/LearnedData/ExampleDatabase.h"

#include <algorithm>
#include <cmath>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsPatchFinder.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "Simulation/LearnedData/ParameterFile.h"
#include "Simulation/LearnedData/RandomFigure.h"
#include "Simulation/Scene/DeviceModel.h"

namespace Simulation {
namespace {

constexpr int FigureResolution = QQVGA;
constexpr int FigureLabel = 1;
constexpr int PatchesPerFigure = 20;
// Less than the height that users are warped to, because the detector's estimates of their own run high.
constexpr float WarpedHeightMm = 1900;
constexpr float MaxLostSoleMm = 80;
// In sixteenths of a millimeter 2040 becomes 32640, still below the limit of 32767, while 2048
// would exceed it.
constexpr float MaxJointOffsetMm = 2040;  // what 16 bits hold in Q4
constexpr float DisplacementStepMm = 50;
// Distances from 750 mm on thus share the last step.
constexpr int MaxDisplacementSteps = 15;  // what 4 bits hold
constexpr float JointShift = 0.01f;       // of the height

// A frame as the scene analysis would hand it on: without the soles, which it takes for floor.
class SegmentedFigure {
public:
  SegmentedFigure(const Frame& frame, float lostSoleMm, const LbsCamera& camera)
      : m_depth(frame.depth.data(), frame.width, frame.height),
        m_shift(frame.height, frame.width),
        m_labels(frame.height, frame.width) {
    std::ranges::transform(frame.depth, m_shift.begin(), [&](int depth) { return camera.tables.DepthToShift(depth); });
    for (int y = 0; y < frame.height; ++y)
      for (int x = 0; x < frame.width; ++x) {
        if (frame.labels[y * frame.width + x] != FigureLabel) continue;
        const XnPoint3D point = camera.converter.PixelToWorld(x, y, m_depth(x, y));
        // The dot product is the height over the floor along its normal. With 50 mm lost, a point
        // 30 mm up is left out.
        if (Dot(point - frame.floor.ptPoint, frame.floor.vNormal) < lostSoleMm) continue;
        m_labels(x, y) = FigureLabel;
        m_box.Add(x, y);
        // An int is enough at this resolution: 19,200 pixels of at most 65,535 mm add up to about
        // 1.26 billion.
        m_nDepthSum += m_depth(x, y);
        ++m_nPixels;
      }
  }

  LbsInput Input() const {
    // The lower bound of 1 avoids a division by zero when no pixel is left. The mean is cut to
    // whole millimeters.
    const auto meanDepth = static_cast<float>(m_nDepthSum / std::max(m_nPixels, 1));
    return {0, m_depth, m_shift, m_labels, m_depth.Bounds(), FigureLabel, m_box, {0, 0, meanDepth}};
  }

private:
  ConstMap m_depth;
  Array2D<uint16_t> m_shift;
  Array2D<uint16_t> m_labels;
  Rect2D m_box;
  int m_nDepthSum = 0;
  int m_nPixels = 0;
};

// Shoulders, arms and hips are moved a little, to the proportions from which the detector tells a user's height.
PerSlot<XnPoint3D> JointsToLearn(const PersonTruth& person, float height) {
  const auto at = [&](XnSkeletonJoint joint) { return person.joints[joint]; };
  // Moves a joint by a hundredth of the height in the direction between two others, or from itself
  // towards another: 18 mm for a person of 1800 mm.
  const auto moved = [&](XnSkeletonJoint joint, XnSkeletonJoint from, XnSkeletonJoint to) {
    return at(joint) + Normalize3(at(to) - at(from)) * (JointShift * height);
  };
  PerSlot<XnPoint3D> joints{};
  joints[LbsSlot::Head] = at(XN_SKEL_HEAD);
  joints[LbsSlot::LeftShoulder] = moved(XN_SKEL_LEFT_SHOULDER, XN_SKEL_NECK, XN_SKEL_WAIST);
  joints[LbsSlot::RightShoulder] = moved(XN_SKEL_RIGHT_SHOULDER, XN_SKEL_NECK, XN_SKEL_WAIST);
  joints[LbsSlot::LeftElbow] = moved(XN_SKEL_LEFT_ELBOW, XN_SKEL_LEFT_ELBOW, XN_SKEL_LEFT_SHOULDER);
  joints[LbsSlot::RightElbow] = moved(XN_SKEL_RIGHT_ELBOW, XN_SKEL_RIGHT_ELBOW, XN_SKEL_RIGHT_SHOULDER);
  // The hand slots learn the wrists, and the foot slots below learn the ankles.
  joints[LbsSlot::LeftHand] = moved(XN_SKEL_LEFT_WRIST, XN_SKEL_LEFT_WRIST, XN_SKEL_LEFT_ELBOW);
  joints[LbsSlot::RightHand] = moved(XN_SKEL_RIGHT_WRIST, XN_SKEL_RIGHT_WRIST, XN_SKEL_RIGHT_ELBOW);
  joints[LbsSlot::LeftHip] = moved(XN_SKEL_LEFT_HIP, XN_SKEL_WAIST, XN_SKEL_LEFT_HIP);
  joints[LbsSlot::RightHip] = moved(XN_SKEL_RIGHT_HIP, XN_SKEL_WAIST, XN_SKEL_RIGHT_HIP);
  joints[LbsSlot::LeftKnee] = at(XN_SKEL_LEFT_KNEE);
  joints[LbsSlot::RightKnee] = at(XN_SKEL_RIGHT_KNEE);
  joints[LbsSlot::LeftFoot] = at(XN_SKEL_LEFT_ANKLE);
  joints[LbsSlot::RightFoot] = at(XN_SKEL_RIGHT_ANKLE);
  return joints;
}

// To the height and place that the search compares at. False when a joint does not fit the file.
bool WarpJoints(const LbsWarp& warp, PerSlot<XnPoint3D>& joints) {
  // Joints are changed in place, so after a false the array is partly warped and must not be used.
  // X and Y are tested because they are stored with four fraction bits; Z is stored in whole
  // millimeters.
  for (const int slot : LbsSlot::Voted) {
    joints[slot] = warp.ToWarped(joints[slot]);
    if (std::max(std::abs(joints[slot].X), std::abs(joints[slot].Y)) >= MaxJointOffsetMm) return false;
  }
  return true;
}

// The arrays of the file as they grow.
class ExampleTables {
public:
  explicit ExampleTables(const LbsCamera& camera) : m_camera(camera) {}

  void AddFigure(const PerSlot<XnPoint3D>& joints, const LbsPatchFinder& finder) {
    // Counted up before the patches are added, so figures are numbered from 1 in the file.
    ++m_nFigures;
    for (const XnPoint3D& joint : joints)
      Append(m_joints, {ToFixedPoint(joint.X, 4), ToFixedPoint(joint.Y, 4), ToFixedPoint(joint.Z, 0)});
    // Descriptors and patches must correspond one to one, as the file takes the number of examples
    // for both from m_figures.
    for (const LbsDescriptor& descriptor : finder.Descriptors())
      m_descriptors.insert(m_descriptors.end(), descriptor.begin(), descriptor.end());
    for (const LbsPatch& patch : finder.Patches()) {
      // Must come before the figure number is appended, because it tells even from odd examples by
      // the size of m_figures.
      AddDisplacements(m_camera.converter.PixelToWorld(patch.x, patch.y, patch.depth), joints);
      Append(m_patches, {patch.x * m_camera.Scale(), patch.y * m_camera.Scale(), patch.depth});
      m_figures.push_back(m_nFigures);
    }
  }

  EntryTree File() const {
    constexpr int Length = LbsDescriptorLength;
    constexpr int Slots = LbsSlot::Count;
    const auto examples = static_cast<int32_t>(m_figures.size());
    EntryTree file;
    file.SetArray("desc", m_descriptors, {Length, examples});
    file.SetArray("projp", m_patches, {3, examples});
    file.SetArray("gt_idx", m_figures);
    // Two examples share a row, rounded up: 5 examples take 3 rows, the last with empty low
    // halves.
    file.SetArray("displace_dist", m_displacements, {Slots, (examples + 1) / 2});
    file.SetArray("gt_wp", m_joints, {3, Slots, m_nFigures});
    file.SetArray("gt_occluded_joints", std::vector<uint8_t>(Slots * m_nFigures), {Slots, m_nFigures});
    file.SetArray("nfile_idx", std::vector<uint8_t>(m_nFigures, 1));
    file.SetArray<float>("projectionFactor", {4 * Device::ZeroPlanePixelSize / Device::ZeroPlaneDistance});
    // The descriptors are used as they are.
    file.SetArray("pca_matrix", std::vector<float>(Length), {1, Length});
    file.SetArray("mean_vec", std::vector<float>(Length));
    file.SetScalar<float>("pca_vecN", Length);
    return file;
  }

private:
  // Values must fit into 16 bits, as the cast does not check them; for X and Y of the joints
  // WarpJoints has seen to that.
  static void Append(std::vector<int16_t>& table, std::initializer_list<int> values) {
    for (const int value : values)
      table.push_back(static_cast<int16_t>(value));
  }

  // An even example begins a row with the high halves of its bytes, the next one fills the low halves.
  void AddDisplacements(const XnPoint3D& patch, const PerSlot<XnPoint3D>& joints) {
    const bool isEven = m_figures.size() % 2 == 0;
    if (isEven) m_displacements.resize(m_displacements.size() + LbsSlot::Count);
    // Taken after the resize, which may move the data. Slots without a vote stay zero.
    const std::span<uint8_t> row = std::span(m_displacements).last(LbsSlot::Count);
    for (const int slot : LbsSlot::Voted) {
      // A distance of 320 mm makes 6 steps, stored as 0x60 for an even example. If the next one is
      // 1000 mm away, it is capped at 15 and the byte becomes 0x6F.
      const int steps = std::min(Truncate(Distance3(patch, joints[slot]) / DisplacementStepMm), MaxDisplacementSteps);
      row[slot] |= static_cast<uint8_t>(isEven ? steps << 4 : steps);
    }
  }

  // Only referred to, so the camera has to outlive the tables.
  const LbsCamera& m_camera;
  int32_t m_nFigures = 0;
  std::vector<int16_t> m_joints;
  std::vector<uint8_t> m_descriptors;
  std::vector<int16_t> m_patches;
  std::vector<int32_t> m_figures;
  std::vector<uint8_t> m_displacements;
};

}  // namespace

ShiftTables DeviceShiftTables() {
  // The same device values that the depth node publishes as properties, so shifts mean the same in
  // the examples and in the camera's data.
  return {Device::DepthToShift(), Device::ShiftToDepth(), Device::ZeroPlanePixelSize, Device::ZeroPlaneDistance,
          Device::EmitterDistance};
}

EntryTree MakeExampleDatabase(int figureCount) {
  const LbsParameters parameters(MakeParameterFile(FigureResolution), FigureResolution);
  const LbsCamera camera(FigureResolution, DeviceShiftTables(), parameters.targetDepth);
  LbsPatchFinder finder(camera, parameters.descriptor, PatchesPerFigure, true);
  LbsRandom random;
  TracedContours contours;
  FigureDice dice;
  ExampleTables tables(camera);

  // The count is of figures tried; the file holds fewer when some are refused.
  for (int i = 0; i < figureCount; ++i) {
    Scene scene = RandomFigure(dice);
    const float height = scene.people[0].Height();
    const Frame& frame = scene.Render(FigureFrame);
    const SegmentedFigure figure(frame, dice.Uniform(0, MaxLostSoleMm), camera);
    // Varies the scale by up to 5 percent either way, as an estimated height would be off: a
    // person of 1750 mm gets between about 1.03 and 1.14.
    const float bodyScale = WarpedHeightMm / height * dice.Uniform(0.95f, 1.05f);
    if (!finder.Update(figure.Input(), bodyScale, random, contours)) continue;
    PerSlot<XnPoint3D> joints = JointsToLearn(frame.people[0], height);
    // Uses the warp that the finder set up for this figure, so it must follow a successful Update.
    if (WarpJoints(finder.Warp().Transform(), joints)) tables.AddFigure(joints, finder);
  }
  return tables.File();
}

}  // namespace Simulation
