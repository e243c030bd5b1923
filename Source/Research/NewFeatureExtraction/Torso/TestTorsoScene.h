#pragma once

#include <optional>
#include <vector>

#include "Research/NewFeatureExtraction/Model/BodyPartCandidates.h"
#include "Research/NewFeatureExtraction/Model/PoseWithOrientations.h"
#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Silhouette/HandFilter.h"
#include "Research/NewFeatureExtraction/Torso/TorsoDetector.h"

// A person who stands still in a pose, with what the stages before the torso model make of him. His head and his
// skeleton are the true ones.
class TestTorsoScene {
public:
  // Who stands where: sizes and places in mm, the girth as a factor, the heading in degrees.
  struct Figure {
    float x = 0;
    float z = 2900;
    float height = 1750;
    float girth = 1;
    float heading = 0;
    Simulation::Pose pose = Simulation::Psi();
  };

  explicit TestTorsoScene(const Figure& figure) : tracker(Stand(figure)) { Show(); }

  TestTrackerScene tracker;
  std::optional<TrackerFrame> frame;
  HandFilter handFilter{{}, false};
  TorsoDetector detector{{}};
  std::vector<HeadCandidate> heads;
  PoseWithOrientations skeleton;

  // The next frame.
  void Show() { Look(tracker.Show(PoseFrame)); }
  void Look(const TrackerFrame& next) {
    frame.emplace(next);
    detector.DetectFromSilhouette(next, handFilter.Update(next));
    skeleton.pose = tracker.TruePose();
    heads.assign(1, {});
    heads[0].m_position = skeleton.pose.head - XnVector3D{0, 0, tracker.body.headSurfaceOffset};
  }
  void DetectFromSkeleton() { detector.DetectFromSkeleton(*frame, handFilter.Result(), skeleton); }

  static constexpr int PoseFrame = 2;

private:
  static Simulation::Person Stand(const Figure& figure) {
    Simulation::Person person(figure.x, figure.z, figure.height);
    person.girth = figure.girth;
    person.Do(PoseFrame, [figure](Simulation::Stance& stance, int) {
      stance.pose = figure.pose;
      stance.heading = figure.heading;
    });
    return person;
  }
};
