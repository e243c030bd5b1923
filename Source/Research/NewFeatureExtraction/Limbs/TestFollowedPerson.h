#pragma once

#include <algorithm>
#include <vector>

#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Silhouette/TestLabelledScene.h"

// For tests of the trackers: a synthetic person with what runs before them, the prediction and the body labels. The
// test plays the part of the pose choice.
//
//   TestFollowedPerson person(Simulation::Person(0, 2700).Wave(Simulation::Right));
//   const TrackerFrame frame = person.Begin(i);
//   tracker.Update(frame, person.last.pose, person.motion, person.Labels());
//   person.End(person.Truth());
class TestFollowedPerson : public TestLabelledScene {
public:
  using TestLabelledScene::TestLabelledScene;

  PoseCandidate last;  // that was chosen

  // Shows and labels the next frame. The arguments are those of Show.
  template <class... Picture>
  TrackerFrame Begin(const Picture&... picture) {
    previous = last.pose;
    return Label(Show(picture...));
  }
  void End(const PoseCandidate& chosen) {
    last = chosen;
    Choose(chosen.pose);
  }

  const BodyLabels& Labels() const { return segmentation.Labels(); }

  // The true pose, as if every part had been detected.
  PoseCandidate Truth() const {
    PoseCandidate truth;
    truth.pose = TruePose();
    truth.head.m_nSource = CandidateSource::ExtremePoint;
    truth.head.m_position = truth.pose.head - XnVector3D{0, 0, body.headSurfaceOffset};
    truth.head.m_fRadius = levels[QVGA].converter->LengthToPixels(truth.pose.head.Z, body.headHeight / 2);
    return truth;
  }
};

// The value that this share of all does not exceed.
inline float QuantileOf(std::vector<float> values, float share) {
  std::ranges::sort(values);
  return values.empty() ? 0 : values[static_cast<size_t>(share * static_cast<float>(values.size() - 1))];
}
