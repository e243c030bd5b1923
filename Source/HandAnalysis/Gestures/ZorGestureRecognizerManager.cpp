/*
 * Turns depth frames into gesture events. Update takes the frame into the history, refreshes the
 * background model, looks for new hands on search frames, moves the trackers and lets the enabled
 * recognizers judge the followed hands. Model and trackers feed each other: the change image tells
 * where to look for hands, and the trackers' mask and rectangles tell the model where hands are
 * followed. A listener may reset the manager in the middle of the reporting, which m_nResets makes
 * noticeable.
 */
#include "HandAnalysis/Gestures/ZorGestureRecognizerManager.h"

#include <algorithm>

#include "HandAnalysis/Detection/ZorHandDetector.h"
#include "HandAnalysis/Gestures/ZorClickGestureRecognizer.h"
#include "HandAnalysis/Gestures/ZorMovingHandCandidateGestureRecognizer.h"
#include "HandAnalysis/Gestures/ZorRaiseHandGestureRecognizer.h"
#include "HandAnalysis/Gestures/ZorSwipeGestureRecognizer.h"
#include "HandAnalysis/Gestures/ZorWaveGestureRecognizer.h"
#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

constexpr const char* LogMask = "GestureRecognizerManager";

using S = GestureManagerSettings;
constexpr Setting<S> ManagerSettings[] = {
    {"Resolution", &S::resolution, QQVGA, VGA, std::span(ResolutionNames).first<ResolutionCount>()},
    {"UseRobust", &S::useRobust},
    {"UseHeadTracking", &S::useHeadTracking},
};

GestureManagerSettings ReadManagerSettings(const std::string& configPath) {
  GestureManagerSettings settings;
  ReadSettings(configPath, "FocusRecognizer", ManagerSettings, settings);
  return settings;
}

// How many pixels a millimetre has at a depth, which may be any number.
float PixelsPerMm(const WorldPointConverter& converter, float depth) {
  constexpr float NearestMm = 1.0f;
  constexpr float FarthestMm = 65535.0f;
  // The limits apply before the conversion to int, which is undefined for numbers out of its
  // range. The order in std::max matters: if depth is NaN, the comparison fails and NearestMm is
  // kept.
  return converter.PixelsPerMm(
      converter.ClampDepth(static_cast<int>(std::min(std::max(NearestMm, depth), FarthestMm))));
}

// A hand that has not been measured yet, (0, 0), is told as 50 by 80 mm.
HandSize LimitHandSize(const HandSize& size) {
  constexpr HandSize SmallestMm = {50.0f, 80.0f};
  constexpr HandSize LargestMm = {150.0f, 250.0f};
  return {std::clamp(size.width, SmallestMm.width, LargestMm.width),
          std::clamp(size.height, SmallestMm.height, LargestMm.height)};
}

}  // namespace

// The members build on one another: the settings give the resolution, the frames shape the
// background model, and the slots are given its change image.
ZorGestureRecognizerManager::ZorGestureRecognizerManager(const xn::DepthGenerator& depth, const std::string& configPath)
    : m_settings(ReadManagerSettings(configPath)),
      m_frames(depth, m_settings.resolution),
      m_focusBgModel(m_frames),
      m_focusSlots(m_frames.Resolution(), m_focusBgModel.GetDiffFgImage(), m_settings.useRobust, configPath),
      m_recognizers{std::make_unique<ZorClickGestureRecognizer>(),
                    std::make_unique<ZorWaveGestureRecognizer>(),
                    std::make_unique<ZorRaiseHandGestureRecognizer>(),
                    std::make_unique<ZorSwipeGestureRecognizer>(XnVector3D{1, 0, 0}),
                    std::make_unique<ZorSwipeGestureRecognizer>(XnVector3D{-1, 0, 0}),
                    std::make_unique<ZorMovingHandCandidateGestureRecognizer>()} {
  // Recognizers begin enabled with an empty area, so they are switched off until EnableGesture
  // gives them one.
  for (const auto& recognizer : m_recognizers) {
    recognizer->ReadConfig(configPath);
    recognizer->Disable();
  }
  ZorHandDetector::Instance().Init(configPath);
  if (m_settings.useHeadTracking != 0) ZorExtremePointsReporter::Instance().Init(configPath);
}

