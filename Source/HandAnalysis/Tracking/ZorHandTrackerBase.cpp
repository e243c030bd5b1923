/*
 * Runs the frame cycle that the trackers have in common. ComputePredictionAndBounds treats each
 * tracker in use as active and sets the region to search; Update runs the steps while the hand is
 * not lost, settles the state and copies state and position into their previous counterparts.
 * Until that copy, m_nPreviousState holds the outcome of the last frame, on which both methods
 * depend.
 */
#include "HandAnalysis/Tracking/ZorHandTrackerBase.h"

#include <cmath>
#include <sstream>

#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Settings/INIFileCache.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

using S = HandTrackerBaseSettings;
constexpr Setting<S> BaseSettings[] = {
    {"MaxIterations", &S::maxIterations, 0, 100},
    {"LostTrackingRecoveryTimeLimit", &S::lostTimeLimit},
    {"ConvergenceDistanceThreshold", &S::convergenceDistance},
};

// A box as six numbers: min and max of x, then of y, then of z.
void ReadINIBox3D(const std::string& path, std::string_view section, const std::string& key, Box3D<float>& box) {
  // A missing key gives an empty text. The box is replaced only when all six numbers could be
  // read, so an incomplete entry changes nothing. "-10 20 -30 40 -50 60" gives the minima -10,
  // -30, -50 and the maxima 20, 40, 60.
  std::istringstream text(INIFileCache::Instance().GetValue(path, section, key).value_or(""));
  Box3D<float> read;
  if (text >> read.minX >> read.maxX >> read.minY >> read.maxY >> read.minZ >> read.maxZ) box = read;
}

// The microseconds are subtracted as integers first, for a float cannot hold large timestamps
// exactly.
float Seconds(int64_t from, int64_t to) {
  return static_cast<float>(to - from) * 1e-6f;
}

}  // namespace

void ZorHandTrackerBase::ReadConfig(const std::string& configPath) {
  ReadSettings(configPath, LogName(), BaseSettings, m_settings);
  ReadINIBox3D(configPath, LogName(), "SearchBoundsSizeRW", m_settings.search.size);
}

bool ZorHandTrackerBase::Activate(const ZoDepthMapContainer& frame, const XnPoint3D& position) {
  // A NaN would slip through the test for Z <= 0, hence the checks for finite numbers.
  if (!std::isfinite(position.X) || !std::isfinite(position.Y) || !std::isfinite(position.Z) || position.Z <= 0)
    return false;
  m_nPreviousState = m_nState = TrackerState::Active;
  m_position = position;
  m_predictor.Reset(position, frame.timestamp);
  return true;
}

void ZorHandTrackerBase::Stop() {
  m_nPreviousState = m_nState = TrackerState::Inactive;
  m_predictor.Reset({0, 0, 0}, 0);
}

void ZorHandTrackerBase::ComputePredictionAndBounds(const ZoDepthMapContainer& frame) {
  if (m_nPreviousState == TrackerState::Inactive) return;
  // A lost hand gets a new chance in every frame; CheckBounds or a later step may take it away
  // again.
  m_nState = TrackerState::Active;
  const ZoLinearMotionPredictor::Prediction prediction = m_predictor.Predict(frame.timestamp);
  m_fPredictionRadius = prediction.radius;
  // A lost hand is searched where it was last seen, in a region that grows with the time.
  m_position = m_nPreviousState == TrackerState::Lost ? m_predictor.Last().position : prediction.position;
  CheckBounds(frame);
}

void ZorHandTrackerBase::Update(const ZoDepthMapContainer& frame) {
  if (m_nPreviousState == TrackerState::Inactive) return;
  StageTimer timer("ZorTiming", "HandTrackerManager");
  // A call through a pointer to a virtual method still reaches the override of the derived
  // tracker.
  const auto runWhileActive = [&](std::string_view text, void (ZorHandTrackerBase::*step)(const ZoDepthMapContainer&)) {
    if (m_nState == TrackerState::Active) (this->*step)(frame);
    timer.Step(text, XN_LOG_VERBOSE);
  };
  runWhileActive(" - ZorHandTrackerBase::PrepareForSteps time: ", &ZorHandTrackerBase::PrepareForSteps);
  runWhileActive(" - ZorHandTrackerBase::StepToConvergence time: ", &ZorHandTrackerBase::StepToConvergence);
  runWhileActive(" - ZorHandTrackerBase::Validate time: ", &ZorHandTrackerBase::Validate);
  UpdateTrackerState(frame);
  timer.Step(" - ZorHandTrackerBase::UpdateTrackerState time: ", XN_LOG_VERBOSE);
  m_nPreviousState = m_nState;
  m_previousPosition = m_position;
}

// Ends when a step is no longer than the rest distance, when the hand is lost or when the limit is
// reached. With 10 mm, a step of 30 goes on, for 900 is more than 100.
void ZorHandTrackerBase::StepToConvergence(const ZoDepthMapContainer& frame) {
  const float squaredRestDistance = m_settings.convergenceDistance * m_settings.convergenceDistance;
  for (int i = 0; i < m_settings.maxIterations; ++i) {
    const XnPoint3D before = m_position;
    if (!UpdateBoundsAndCenter(frame) || SquaredDistance3(m_position, before) <= squaredRestDistance) break;
  }
  m_handBounds = ToWorldBounds(frame, m_search.pixels, m_search.depths);
}

bool ZorHandTrackerBase::UpdateBoundsAndCenter(const ZoDepthMapContainer& frame) {
  CheckBounds(frame);
  // CheckBounds reports a loss through the state, not by a return value.
  if (m_nState != TrackerState::Active) return false;
  if (ComputeHandCenter(frame, m_position)) return true;
  LogLine("HandTracker", XN_LOG_VERBOSE) << "Tracker ID " << m_nId
                                         << " failed to compute hand center, changed to state 'lost'";
  m_nState = TrackerState::Lost;
  return false;
}

void ZorHandTrackerBase::CheckBounds(const ZoDepthMapContainer& frame) {
  m_search =
      ComputeSearchRegion(frame, m_position, m_fPredictionRadius, m_predictor.Last().position, m_settings.search);
  if (!m_search.IsEmpty()) return;
  LogLine("HandTracker", XN_LOG_VERBOSE) << "Tracker ID " << m_nId << " empty bounds, changed to state 'lost'";
  m_nState = TrackerState::Lost;
}

// While the hand is lost the predictor is not updated, so its last time stays that of the last
// sighting and the limit counts from there. The comparison is strict: a hand is given up after the
// limit, not at it.
void ZorHandTrackerBase::UpdateTrackerState(const ZoDepthMapContainer& frame) {
  if (m_nState == TrackerState::Active) {
    m_predictor.Update(m_position, frame.timestamp);
  } else if (m_nState == TrackerState::Lost) {
    m_position = m_predictor.Last().position;
    if (Seconds(m_predictor.Last().time, frame.timestamp) > m_settings.lostTimeLimit) {
      m_nState = TrackerState::Inactive;
      LogLine("HandTracker", XN_LOG_VERBOSE) << "Tracker ID " << m_nId << " changed to state 'inactive'";
    }
  }
}
