/*
 * Follows one hand through depth frames: it builds a probability map around the expected place,
 * lets a mean shift search settle in it and then judges the result. StartTracking sets the first
 * position and hand size. In later frames CheckBounds sets the box that the maps cover,
 * PrepareForSteps fills them, StepToConvergence moves the position over them, and Validate and
 * UpdateTrackerState may still reject or shift what was found. The maps live in the scene, not in
 * the tracker, so PrepareForSteps has to fill them before the search or FindFieldOfViewEdge reads
 * them.
 */
#include "ZorHandTracker.h"

#include <algorithm>

#include "HandBoundaryCheck.h"
#include "Log.h"
#include "SettingsTable.h"

namespace {

using S = HandTrackerSettings;
constexpr Setting<S> TrackerSettings[] = {
    {"CheckHandBoundary", &S::checkHandBoundary},
    {"CheckHeadDetector", &S::checkHeadDetector},
    {"AdjustDepthBoundsByHistogram", &S::adjustDepthBoundsByHistogram},
    {"MuitipleTracking", &S::multipleTracking},
};

// Two boxes around the position, 90 and 240 wide along each axis. They travel in m_settings until
// SearchSettings hands them to the search.
HandTrackerBaseSettings BaseSettings() {
  HandTrackerBaseSettings settings;
  settings.search = {{-45, -45, -45, 45, 45, 45}, {-120, -120, -120, 120, 120, 120}};
  return settings;
}

}  // namespace

ZorHandTracker::ZorHandTracker(HandTrackingScene& scene)
    : ZorHandTrackerBase(BaseSettings()), m_scene(scene), m_headTracker(50, 200) {}

void ZorHandTracker::ReadConfig(const std::string& configPath, bool verbose) {
  ZorHandTrackerBase::ReadConfig(configPath, verbose);
  // The switches are read from the section that LogName names, the same one that the base reads.
  ReadSettings(configPath, LogName(), TrackerSettings, m_trackerSettings, verbose);
  m_headTracker.ReadConfig(configPath, verbose);
}

bool ZorHandTracker::StartTracking(const ZoDepthMapContainer& frame, const XnPoint3D& position, const HandSize& size) {
  // The negated comparison also refuses a NaN depth. The cap keeps the conversion to int in range:
  // 5e9 becomes 1000000, still beyond what a 16-bit depth map can hold.
  if (!(position.Z > 0) || static_cast<int>(std::min(position.Z, 1e6f)) > frame.MaxDepth()) return false;
  const XnPoint3D pixel = frame.converter->RealWorldToProjective(position);
  // A projection between -1 and 0 still counts as in view, since truncation makes it pixel 0. NaN
  // fails these comparisons and so counts as out of view.
  const bool isInView = pixel.X > -1 && pixel.X < static_cast<float>(frame.Width()) && pixel.Y > -1 &&
                        pixel.Y < static_cast<float>(frame.Height());
  if (!isInView || !Activate(frame, position)) return false;

  m_segmenter.Start(position);
  // Here a position answered by the segmenter means refusal, while UpdateTrackerState moves the
  // hand to it. Activate has already changed the tracker by now, so Stop must end it again.
  if (m_segmenter.Track(frame, nullptr, position, m_nId)) {
    Stop();
    return false;
  }
  BeginFrame();
  // Nothing of a hand followed earlier may reach the new one. With a leftover count of 4, for
  // example, a single frame with a head would end it in Validate.
  m_nHeadCounter = 0;
  m_nPreparedTime = NoTime;
  m_boundaryHistory.Clear();
  ComputePredictionAndBounds(frame);
  m_handBounds = ToWorldBounds(frame, m_search.pixels, m_search.depths);
  // A size of 0 by 0 stands for an unknown one and is measured around the position, which needs
  // the search region computed just before.
  const bool isMeasured = size.width != 0 || size.height != 0;
  m_size = isMeasured ? size : MeasureHandSize(frame, m_position, m_search.pixels);
  return true;
}

void ZorHandTracker::BeginFrame() {
  m_bForegroundPrepared = false;
  m_bHeadFound = false;
  m_fSearchScale = 1.0f;
}

