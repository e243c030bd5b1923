#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <string>
#include <vector>

#include "HandAnalysis/Tracking/HandSegmenter.h"
#include "HandAnalysis/Tracking/MeanShift.h"
#include "HandAnalysis/Tracking/ZorHandBackgroundModel.h"
#include "HandAnalysis/Tracking/ZorHandEventRecord.h"
#include "HandAnalysis/Tracking/ZorHandPartition.h"
#include "HandAnalysis/Tracking/ZorHandSegmentationState.h"
#include "HandAnalysis/Tracking/ZorHandTrackerBase.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "HandAnalysis/ZorMultiResDepthMapContainer.h"
#include "SensorUtilities/Containers/CyclicHistory.h"

// What the trackers of one manager work on together.
struct HandTrackingScene {
  explicit HandTrackingScene(const xn::DepthGenerator& depth) : frames(depth) {}

  ZorMultiResDepthMapContainer frames;
  ZorHandBackgroundModel background;
  ZorHandPartition partition;
  Array2D<uint16_t> foreground;             // its probability, 0 to 1000, where somebody has looked
  std::vector<Box3D<float>> extremePoints;  // mm; heads and the like, which are no hands
};

// Section "HandTracker", beside the settings of every tracker. Each is a switch: 0 is off.
struct HandTrackerSettings {
  int32_t checkHandBoundary = 1;             // a hand must end on all sides but that of its arm
  int32_t checkHeadDetector = 1;             // a hand must not be a head
  int32_t adjustDepthBoundsByHistogram = 0;  // cut off what lies behind a gap in depth
  int32_t multipleTracking = 1;  // try several sizes of the search; keep the one that leads back to the start
};

// Follows the hand that an application points out.
class ZorHandTracker : public ZorHandTrackerBase {
public:
  explicit ZorHandTracker(HandTrackingScene& scene);
  void ReadConfig(const std::string& configPath) override;

  // False when there can be no hand.
  bool StartTracking(const ZoDepthMapContainer& frame, const XnPoint3D& position);

  // To be called before the prediction of every frame.
  void BeginFrame();
  // The foreground map of this frame is there already, for the whole map box.
  void SetForegroundPrepared() { m_bForegroundPrepared = true; }

  // A hand pixel lies this close to an edge of the image.
  ImageEdge FindFieldOfViewEdge() const;

  void Validate(const ZoDepthMapContainer& frame) override;

  // Another tracker has found the hand: goes on from there.
  void TakeOver(const ZorHandTracker& finder);

  // The maps that the hand is searched in.
  virtual const ZorHandSegmentationState& Maps() const { return m_maps; }
  const Rect2D& MapBox() const { return m_mapBox; }
  const XnVector3D& Direction() const { return m_segmenter.Direction(); }
  // 1 for a frame in which the hand had no outline, else 0.
  const CyclicHistory<int, 10>& BoundaryHistory() const { return m_boundaryHistory; }

protected:
  const char* LogName() const override { return "HandTracker"; }
  void PrepareForSteps(const ZoDepthMapContainer& frame) override;
  void StepToConvergence(const ZoDepthMapContainer& frame) override;
  void UpdateTrackerState(const ZoDepthMapContainer& frame) override;
  void CheckBounds(const ZoDepthMapContainer& frame) override;

  static bool IsInView(const ZoDepthMapContainer& frame, const XnPoint3D& position);
  // Starts at a position in view. False when it is on an elbow instead; the tracker has started all the same.
  bool StartInView(const ZoDepthMapContainer& frame, const XnPoint3D& position);

  // Chooses the scale of this frame's search; the hand may turn out lost.
  void ApplyMultipleTracking(const ZoDepthMapContainer& frame);

  HandTrackerSettings m_trackerSettings;
  HandTrackingScene& m_scene;

private:
  MeanShiftSettings SearchSettings() const;
  HandSearch CurrentSearch() const { return {m_position, m_search, m_mapBox, m_handBounds}; }
  // The hand is lost when too little in its search region can be one.
  void CheckProbableArea(const ZoDepthMapContainer& frame);

  Rect2D m_mapBox;  // where the probability maps are made: the searched pixels with a margin
  ZorHandSegmentationState m_maps;
  float m_fSearchScale = 1.0f;
  HandSegmenter m_segmenter;
  CyclicHistory<int, 10> m_boundaryHistory;
  int m_nHeadCounter = 0;  // frames with a head in place of the hand
  bool m_bHeadFound = false;
  bool m_bForegroundPrepared = false;
};
