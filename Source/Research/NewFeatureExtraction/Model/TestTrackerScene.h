/*
 * Stands in for camera and segmentation in unit tests. A rendered depth picture goes through a
 * mock camera into the shared frame store, and its labels are thinned out to the work level. From
 * both come the maps, statistics and edge distances that make up a TrackerFrame. The true joints
 * of the same rendering serve as the reference, and also give the body's lengths once, at
 * construction.
 */
#pragma once

#include <algorithm>

#include "Research/NewFeatureExtraction/Core/UserStatistics.h"
#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Silhouette/DistanceFromEdges.h"
#include "Simulation/Scene/MockDepth.h"
#include "Simulation/Scene/SyntheticScene.h"

// For unit tests of the tracker's stages: a synthetic scene at 320x240 as the tracker of its first person gets it, with
// the true labels and floor, and the default resolutions. One at a time: it fills the module's frame store.
//
//   TestTrackerScene test(Simulation::Person(0, 3000).Take(Simulation::Psi(), 30));
//   const TrackerFrame frame = test.Show(20);
//   stage.Update(frame, test.TruePose());
class TestTrackerScene {
public:
  // Index of the scene's one person in the user flags and the statistics.
  static constexpr int UserId = 1;

  // The camera's size must be set before the first rendering, and MeasureBody needs that
  // rendering's joints. m_camera and m_storeReference are declared below but already exist when
  // this body runs.
  explicit TestTrackerScene(const Simulation::Person& person, int workLevel = QQVGA) : m_nWorkLevel(workLevel) {
    scene.camera.columns = ResolutionWidths[QVGA];
    scene.camera.rows = ResolutionHeights[QVGA];
    scene.people = {person};
    Store().Init(m_camera.Node(), QVGA, 20);
    m_labels.SetNativeLevel(workLevel);
    levels.dilatedRes = workLevel;
    levels.distanceTransformRes = QQQVGA;
    levels.Init(Store(), workLevel);
    m_pTruth = &scene.Render(0);
    MeasureBody();
  }

  Simulation::Scene scene;
  BodyParameters body;  // with the person's own lengths
  MultiResContainer levels;

  // Moves the truth along with the picture, so TrueJoint and TruePose afterwards belong to this
  // frame. The other Show leaves them, and the floor, at the last rendered one.
  TrackerFrame Show(int frame) {
    m_pTruth = &scene.Render(frame);
    return Show(m_pTruth->depth, m_pTruth->labels);
  }
  // Any picture of 320x240; a 30th of a second after the last.
  TrackerFrame Show(const std::vector<uint16_t>& depth, const std::vector<uint16_t>& labels) {
    // Ids count the pictures shown, not the scene's frames: after Show(20) a second Show(20) is a
    // new frame.
    m_camera.Feed(++m_nFrameId, depth);
    Store().Update();
    Store().EnsureAnalysisLevel(m_nWorkLevel);
    xn::SceneMetaData& coarse = m_labels.BeginFill();
    const int width = ResolutionWidths[m_nWorkLevel], step = ResolutionWidths[QVGA] / width;
    // Takes one label out of each block, since ids cannot be averaged. With a step of 2, x = 3 and
    // y = 1 read index (320 + 3) * 2 = 646, which is column 6 of row 2.
    for (int y = 0; y < ResolutionHeights[m_nWorkLevel]; ++y)
      for (int x = 0; x < width; ++x)
        coarse.WritableData()[y * width + x] = labels[(y * ResolutionWidths[QVGA] + x) * step];
    m_labels.EndFill();

    UserStatistics::UserFlags users{};
    users[UserId] = 1;
    levels.Update(Store(), coarse, users);
    levels.BuildDilatedMap(true);
    levels.BuildDistanceTransform();
    // Has to come before the edge distances, which are computed within the user's box from these
    // statistics.
    m_statistics.Update(levels, m_nWorkLevel, users);
    const UserInfo& user = m_statistics[UserId];
    ComputeDistanceFromEdges(levels, m_nWorkLevel, user.boundsPix[m_nWorkLevel], {}, m_edges);
    m_floor = {true, m_pTruth->floor.ptPoint, m_pTruth->floor.vNormal};
    // The next Show refills the members that are handed over here.
    return {static_cast<uint32_t>(m_nFrameId),
            Store().Timestamp(),
            m_nWorkLevel,
            levels,
            Store(),
            m_labels,
            m_edges,
            m_floor,
            user,
            body};
  }

