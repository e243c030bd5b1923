#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "HandAnalysis/Detection/ZorExtremePointsReporter.h"
#include "HandAnalysis/Tracking/AdditionalHandSearch.h"
#include "HandAnalysis/Tracking/HandMask.h"
#include "HandAnalysis/Tracking/ZorHandEventRecord.h"
#include "HandAnalysis/Tracking/ZorHandTracker.h"
#include "HandAnalysis/Tracking/ZorSatelliteTracker.h"
#include "SensorUtilities/Reports/ZoEventGenerator.h"

// Section "HandTrackerManager".
struct HandTrackerManagerSettings {
  int32_t allowMultipleHands = 1;    // 1: look for further hands beside a followed one
  int32_t trackAdditionalHands = 0;  // 1: follow them too
  // How far (mm) a further hand may be from a followed one.
  float additionalHandsSearchBoundsX = 400.0f;  // to the left and to the right
  float additionalHandsSearchBoundsY = 100.0f;  // above and below
  float additionalHandsSearchBoundsZ = 200.0f;  // in front and behind
  // The distance of the nearest hand (mm) chooses the pictures in which all are tracked.
  int32_t adaptiveDownscaleClosestVGA = 4000;   // from here on 640x480
  int32_t adaptiveDownscaleClosestQVGA = 2500;  // from here on 320x240, below it 160x120
  int32_t useExtremesTracking = 1;              // 1: follow heads as well, so that no hand jumps to one
};

// Follows up to five hands from positions that the application gives, and tells its listeners what becomes of them.
// Listeners may start and stop hands.
class ZorHandTrackerManager : public ZoEventGenerator<ZorHandEventRecord> {
public:
  // Throws SensorError when the depth node does not offer what is needed.
  ZorHandTrackerManager(const xn::DepthGenerator& depth, const std::string& configPath);

  // Takes in the next frame.
  void Update(const xn::DepthMetaData& frame);

  // Starts to follow the hand at a position (mm) of this frame. Answers its id, or 0 when there is no hand, when it is
  // followed already, or when there are five.
  uint32_t StartTracking(const xn::DepthMetaData& frame, const XnPoint3D& position);
  bool StopTracking(uint32_t id);
  void StopTrackingAll();

  int WorkingResolution() const { return m_scene.frames.Resolution(); }  // of the last frame

private:
  // A hand from its start to its end. An ended one stays in the list as long as somebody walks it.
  struct Hand {
    ZorHandTracker* tracker;
    ZorSatelliteTracker* satellite;
    bool isAnnounced = false;  // all listeners know of it
    bool hasEnded = false;
  };
  class Walk;

  int ChooseResolution(const xn::DepthMetaData& frame) const;
  void ResizeBuffers(int resolution);

  // The steps of an update.
  void UpdateResolution(const xn::DepthMetaData& frame);
  void TakeFrame(const xn::DepthMetaData& frame, bool withShifts);
  void UpdateExtremePoints();
  void UpdateTrackedHands();
  void UpdateBackgroundModel();
  void FindAdditionalHands();

  // The steps of UpdateTrackedHands.
  void PredictHands();
  void FixOverlappingTrackers();
  void UpdateHandPartition();
  void LoseTouchingHands();
  void UpdateTrackers();
  void ReportTrackedHands();

  void UpdateSatellite(const Hand& hand, bool wasActive);

  uint32_t StartHand(const XnPoint3D& position);
  void ForgetBackgroundOf(const XnPoint3D& hand, const XnVector3D& direction);
  std::size_t FindFreeTracker() const;
  void EndHand(Hand& hand);
  int HandCount() const;

  ZorHandEventRecord MakeRecord(HandEvent event, const ZorHandTracker& tracker) const;

  HandTrackerManagerSettings m_settings;
  HandTrackingScene m_scene;
  HandMask m_handMask;
  std::vector<std::unique_ptr<ZorHandTracker>> m_trackers;
  std::vector<std::unique_ptr<ZorSatelliteTracker>> m_satellites;  // one for each tracker
  std::vector<Hand> m_hands;                                       // in the order in which they started
  ZorHandPartition::HandPairs m_touchingHands;
  AdditionalHandSearch m_additionalHands;
  int m_nWalks = 0;
  uint32_t m_nNextHandId = 1;
  uint32_t m_nFrameId = 0;  // of the last frame that was taken in
  int64_t m_nTimestamp = 0;
};
