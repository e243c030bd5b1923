#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <string>

#include "HandAnalysis/SearchRegion.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "HandAnalysis/ZoLinearMotionPredictor.h"
#include "SensorUtilities/Geometry/Box3D.h"

// Whether a tracker has a hand.
enum class TrackerState {
  Active,    // follows a hand
  Lost,      // looks for it where it was last seen
  Inactive,  // free
};

// What every tracker reads from the section of its name.
struct HandTrackerBaseSettings {
  int32_t maxIterations = 5;          // steps from the predicted position to the hand's center, at most, in a frame
  float convergenceDistance = 10.0f;  // mm; a step of this length or less is the last one
  float lostTimeLimit = 1.0f;         // seconds for which a hand that is out of sight may come back
  // Where the hand is looked for. Only the size is in the file.
  SearchSize search = {{-75, -75, -75, 75, 75, 75}, {-200, -200, -200, 200, 200, 200}};
};

// Follows one hand from frame to frame. In every frame its owner first calls ComputePredictionAndBounds, then Update.
// The base keeps the state, the position and the region that is searched; a derived tracker finds the hand in it.
class ZorHandTrackerBase {
public:
  virtual ~ZorHandTrackerBase() = default;

  // Reads the section that LogName names.
  virtual void ReadConfig(const std::string& configPath);

  // Starts at a position. False, and no change, for one that is not in front of the camera.
  virtual bool Activate(const ZoDepthMapContainer& frame, const XnPoint3D& position);
  void ComputePredictionAndBounds(const ZoDepthMapContainer& frame);
  void Update(const ZoDepthMapContainer& frame);
  void Stop();

  uint32_t GetID() const { return m_nId; }
  void SetID(uint32_t id) { m_nId = id; }
  TrackerState PreviousState() const { return m_nPreviousState; }  // as the last frame ended
  TrackerState State() const { return m_nState; }                  // of the frame that is being worked on
  void SetState(TrackerState state) { m_nState = state; }
  const XnPoint3D& Position() const { return m_position; }
  const ZoLinearMotionPredictor& Predictor() const { return m_predictor; }
  const Rect2D& PixelBounds() const { return m_search.pixels; }
  const DepthRange& DepthBounds() const { return m_search.depths; }
  const Box3D<float>& HandBounds() const { return m_handBounds; }  // mm

protected:
  explicit ZorHandTrackerBase(const HandTrackerBaseSettings& settings = {}) : m_settings(settings) {}

  virtual const char* LogName() const { return "BaseTracker"; }

  // The steps of Update. Those before the last run only as long as the state is active.
  virtual void PrepareForSteps(const ZoDepthMapContainer&) {}
  virtual void StepToConvergence(const ZoDepthMapContainer& frame);
  virtual void Validate(const ZoDepthMapContainer&) {}
  virtual void UpdateTrackerState(const ZoDepthMapContainer& frame);

  // Finds the region to search around the position; the hand is lost when there is none.
  virtual void CheckBounds(const ZoDepthMapContainer& frame);
  // Moves the position onto the hand; false when there is none.
  virtual bool ComputeHandCenter(const ZoDepthMapContainer&, XnPoint3D&) { return true; }
  bool UpdateBoundsAndCenter(const ZoDepthMapContainer& frame);

  HandTrackerBaseSettings m_settings;
  uint32_t m_nId = 0;
  TrackerState m_nPreviousState = TrackerState::Inactive;
  TrackerState m_nState = TrackerState::Inactive;
  XnPoint3D m_position = {0, 0, 0};          // mm
  XnPoint3D m_previousPosition = {0, 0, 0};  // as the last frame ended
  ZoLinearMotionPredictor m_predictor;
  float m_fPredictionRadius = 0;  // mm that the predicted position may be off
  SearchRegion m_search;
  Box3D<float> m_handBounds;  // mm; what was searched when the hand was found
};