// Converts the area to pixels and mm of depth once, so that each report needs only a simple box
// test. Without an area, the whole image counts, up to 9999 mm.
void ZorGestureRecognizerManager::EnableGesture(GestureType type, const Box3D<float>* area) {
  constexpr float FarthestMm = 9999.0f;
  const float right = static_cast<float>(m_frames.Converter().Width() - 1);
  const float bottom = static_cast<float>(m_frames.Converter().Height() - 1);
  Box3D<float> bounds = {0, 0, 0, right, bottom, FarthestMm};
  if (area != nullptr) {
    XnPoint3D nearCorner = {area->minX, area->minY, area->minZ};  // to the left and below
    // Written so that NaN, too, is treated as a depth not in front of the camera. A left bound of
    // 200 mm, scaled at almost no distance, would land far beyond the right edge; 0 puts it at the
    // centre column instead.
    if (!(nearCorner.Z > 0)) {
      // Close to the camera everything is beside the image. What lies to the right of it and above still begins there.
      nearCorner.X = std::min(nearCorner.X, 0.0f);
      nearCorner.Y = std::min(nearCorner.Y, 0.0f);
    }
    const XnPoint3D from = ToAreaPoint(nearCorner);
    const XnPoint3D to = ToAreaPoint({area->maxX, area->maxY, area->maxZ});
    bounds = {from.X, to.Y, from.Z, to.X, from.Y, to.Z};  // in the image, y grows downwards
  }
  Recognizer(type).Enable(bounds);
}

void ZorGestureRecognizerManager::DisableGesture(GestureType type) {
  Recognizer(type).Disable();
}

bool ZorGestureRecognizerManager::IsAnyGestureEnabled() const {
  return std::ranges::any_of(m_recognizers, [](const auto& r) { return r->IsEnabled(); });
}

// Gesture areas are boxes of pixels and depths.
XnPoint3D ZorGestureRecognizerManager::ToAreaPoint(const XnPoint3D& position) const {
  // At 0.1 pixels per mm and a centre of (80, 60), the point (200, 100, z) becomes (100, 50, z).
  // Area corners and reported positions both go through here, so they can be compared.
  const WorldPointConverter& converter = m_frames.Converter();
  const float scale = PixelsPerMm(converter, position.Z);
  return {position.X * scale + converter.CenterX(), converter.CenterY() - position.Y * scale, position.Z};
}

// The pixels in which some enabled gesture counts, and all from the upper left corner on.
Rect2D ZorGestureRecognizerManager::GetGestureAreaBounds() const {
  Box3D<float> bounds = {0, 0, 0, 0, 0, 0};
  for (const auto& recognizer : m_recognizers)
    if (recognizer->IsEnabled()) bounds.Add(recognizer->Area());
  // An area may reach beyond the image; in one 160 pixels wide, a bound of 200 becomes 159.
  const float right = static_cast<float>(m_frames.Converter().Width() - 1);
  const float bottom = static_cast<float>(m_frames.Converter().Height() - 1);
  return {0, 0, static_cast<int>(std::min(bounds.maxX, right)), static_cast<int>(std::min(bounds.maxY, bottom))};
}

void ZorGestureRecognizerManager::Update(const xn::DepthMetaData& frame) {
  constexpr uint32_t WarmUpFrames = 3;
  if (!IsAnyGestureEnabled()) {
    // What a hand did before must not count as a gesture that is enabled later.
    ForgetHands();
    return;
  }
  const uint32_t frameId = frame.FrameID();
  if (!m_firstFrameId) m_firstFrameId = frameId;
  LogLine(LogMask, XN_LOG_VERBOSE) << "Frame " << frameId;

  StageTimer timer("ZorTiming", LogMask);
  timer.Run(" - Downscale time: ", [&] { m_frames.Take(frame); });
  timer.Run(" - Depth2Shift time: ", [&] { m_frames.UpdateShiftMap(); });
  // If the first frame is 10, frames 10 to 12 only fill the history and 13 is the first to be
  // analysed. ForgetHands starts this anew.
  if (frameId - *m_firstFrameId < WarmUpFrames) return;

  // The mask and the rectangles are still those from before this frame's tracker update, which
  // comes further down.
  timer.Run(" - BG Model update time: ",
            [&] { m_focusBgModel.UpdateFrame(m_frames, m_focusSlots.OccupancyMask(), m_focusSlots.SlotRects()); });
  // New trackers are assigned before the update, so they take part in it in this very frame.
  if (IsSearchFrame(m_frames.Current(), m_frames.Previous())) FindNewHands(timer);
  timer.Run(" - Update trackers time: ", [&] { UpdateTrackers(); });
  timer.Run(" - Detect gestures time: ", [&] { ReportGestureStatus(); });
  timer.Total(" - Update total time: ");
}

