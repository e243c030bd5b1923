#pragma once

#include <algorithm>
#include <vector>

#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Silhouette/BodySegmentation.h"

// For tests of the trackers: a synthetic person with what runs before them, the prediction and the body labels. The
// test plays the part of the pose choice.
//
//   TestFollowedPerson person(Simulation::Person(0, 2700).Wave(Simulation::Right));
//   const TrackerFrame frame = person.Begin(i);
//   tracker.Update(frame, person.previous.pose, person.motion, person.Labels());
//   person.End(frame, person.Truth());
class TestFollowedPerson : public TestTrackerScene {
public:
  explicit TestFollowedPerson(const Simulation::Person& person) : TestTrackerScene(person) { MakeTorsoModel(person); }

  TorsoModel torsoModel;
  MotionModel motion;
  PoseCandidate previous;

  // With the arguments of Show.
  template <class... Picture>
  TrackerFrame Begin(const Picture&... picture) {
    const TrackerFrame frame = Show(picture...);
    motion.Predict(frame.timestamp);
    m_segmentation.Run(frame, previous.pose, motion, torsoModel);
    return frame;
  }
  void End(const TrackerFrame& frame, const PoseCandidate& chosen) {
    previous = chosen;
    motion.AddObservation(chosen.pose, frame.timestamp);
  }

  const BodyLabels& Labels() const { return m_segmentation.Labels(); }

  // As if every part had been detected.
  PoseCandidate Truth() const {
    PoseCandidate truth;
    truth.pose = TruePose();
    truth.head.m_nSource = CandidateSource::ExtremePoint;
    truth.head.m_position = truth.pose.head - XnVector3D{0, 0, body.headSurfaceOffset};
    truth.head.m_fRadius = levels[QVGA].converter->LengthToPixels(truth.pose.head.Z, body.headHeight / 2);
    return truth;
  }

private:
  // A synthetic trunk is two upright capsules side by side.
  void MakeTorsoModel(const Simulation::Person& person) {
    const float radius = 0.06f * person.Height() * person.girth, flank = 0.75f * radius;
    const float top = body.torsoHeight / 2;
    const Segment3D axis{{flank, -top, 0}, {flank, top - radius, 0}};
    const CellGrid grid({-400, -500, -300, 400, 500, 300}, {40, 50, 30});
    torsoModel.SetSliceCount(TorsoModel::SliceCount, -top, top);
    torsoModel.surface.ResizeGrid(grid);
    for (int x = 0; x < grid.Counts().X; ++x)
      for (int y = 0; y < grid.Counts().Y; ++y)
        for (int z = 0; z < grid.Counts().Z; ++z) {
          const XnPoint3D p = grid.CellCenter({x, y, z});
          const float distance = std::sqrt(axis.DistanceSquaredToPoint({std::abs(p.X), p.Y, p.Z})) - radius;
          torsoModel.surface.Distances()[grid.Index({x, y, z})] = ToFixedPoint(distance, 0);
        }
    torsoModel.valid = true;
  }

  BodySegmentation m_segmentation{{}, {}};
};

// The value that this share of all does not exceed.
inline float QuantileOf(std::vector<float> values, float share) {
  std::ranges::sort(values);
  return values.empty() ? 0 : values[static_cast<size_t>(share * static_cast<float>(values.size() - 1))];
}
