/*
 * Starts a second search under the hand's own id, at the position predicted for the frame, and
 * runs it on the maps of the hand's tracker.
 */
#include "HandAnalysis/Tracking/ZorSatelliteTracker.h"

bool ZorSatelliteTracker::StartAsSatellite(const ZoDepthMapContainer& frame) {
  const XnPoint3D expected = m_hand.Predictor().Predict(frame.timestamp).position;
  if (!IsInView(frame, expected)) return false;
  m_nId = m_hand.GetID();
  // From an elbow the search may well lead back to the hand.
  StartInView(frame, expected);
  m_previousPosition = expected;
  m_predictor = ZoLinearMotionPredictor(m_hand.Predictor().Last());
  return true;
}

void ZorSatelliteTracker::PrepareForSteps(const ZoDepthMapContainer& frame) {
  // Without a map of this very frame there is nothing to search.
  if (Maps().MapOf(frame) == nullptr)
    m_nState = TrackerState::Lost;
  else
    ApplyMultipleTracking(frame);
}
