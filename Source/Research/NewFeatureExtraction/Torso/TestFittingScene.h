#pragma once

#include <cmath>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Settings/FeatureExtractorSettings.h"
#include "Research/NewFeatureExtraction/Torso/DefaultTorsoModel.h"
#include "Research/NewFeatureExtraction/Torso/ImplicitSurfaceBuilder.h"
#include "Research/NewFeatureExtraction/Torso/TorsoFitting.h"
#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/Quaternion.h"

// For tests of the torso's fitting: the default model itself stands before the camera, with a ball for a head, so that
// the right answer is known. The last pose had it at "Home", the head tracker has found the head, and the
// detector all of the torso.
class TestFittingScene {
public:
  static constexpr Frame3D Home{{0, -100, 2500}};

  // Home, moved, leaning sideways and twisted about its own axis.
  static Frame3D Moved(const XnVector3D& shift, float twistDeg = 0, float leanDeg = 0) {
    return {Home.origin + shift,
            RotationAboutAxis({0, 0, 1}, ToRadians(leanDeg)) * RotationAboutAxis({0, 1, 0}, ToRadians(twistDeg))};
  }
  static float DegreesBetween(const Frame3D& a, const Frame3D& b) {
    return ToDegrees(ClampedAcos((Trace(Transpose(a.orientation) * b.orientation) - 1) / 2));
  }

  explicit TestFittingScene(const Frame3D& torso = Home) {
    m_scene.body = body;
    previous.emplace().pose.hasTorso = true;
    previous->pose.torso = motion.torso.predicted = Home;
    previous->pose.head = HeadAboveTorso(Home, body);
    previous->pose.arms[LeftSide].present = previous->pose.arms[RightSide].present = true;
    Show(torso);
  }

  void Show(const Frame3D& torso) {
    m_torso = torso;
    head = HeadAboveTorso(torso, body);
    trackedHead = {true, {}};
    trackedHead.candidate.m_nSource = CandidateSource::Tracker;
    trackedHead.candidate.m_nPlacement = HeadPlacement::Tracked;
    trackedHead.candidate.m_position = head - XnVector3D{0, 0, body.headSurfaceOffset};

    const WorldPointConverter& converter = *m_scene.levels[QVGA].converter;
    depth.assign(converter.Width() * converter.Height(), 0);
    userLabels = depth;
    const Pixel center = converter.ProjectTruncated(torso.origin);
    const Rect2D area = Rect2D{center.x - 60, center.y - 80, center.x + 60, center.y + 50}.ClippedTo(
        Rect2D::Whole(converter.Width(), converter.Height()));
    for (int y = area.minY; y <= area.maxY; ++y) {
      for (int x = area.minX; x <= area.maxX; ++x) {
        const int i = y * converter.Width() + x;
        depth[i] = CastRay(converter, torso, x, y);
        userLabels[i] = depth[i] != 0 ? TestTrackerScene::UserId : 0;
      }
    }
    ShowPicture();
  }

  // After a change to "depth" or "userLabels".
  void ShowPicture() {
    frame.emplace(m_scene.Show(depth, userLabels));
    const MultiResLevel& level = frame->levels[QQVGA];
    narrowParts.mask.Assign(level.depth.Height(), level.depth.Width(), 0);
    detection = {m_torso.ToWorld({0, 0, -model.slices[0].frontRadius}), {}, narrowParts.mask, {}};
    for (int y = 0; y < level.depth.Height(); ++y) {
      for (int x = 0; x < level.depth.Width(); ++x) {
        const float height = m_torso.ToLocal(level.converter->PixelToWorld(x, y, level.depth(x, y))).Y;
        if (level.labels(x, y) == 0 || height > model.top + 10) continue;
        detection.mask(x, y) = 1;
        detection.box.Add(x, y);
      }
    }
  }

  // Gives all of the user one body label.
  void LabelAll(BodyLabel label) {
    labels.coarse = {
        QQQVGA, frame->user.boundsPix[QQQVGA], {ResolutionHeights[QQQVGA], ResolutionWidths[QQQVGA], label}};
  }

  TorsoFittingInput Input(const TorsoModel& shape = Model()) const {
    return {*frame,      shape,          detection, narrowParts, labels,  candidates,
            trackedHead, headVisibility, arms,      motion,      previous};
  }
  FittedTorso Fit() const {
    FittedTorso fitted;
    TorsoFitting(settings.torsoFitting, settings.torsoCandidates, settings.resolutions).FitTorso(Input(), fitted);
    return fitted;
  }

  const BodyParameters body;
  const TorsoModel& model = Model();
  FeatureExtractorSettings settings;
  std::vector<uint16_t> depth, userLabels;  // 320x240
  XnPoint3D head;                           // its true center

  std::optional<TrackerFrame> frame;
  TorsoDetection detection;
  HandFilterResult narrowParts;
  BodyLabels labels;
  BodyPartCandidates candidates;
  TrackedHead trackedHead;
  HeadVisibility headVisibility;
  TrackedArms arms;
  MotionModel motion;
  std::optional<PoseCandidate> previous;

private:
  // With the cells of a calibrated one.
  static const TorsoModel& Model() {
    static const TorsoModel built = [] {
      TorsoModel result;
      BuildDefaultTorsoModel({}, {}, result);
      ImplicitSurfaceBuilder({}, ImplicitSurfaceBuilder::UsualCellSizeMm).BuildAll(result);
      return result;
    }();
    return built;
  }

  uint16_t CastRay(const WorldPointConverter& converter, const Frame3D& torso, int x, int y) const {
    const XnVector3D direction = torso.DirectionToLocal(converter.PixelToWorld(x, y, 1));
    const XnPoint3D camera = torso.ToLocal({0, 0, 0}), headCenter = torso.ToLocal(head);
    const auto isSolid = [&](int z) {
      const XnPoint3D p = camera + direction * static_cast<float>(z);
      if (SquaredDistance3(p, headCenter) <= body.headSurfaceOffset * body.headSurfaceOffset) return true;
      const float across = std::abs(p.X) / model.slices[0].halfWidth, deep = p.Z / model.slices[0].frontRadius;
      return model.CoversHeight(p.Y) &&
             (deep <= 0 ? across * across + deep * deep : across * across * across + deep * deep * deep) <= 1;
    };
    for (int z = Truncate(torso.origin.Z) - 300; z < Truncate(torso.origin.Z) + 300; z += 10) {
      if (!isSolid(z)) continue;
      while (isSolid(z - 1))
        --z;
      return static_cast<uint16_t>(z);
    }
    return 0;
  }

  TestTrackerScene m_scene{Simulation::Person(0, 3000)};
  Frame3D m_torso;
};