void ZorGestureRecognizerManager::FindNewHands(StageTimer& timer) {
  const bool needsForearms =
      std::ranges::any_of(m_recognizers, [](const auto& r) { return r->IsEnabled() && r->NeedsForearmSearch(); });
  timer.Run(" - FindHandCandidates (no forearms) time: ", [&] { FindCandidates(false, m_candidates); });
  if (needsForearms)
    timer.Run(" - FindHandCandidates (with forearms) time: ", [&] { FindCandidates(true, m_candidatesWithForearm); });
  const int assigned = timer.Run(" - Assign trackers time: ", [&] {
    // Heads come first, since AssignTrackers rejects candidates that lie in one.
    FindNewHeads();
    return AssignTrackers(needsForearms);
  });
  LogLine(LogMask, XN_LOG_INFO) << "Assigned " << assigned << " new trackers";
}

void ZorGestureRecognizerManager::FindCandidates(bool withForearm, ZoPointBox& candidates) const {
  constexpr uint16_t AnyChange = 1;
  ZorHandDetector::Instance().FindHandCandidates(m_frames.Current(), GetGestureAreaBounds(),
                                                 &m_focusBgModel.GetDiffFgImage(), AnyChange, withForearm, candidates);
}

void ZorGestureRecognizerManager::FindNewHeads() const {
  if (m_settings.useHeadTracking != 0)
    ZorExtremePointsReporter::Instance().FindNewCandidates(m_frames.Current(), ExtremePointKind::Head, {},
                                                           GetGestureAreaBounds());
}

int ZorGestureRecognizerManager::AssignTrackers(bool needsForearms) {
  int assigned = 0;
  for (int label = 1; label < m_candidates.Count(); ++label) {
    const ZoCandidate& candidate = m_candidates[label];
    if (!candidate.Exists()) continue;
    // Both lists are matched by label. The one with forearms is refilled only when needsForearms
    // is set; otherwise it may hold an earlier frame's candidates and must not be read.
    const bool withForearm = needsForearms && m_candidatesWithForearm[label].Exists();
    // A hand that a slot already covers gets no second tracker, just a fresh forearm flag when
    // forearms were searched.
    FocusSlot* slot = m_focusSlots.FindCoveringSlot(candidate.pixelBox, candidate.position.Z);
    if (slot == nullptr && !IsInHeadRegion(candidate.position))
      assigned += m_focusSlots.AssignTrackers(m_frames, candidate.position, withForearm);
    else if (slot != nullptr && needsForearms)
      slot->withForearm = withForearm;
  }
  return assigned;
}

bool ZorGestureRecognizerManager::IsInHeadRegion(const XnPoint3D& position) const {
  return m_settings.useHeadTracking != 0 &&
         std::ranges::any_of(ZorExtremePointsReporter::Instance().GetPoints(), [&](const ZorReportedPoint& point) {
           return point.kind == ExtremePointKind::Head && point.bounds.Contains(position);
         });
}

void ZorGestureRecognizerManager::UpdateTrackers() {
  const ZoDepthMapContainer& frame = m_frames.Current();
  // The slots are handed a view of this list, not a copy, so it is rebuilt before the call and
  // must not change while the view is in use.
  m_headBoxes.Clear();
  if (m_settings.useHeadTracking != 0) {
    ZorExtremePointsReporter& reporter = ZorExtremePointsReporter::Instance();
    reporter.Update(frame);
    for (const ZorReportedPoint& point : reporter.GetPoints())
      if (point.kind == ExtremePointKind::Head) m_headBoxes.Add(point.bounds);
  }
  m_focusSlots.UpdateTrackers(frame, {m_headBoxes.begin(), m_headBoxes.end()});
}

