#pragma once

#include <algorithm>
#include <cmath>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Silhouette/BodySegmentation.h"

// For tests of the stages that read body labels: a synthetic person who is labelled from the pose of the frame before.
//
//   TestLabelledScene test(person);
//   test.Show(0);
//   test.Choose(test.TruePose());
//   const TrackerFrame frame = test.ShowLabelled(1);
class TestLabelledScene : public TestTrackerScene {
public:
  explicit TestLabelledScene(const Simulation::Person& person, const ResolutionSettings& resolutions = {},
                             int workLevel = QQVGA)
      : TestTrackerScene(person, workLevel), segmentation({}, resolutions) {
    ModelTorso(person.Height());
  }

  TorsoModel torsoModel;
  MotionModel motion;
  SkeletonPose previous;
  BodySegmentation segmentation;

  TrackerFrame ShowLabelled(int frame) { return Label(Show(frame)); }
  TrackerFrame Label(const TrackerFrame& frame) {
    motion.Predict(frame.timestamp);
    segmentation.Run(frame, previous, motion, torsoModel);
    return frame;
  }
  // Ends the frame that was shown last.
  void Choose(const SkeletonPose& pose) {
    previous = pose;
    motion.AddObservation(pose, SensorDataStore::Instance().Timestamp());
  }

private:
  // A synthetic trunk is two upright rods side by side.
  void ModelTorso(float personHeight) {
    const float rodRadius = 0.06f * personHeight, rodOffset = 0.045f * personHeight, top = body.torsoHeight / 2;
    torsoModel.valid = true;
    torsoModel.bottom = -top;
    torsoModel.top = top;
    torsoModel.boundingBox = {-rodOffset - rodRadius, -top, -rodRadius, rodOffset + rodRadius, top, rodRadius};
    const CellGrid grid(torsoModel.boundingBox.WidenedBy(100), {30, 36, 20});
    torsoModel.surface.ResizeGrid(grid);
    for (int x = 0; x < grid.Counts().X; ++x) {
      for (int y = 0; y < grid.Counts().Y; ++y) {
        for (int z = 0; z < grid.Counts().Z; ++z) {
          const XnPoint3D p = grid.CellCenter({x, y, z});
          const float distance = std::max(std::hypot(std::abs(p.X) - rodOffset, p.Z) - rodRadius, std::abs(p.Y) - top);
          torsoModel.surface.Distances()[grid.Index({x, y, z})] = ToFixedPoint(distance, 0);
        }
      }
    }
    torsoModel.surface.ComputeNormals();
  }
};
