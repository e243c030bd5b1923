#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <string>

#include "Box3D.h"
#include "MotionPredictor.h"
#include "Rect2D.h"
#include "ZoDepthMapContainer.h"

enum class TrackerState {
  Active,    // follows a hand
  Lost,      // looks for it where it was last seen
  Inactive,  // free
};

// An interval of depths, bounds included. A default one is empty.
struct DepthRange {
  int min = std::numeric_limits<int>::max();
  int max = std::numeric_limits<int>::min();

  bool IsEmpty() const { return min > max; }
  bool Contains(int depth) const { return min <= depth && depth <= max; }
};

struct HandTrackerBaseSettings {
  int maxIterations = 5;                                         // "MaxIterations"
  float lostTimeLimit = 1.0f;                                    // "LostTrackingRecoveryTimeLimit", seconds
  float convergenceDistance = 10.0f;                             // "ConvergenceDistanceThreshold", mm
  Box3D<float> searchSize = {-75, -75, -75, 75, 75, 75};         // "SearchBoundsSizeRW", mm around the position
  Box3D<float> searchLimit = {-200, -200, -200, 200, 200, 200};  // however uncertain the position is
};

// Follows one hand from frame to frame. In every frame its owner first calls ComputePredictionAndBounds, then Update.
// The base keeps the state, the position and the region that is searched; a derived tracker finds the hand in it.
class ZorHandTrackerBase {
public:
  virtual ~ZorHandTrackerBase() = default;

  // Reads the section that LogName names. The last step of a derived tracker's set-up.
  virtual void ReadConfig(const std::string& configPath, bool verbose);

  // Starts at a position with a depth above 0; false, and no change, for any other.
  virtual bool Activate(const ZoDepthMapContainer& frame, const XnPoint3D& position);
  void ComputePredictionAndBounds(const ZoDepthMapContainer& frame);
  void Update(const ZoDepthMapContainer& frame);
  void Stop();

  uint32_t GetID() const { return m_nId; }
  void SetID(uint32_t id) { m_nId = id; }
  TrackerState PreviousState() const { return m_previousState; }  // as the last frame ended
  TrackerState State() const { return m_state; }                  // of the frame that is being worked on
  void SetState(TrackerState state) { m_state = state; }
  const XnPoint3D& Position() const { return m_position; }
  const ZoLinearMotionPredictor& Predictor() const { return m_predictor; }
  const Rect2D& PixelBounds() const { return m_pixelBounds; }
  const DepthRange& DepthBounds() const { return m_depthBounds; }
  const Box3D<float>& HandBounds() const { return m_handBounds; }

protected:
  explicit ZorHandTrackerBase(const HandTrackerBaseSettings& settings = {}) : m_settings(settings) {}

  // The steps of Update and what they are made of.
  virtual const char* LogName() const { return "BaseTracker"; }
  virtual void PrepareForSteps(const ZoDepthMapContainer&) {}
  // Moves the position until it rests; answers the number of iterations.
  virtual int StepToConvergence(const ZoDepthMapContainer& frame);
  virtual void Validate(const ZoDepthMapContainer&) {}
  virtual void UpdateTrackerState(const ZoDepthMapContainer& frame);
  // The region to search around the position; lost when it is empty. "predicting": before the steps of the frame.
  virtual void CheckBounds(const ZoDepthMapContainer& frame, bool predicting);
  // Moves the position onto the hand; false when there is none.
  virtual bool ComputeHandCenter(const ZoDepthMapContainer&, XnPoint3D&) { return true; }
  virtual bool UpdateBoundsAndCenter(const ZoDepthMapContainer& frame);
  // The box in the world that the searched pixels and depths span.
  void UpdateHandBounds(const ZoDepthMapContainer& frame);

  HandTrackerBaseSettings m_settings;
  uint32_t m_nId = 0;
  TrackerState m_previousState = TrackerState::Inactive;
  TrackerState m_state = TrackerState::Inactive;
  XnPoint3D m_position = {0, 0, 0};  // mm
  XnPoint3D m_previousPosition = {0, 0, 0};
  ZoLinearMotionPredictor m_predictor;
  float m_fPredictionRadius = 0;  // mm
  Box3D<float> m_searchBox;       // mm around the position
  Rect2D m_pixelBounds;
  DepthRange m_depthBounds;
  Box3D<float> m_handBounds;
};