void ZorHandTracker::CheckBounds(const ZoDepthMapContainer& frame, bool predicting) {
  constexpr float MapMarginMm = 100.0f;
  ZorHandTrackerBase::CheckBounds(frame, predicting);
  // Emptied first, so that a position without depth does not keep the box of an earlier frame.
  m_mapBox = Rect2D();
  if (!(m_position.Z > 0)) return;
  // The margin is a length in the world, so its width in pixels depends on the depth of the hand.
  // With a margin of 20, a box that begins at column 5 would begin at -15, hence the clipping.
  const int margin = static_cast<int>(frame.converter->LengthToPixels(m_position.Z, MapMarginMm));
  const Rect2D& box = m_search.pixels;
  m_mapBox =
      Rect2D{box.minX - margin, box.minY - margin, box.maxX + margin, box.maxY + margin}.ClippedTo(frame.Bounds());
}

// Each step works on what the one before left in the maps, so their order matters. The state may
// turn to Lost here, before the search has begun.
void ZorHandTracker::PrepareForSteps(const ZoDepthMapContainer& frame) {
  StageTimer timer("ZorTiming", "HandTrackerManager");
  ZorHandSegmentationState& maps = m_scene.maps;
  if (!m_bForegroundPrepared) m_scene.background.ComputeForegroundProbabilityMap(frame, m_mapBox, maps.Foreground());
  timer.Step(" - ZorHandTracker::ComputeForegroundProbabilityMap time: ", XN_LOG_VERBOSE);
  maps.Combine(frame, m_scene.background, m_mapBox);
  timer.Step(" - ZorHandTracker::ComputeProbabilityMap time: ", XN_LOG_VERBOSE);
  maps.KeepHand(m_scene.partition, m_nId, m_mapBox);
  maps.ExcludeBoxes(frame, m_mapBox, m_search.depths, m_scene.extremePoints);
  timer.Step(" - ZorHandTracker::m_combinedProb time: ", XN_LOG_VERBOSE);
  maps.Smooth(m_mapBox);
  timer.Step(" - ZorHandTracker::BoxFilter time: ", XN_LOG_VERBOSE);
  // Smoothing has carried something over to the other hands.
  maps.KeepHand(m_scene.partition, m_nId, m_mapBox);
  // Only a lost hand needs this, since the search might otherwise settle on a speck.
  if (m_previousState == TrackerState::Lost) maps.FilterOutSmallRegions(frame, m_mapBox, m_position.Z);
  timer.Step(" - ZorHandTracker::FilterOutSmallRegionsFromCombinedProbabilityMap time: ", XN_LOG_VERBOSE);

  // About the area of a square with sides of 32 mm.
  constexpr float MinProbableAreaMm2 = 1000.0f;
  if (maps.ProbableArea(frame, m_mapBox, m_search.depths, m_position.Z) < MinProbableAreaMm2) {
    m_state = TrackerState::Lost;
    LogLine("HandTracker", XN_LOG_VERBOSE) << "Tracker ID " << m_nId << " low probability area";
  }
  timer.Step(" - ZorHandTracker::PrepareForSteps time: ", XN_LOG_VERBOSE);

  // The frame before can only be compared when this tracker has made its map.
  const bool knowsPreviousFrame = m_scene.frames.Previous().timestamp == m_nPreparedTime;
  // Must follow the comparison above, which needs the time of this tracker's last map.
  m_nPreparedTime = frame.timestamp;
  if (knowsPreviousFrame && m_previousState == TrackerState::Active && m_state == TrackerState::Active)
    ApplyMultipleTracking(frame);
}

MeanShiftSettings ZorHandTracker::SearchSettings() const {
  return {m_settings.maxIterations, m_settings.convergenceDistance, m_settings.search,
          m_trackerSettings.adjustDepthBoundsByHistogram != 0};
}

// Region and prediction radius grow or shrink by the same m_fSearchScale. A negative count means
// that the search failed; position and bounds are taken over even then, but the state becomes
// Lost.
int ZorHandTracker::StepToConvergence(const ZoDepthMapContainer& frame) {
  HandSearch hand = CurrentSearch();
  const int iterations =
      Converge(frame, m_scene.maps.Combined(), SearchSettings().Scaled(m_fSearchScale),
               m_fPredictionRadius * m_fSearchScale, m_predictor.Last().position, m_segmenter.Direction(), hand);
  m_position = hand.position;
  m_search = hand.region;
  m_handBounds = hand.handBounds;
  if (iterations < 0) m_state = TrackerState::Lost;
  return iterations;
}