void ZorGestureRecognizerManager::ReportGestureStatus() {
  // A listener may call Reset from within RunRecognizer. The slots are then no longer what this
  // loop was working on, so a changed count ends it at once, before Free is reached.
  const unsigned resets = m_nResets;
  for (FocusSlot& slot : m_focusSlots) {
    // A recognised gesture clears the trajectory, and this flag with it.
    const bool isLost = slot.trajectory.IsLost();
    if (slot.tracker.PreviousState() != TrackerState::Active && !isLost) continue;
    for (const auto& recognizer : m_recognizers) {
      if (recognizer->IsEnabled()) RunRecognizer(*recognizer, slot);
      if (m_nResets != resets) return;
    }
    if (isLost) slot.Free();
  }
}

void ZorGestureRecognizerManager::RunRecognizer(ZorGestureRecognizerBase& recognizer, FocusSlot& slot) {
  using enum GestureEventStatus;
  const ZoDepthMapContainer& frame = m_frames.Current();
  const GestureType type = recognizer.GetGestureType();
  // Run may overwrite the progress, so the old status has to be read first.
  const GestureEventStatus previous = slot.trajectory.Progress(type).status;
  const GestureReport report = recognizer.Run(slot.trajectory, frame.frameId, slot.withForearm, m_settings.useRobust);
  // A completed stage is told as long as it lasts, other progress once. A raised hand keeps no progress, so it is told
  // in every frame.
  if (report.status == previous && report.status != IntermediateStageCompleted) return;
  // Run has done its work by now: the area decides what is told, not what the trajectory
  // remembers.
  if (!recognizer.Area().Contains(ToAreaPoint(report.position))) return;

  const XnPoint3D& hand = slot.tracker.Position();
  LogLine(LogMask, XN_LOG_INFO) << "Frame: " << frame.frameId << "Status " << static_cast<int>(report.status)
                                << ", Currently at pos " << hand << " reported pos " << report.position << '\n';
  if (report.status == Recognized && m_settings.useHeadTracking != 0) ResetHeadTrackerAt(hand);
  // Size and id are read after Run. If it has cleared the trajectory, the event carries the new
  // id, while the size is still there.
  SendGestureEvent({frame.timestamp, type, report.status, hand, report.position,
                    LimitHandSize(slot.trajectory.GetHandSize()), slot.trajectory.TrajectoryId()});
}

// What makes a gesture is no head in the making.
void ZorGestureRecognizerManager::ResetHeadTrackerAt(const XnPoint3D& position) {
  ZorExtremePointsReporter& reporter = ZorExtremePointsReporter::Instance();
  for (const ZorReportedPoint& point : reporter.GetPoints()) {
    // Points already known as heads are left alone; of the others, the first that contains the
    // hand is reset, and the search ends there.
    if (point.kind == ExtremePointKind::Head || !point.bounds.Contains(position)) continue;
    reporter.ResetHeadTrackerNear(point);
    return;
  }
}

// The event holds copies, so it can still be logged when a listener has reset the slots during
// Notify.
void ZorGestureRecognizerManager::SendGestureEvent(const ZorGestureEventData& event) {
  Notify(event);
  LogLine("HandTrackerManager", XN_LOG_VERBOSE)
      << "sendgestureevent: "
      << "type: " << static_cast<int>(event.type) << "status " << static_cast<int>(event.status) << "current pos "
      << event.handPosition << "gesture pos " << event.gesturePosition << "time " << event.timestamp << "ID "
      << event.trajectoryId << '\n';
}

// A missing first frame marks that there is nothing to forget, so repeated calls while no gesture
// is enabled return at once. Otherwise the next frame begins a new warm-up, and the raised count
// tells a running ReportGestureStatus to stop.
void ZorGestureRecognizerManager::ForgetHands() {
  if (!m_firstFrameId) return;
  m_firstFrameId.reset();
  ++m_nResets;
  m_focusSlots.Reset();
}

// The background is reset even when ForgetHands finds nothing to do and returns early.
void ZorGestureRecognizerManager::Reset() {
  ForgetHands();
  m_focusBgModel.Reset();
}