  // A joint's true place in the frame that was shown last.
  XnPoint3D TrueJoint(XnSkeletonJoint joint) const { return m_pTruth->people[0].joints[joint]; }
  // Builds the pose a perfect tracker would find, with full confidences. The torso's origin lies
  // midway between the centers of shoulders and hips; its axes run along the shoulders and up the
  // spine, so they form a rotation when those two are at right angles.
  SkeletonPose TruePose() const {
    const auto limb = [&](XnSkeletonJoint root, XnSkeletonJoint middle, XnSkeletonJoint end) {
      // Follows the order of LimbPose's members; the three empty ones are the integer twins.
      return LimbPose{true, TrueJoint(root), TrueJoint(middle), TrueJoint(end), {}, {}, {}, 1, 1};
    };
    SkeletonPose pose;
    pose.hasTorso = pose.hasHead = true;
    pose.torsoConfidence = pose.headConfidence = 1;
    pose.head = TrueJoint(XN_SKEL_HEAD);
    pose.arms = {limb(XN_SKEL_LEFT_SHOULDER, XN_SKEL_LEFT_ELBOW, XN_SKEL_LEFT_HAND),
                 limb(XN_SKEL_RIGHT_SHOULDER, XN_SKEL_RIGHT_ELBOW, XN_SKEL_RIGHT_HAND)};
    pose.legs = {limb(XN_SKEL_LEFT_HIP, XN_SKEL_LEFT_KNEE, XN_SKEL_LEFT_FOOT),
                 limb(XN_SKEL_RIGHT_HIP, XN_SKEL_RIGHT_KNEE, XN_SKEL_RIGHT_FOOT)};
    pose.hipCorners = {pose.legs[LeftSide].root, pose.legs[RightSide].root};
    const XnPoint3D top = (pose.arms[LeftSide].root + pose.arms[RightSide].root) / 2;
    const XnPoint3D bottom = (pose.legs[LeftSide].root + pose.legs[RightSide].root) / 2;
    const XnVector3D right = Normalize3(pose.arms[RightSide].root - pose.arms[LeftSide].root);
    const XnVector3D up = Normalize3(top - bottom);
    pose.torso = {(top + bottom) / 2, FromColumns(right, up, Cross(right, up))};
    // Last, because it rounds the finished floats.
    pose.UpdateFixedPoint();
    return pose;
  }

private:
  static SensorDataStore& Store() { return SensorDataStore::Instance(); }

  // Reads the left limbs for both sides and takes heights as differences in Y, so the person
  // should stand upright in frame 0.
  void MeasureBody() {
    const SkeletonPose pose = TruePose();
    const LimbPose &arm = pose.arms[LeftSide], &leg = pose.legs[LeftSide];
    body.height = scene.people[0].Height();
    body.shoulderWidth = Distance3(arm.root, pose.arms[RightSide].root);
    body.hipWidth = Distance3(leg.root, pose.legs[RightSide].root);
    body.torsoHeight = arm.root.Y - leg.root.Y;
    // From the shoulders to the lower end of the head: a center 250 above them and a head of 240
    // leave 130. A head that sits lower gives 0, not a negative neck.
    body.neckHeight = std::max(0.0f, pose.head.Y - arm.root.Y - body.headHeight / 2);
    body.upperArmLength = Distance3(arm.root, arm.middle);
    body.lowerArmLength = Distance3(arm.middle, arm.end);
    body.upperLegLength = Distance3(leg.root, leg.middle);
    body.lowerLegLength = Distance3(leg.middle, leg.end);
    // Needs the lengths set above.
    body.ComputeDerivedValues();
  }

  int m_nWorkLevel;
  int m_nFrameId = 0;
  MockDepth m_camera{ResolutionWidths[QVGA], ResolutionHeights[QVGA]};
  SensorDataStoreReference m_storeReference;
  // What the scene rendered last; not owned. Set by the constructor before its first use.
  const Simulation::Frame* m_pTruth = nullptr;
  LabelPyramid m_labels;
  UserStatistics m_statistics;
  EdgeDistances m_edges;
  TrackerFloor m_floor;
};