// The head tracker is started afresh at the hand, so nothing carries over from earlier calls. The
// limit is 0.65 of the hand's height: for a hand of 180 mm, a search distance above 117 mm means a
// head.
bool ZorHandTracker::IsHead(const ZoDepthMapContainer& frame) {
  constexpr float SearchDistanceMm = 150.0f;
  constexpr float HeadToHandHeight = 0.5f * 1.3f;
  m_headTracker.Start(frame, m_position, SearchDistanceMm);
  m_headTracker.Update(frame);
  return m_headTracker.SearchDistance() > m_size.height * HeadToHandHeight;
}

// An active hand can end here in two ways: a head makes it Lost or, after repeated findings,
// Inactive, and a failed boundary check makes it Lost.
void ZorHandTracker::Validate(const ZoDepthMapContainer& frame) {
  constexpr int HeadCounterLimit = 5;
  if (m_state != TrackerState::Active) return;

  m_bHeadFound = m_trackerSettings.checkHeadDetector != 0 && m_headDetector.DetectAtPosition(frame, m_position, true);
  if (m_bHeadFound && m_previousState == TrackerState::Lost) {
    LogLine("HandTracker", XN_LOG_VERBOSE) << "Tracker ID " << m_nId << " head detected in lost state";
    m_state = TrackerState::Lost;
    return;
  }
  // A detection that IsHead does not confirm leaves the counter as it is; UpdateTrackerState
  // resets it only when nothing was detected. So the five confirmations need not come in adjacent
  // frames.
  if (m_bHeadFound && IsHead(frame)) {
    ++m_nHeadCounter;
    LogLine("HandTracker", XN_LOG_VERBOSE)
        << "Tracker ID " << m_nId << " head detected: counter=" << m_nHeadCounter << '/' << HeadCounterLimit;
    if (m_nHeadCounter >= HeadCounterLimit) {
      // Both states are set, so that the previous one does not go on telling of a hand that was
      // followed.
      m_previousState = m_state = TrackerState::Inactive;
      return;
    }
  }

  if (m_trackerSettings.checkHandBoundary == 0) return;
  const bool isEnclosed = IsHandEnclosed(frame, m_scene.partition, m_position, m_nId);
  // The history counts failures: 1 is a frame whose boundary check failed.
  m_boundaryHistory.Push(isEnclosed ? 0 : 1);
  if (!isEnclosed) {
    LogLine("HandTracker", XN_LOG_VERBOSE) << "Tracker ID " << m_nId << " failed boundary check";
    m_state = TrackerState::Lost;
  }
}

void ZorHandTracker::UpdateTrackerState(const ZoDepthMapContainer& frame) {
  ZorHandTrackerBase::UpdateTrackerState(frame);
  if (!m_bHeadFound) m_nHeadCounter = 0;
  if (m_state != TrackerState::Active) return;
  if (const std::optional<XnPoint3D> moved = m_segmenter.Track(frame, &m_scene.partition, m_position, m_nId)) {
    m_position = *moved;
    // The predictor starts again from the new place, so that the jump does not pass for motion of
    // the hand.
    m_predictor.Reset(m_position, frame.timestamp);
  }
}

// The first hand pixel near a border, row by row from the top, decides. With 160 columns, columns
// 0 to 2 are Left and 157 to 159 are Right. In a corner the sides win over Top and Bottom, because
// they are asked first.
ImageEdge ZorHandTracker::FindFieldOfViewEdge() const {
  constexpr int Margin = 2;
  const Array2D<int32_t>& hand = m_scene.maps.Combined();
  const Rect2D& box = m_search.pixels;
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x) {
      if (hand(x, y) == 0) continue;
      if (x <= Margin) return ImageEdge::Left;
      if (x >= hand.Columns() - 1 - Margin) return ImageEdge::Right;
      if (y <= Margin) return ImageEdge::Top;
      if (y >= hand.Rows() - 1 - Margin) return ImageEdge::Bottom;
    }
  return ImageEdge::None;
}
