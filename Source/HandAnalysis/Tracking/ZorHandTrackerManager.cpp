/*
 * Turns a stream of depth frames into hands with IDs and into events for listeners. Update takes
 * the frame, predicts the hands, divides the foreground among them, moves the trackers, reports,
 * teaches the background and then looks for further hands. A fixed pool of trackers, each paired
 * with a satellite, works on one shared scene. Listeners may start and stop hands from within an
 * event, so ended hands are first marked, and removed when nobody walks the list any more.
 */
#include "HandAnalysis/Tracking/ZorHandTrackerManager.h"

#include <algorithm>
#include <limits>

#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

using S = HandTrackerManagerSettings;
constexpr double MaxShort = std::numeric_limits<int16_t>::max();
constexpr Setting<S> ManagerSettings[] = {
    {"AllowMultipleHands", &S::allowMultipleHands},
    {"TrackAdditionalHands", &S::trackAdditionalHands},
    {"AdaptiveDownscaleClosestVGA", &S::adaptiveDownscaleClosestVGA, -MaxShort, MaxShort},
    {"AdaptiveDownscaleClosestQVGA", &S::adaptiveDownscaleClosestQVGA, -MaxShort, MaxShort},
    {"UseExtremesTracking", &S::useExtremesTracking},
    {"AdditionalHandsSearchBoundsX", &S::additionalHandsSearchBoundsX},
    {"AdditionalHandsSearchBoundsY", &S::additionalHandsSearchBoundsY},
    {"AdditionalHandsSearchBoundsZ", &S::additionalHandsSearchBoundsZ},
};

// In too many of its last frames the tracker had no hand's outline before it.
bool HasPoorOutline(const ZorHandTracker& tracker) {
  // With fewer than 4 frames there is no verdict. More than four in ten must have failed: of 10
  // frames 4 failures are accepted and 5 are poor, of 4 frames 1 is accepted and 2 are poor.
  constexpr int MinFrames = 4;
  constexpr int MaxFailuresOfTen = 4;
  const auto& history = tracker.BoundaryHistory();
  int failures = 0;
  for (int i = 0; i < history.Count(); ++i)
    failures += history[i];
  return history.Count() >= MinFrames && 10 * failures > MaxFailuresOfTen * history.Count();
}

// Where the tracker looks for its hand in a frame of that time, or in the bounds in which it has found it.
bool IsOnHand(const XnPoint3D& position, int64_t time, const ZorHandTracker& tracker) {
  constexpr float ReachMm = 45.0f;
  constexpr int64_t MaxAge = 75000;  // microseconds; after that a hand may be anywhere
  const ZoLinearMotionPredictor& motion = tracker.Predictor();
  // The cap on the time keeps the prediction from running off when the hand has long been unseen.
  // An uncertainty of 15 mm gives a box that reaches 60 mm to each side.
  const auto [hand, uncertainty] = motion.Predict(std::min(time, motion.Last().time + MaxAge));
  const Box3D<float> place = {hand.X, hand.Y, hand.Z, hand.X, hand.Y, hand.Z};
  return place.WidenedBy(ReachMm + uncertainty).Contains(position) || tracker.HandBounds().Contains(position);
}

}  // namespace

// Keeps the list of hands in place while somebody goes through it.
class ZorHandTrackerManager::Walk {
public:
  // Walks may nest, as when a listener stops a hand during a report. The last one to end removes
  // the marked hands; until then references and indexes into the list stay valid.
  explicit Walk(ZorHandTrackerManager& manager) : m_manager(manager) { ++m_manager.m_nWalks; }
  ~Walk() {
    if (--m_manager.m_nWalks == 0) std::erase_if(m_manager.m_hands, [](const Hand& hand) { return hand.hasEnded; });
  }
  // A copy would count down a second time.
  Walk(const Walk&) = delete;
  Walk& operator=(const Walk&) = delete;

private:
  ZorHandTrackerManager& m_manager;
};

ZorHandTrackerManager::ZorHandTrackerManager(const xn::DepthGenerator& depth, const std::string& configPath)
    : m_scene(depth) {
  ReadSettings(configPath, "HandTrackerManager", ManagerSettings, m_settings);
  ResizeBuffers(m_scene.frames.Resolution());
  for (int i = 0; i < MaxHands; ++i) {
    m_trackers.push_back(std::make_unique<ZorHandTracker>(m_scene));
    m_satellites.push_back(std::make_unique<ZorSatelliteTracker>(m_scene, *m_trackers.back()));
    m_trackers.back()->ReadConfig(configPath);
    m_satellites.back()->ReadConfig(configPath);
  }
  // Each listed hand holds a tracker of its own, ended ones included, so the list cannot outgrow
  // this space. References to its hands therefore survive when a listener starts another one.
  m_hands.reserve(MaxHands);
  ZorExtremePointsReporter::Instance().Init(configPath);
}

void ZorHandTrackerManager::Update(const xn::DepthMetaData& frame) {
  StageTimer timer("ZorTiming", "HandTrackerManager");
  UpdateResolution(frame);
  timer.Step(XN_LOG_INFO, " - Frame ", frame.FrameID(), ", UpdateResolution time: ");
  timer.Run(" - container update time: ", [&] { TakeFrame(frame, !m_hands.empty()); });
  timer.Run(" - Tracking extreme points time: ", [&] { UpdateExtremePoints(); });
  // A hand that starts later must not be compared with an old frame.
  if (m_hands.empty()) {
    m_scene.frames.ForgetPrevious();
  } else {
    UpdateTrackedHands();
    timer.Step(XN_LOG_INFO, " - frameID ", m_nFrameId, ", UpdateTrackedHands (", m_hands.size(), " hands) time: ");
    // The background learns last: it would take a new hand for its own.
    timer.Run(" - UpdateBackgroundModel time: ", [&] { UpdateBackgroundModel(); });
    timer.Run(" - FindAdditionalHands time: ", [&] { FindAdditionalHands(); });
    m_scene.frames.KeepAsPrevious();
  }
  timer.Total(" - Update time: ");
}

void ZorHandTrackerManager::UpdateResolution(const xn::DepthMetaData& frame) {
  // Must come before TakeFrame, which takes the picture in the resolution set here. The choice
  // rests on where the hands were in the last frame.
  const int resolution = ChooseResolution(frame);
  if (resolution == m_scene.frames.Resolution()) return;
  m_scene.frames.SetResolution(resolution);
  ResizeBuffers(resolution);
}

// Near hands are large: a small picture is enough for them.
int ZorHandTrackerManager::ChooseResolution(const xn::DepthMetaData& frame) const {
  // Without hands, the largest float chooses VGA. With limits of 800 and 1500 mm, a nearest hand
  // at 700 gives QQVGA and one at 1000 gives QVGA. The width of the frame itself caps the result.
  float nearest = std::numeric_limits<float>::max();
  for (const Hand& hand : m_hands)
    nearest = std::min(nearest, hand.tracker->Position().Z);
  const int resolution = nearest < static_cast<float>(m_settings.adaptiveDownscaleClosestQVGA)  ? QQVGA
                         : nearest < static_cast<float>(m_settings.adaptiveDownscaleClosestVGA) ? QVGA
                                                                                                : VGA;
  return std::min(resolution, ResolutionOfWidth(static_cast<int>(frame.XRes())));
}

void ZorHandTrackerManager::ResizeBuffers(int resolution) {
  m_handMask.SetResolution(resolution);
  m_scene.background.SetResolution(resolution);
  m_scene.partition.Clear();
}

void ZorHandTrackerManager::TakeFrame(const xn::DepthMetaData& frame, bool withShifts) {
  m_scene.frames.Update(frame, withShifts);
  m_nFrameId = m_scene.frames.Current().frameId;
  m_nTimestamp = m_scene.frames.Current().timestamp;
}

void ZorHandTrackerManager::UpdateExtremePoints() {
  // Cleared even when the setting is off, for the trackers cut these boxes out of their maps.
  m_scene.extremePoints.clear();
  if (m_settings.useExtremesTracking == 0) return;
  ZorExtremePointsReporter& reporter = ZorExtremePointsReporter::Instance();
  reporter.Update(m_scene.frames.Current());
  for (const ZorReportedPoint& point : reporter.GetPoints())
    m_scene.extremePoints.push_back(point.bounds);
}

// The order matters: the partition needs the predicted map boxes, the touching hands are known
// from the partition, and the trackers need both. The report comes last, when the states of the
// frame are settled.
void ZorHandTrackerManager::UpdateTrackedHands() {
  StageTimer timer("ZorTiming", "HandTrackerManager");
  const auto run = [&](std::string_view text, void (ZorHandTrackerManager::*step)()) {
    (this->*step)();
    timer.Step(text, XN_LOG_VERBOSE);
  };
  run(" - UpdateTrackedHands::ComputePredictionAndBounds time: ", &ZorHandTrackerManager::PredictHands);
  run(" - UpdateTrackedHands::FixOverlappingTrackers time: ", &ZorHandTrackerManager::FixOverlappingTrackers);
  run(" - UpdateTrackedHands::UpdateHandPartition time: ", &ZorHandTrackerManager::UpdateHandPartition);
  run(" - UpdateTrackedHands - update trackers state time: ", &ZorHandTrackerManager::LoseTouchingHands);
  run(" - UpdateTrackedHands::Update time: ", &ZorHandTrackerManager::UpdateTrackers);
  run(" - UpdateTrackedHands - send event & stop tracking time: ", &ZorHandTrackerManager::ReportTrackedHands);
}

void ZorHandTrackerManager::PredictHands() {
  for (const Hand& hand : m_hands) {
    hand.tracker->BeginFrame();
    hand.tracker->ComputePredictionAndBounds(m_scene.frames.Current());
  }
}

// Of two trackers on the same hand the later one goes.
void ZorHandTrackerManager::FixOverlappingTrackers() {
  constexpr float OverlapMm2 = 25.0f * 25.0f;
  for (std::size_t i = 0; i < m_hands.size(); ++i)
    for (std::size_t j = i + 1; j < m_hands.size(); ++j) {
      const ZorHandTracker& kept = *m_hands[i].tracker;
      ZorHandTracker& later = *m_hands[j].tracker;
      if (kept.State() == TrackerState::Inactive || later.State() == TrackerState::Inactive) continue;
      // Both the last known and the predicted positions must be within 25 mm, so hands whose
      // predictions merely cross are both kept. Stop makes the later tracker inactive at once;
      // UpdateTrackers passes over it and the report ends its hand.
      if (SquaredDistance3(kept.Predictor().Last().position, later.Predictor().Last().position) < OverlapMm2 &&
          SquaredDistance3(kept.Position(), later.Position()) < OverlapMm2)
        later.Stop();
    }
}

// Divides the foreground among hands that are close to each other.
void ZorHandTrackerManager::UpdateHandPartition() {
  constexpr float MarginMm = 150.0f;
  const ZoDepthMapContainer& frame = m_scene.frames.Current();
  BoundedList<HandTrackerSummary, MaxHands> hands;
  for (const Hand& hand : m_hands) {
    const ZorHandTracker& tracker = *hand.tracker;
    if (tracker.State() == TrackerState::Inactive || tracker.MapBox().IsEmpty()) continue;
    const int margin = static_cast<int>(frame.converter->LengthToPixels(tracker.Position().Z, MarginMm));
    hands.Add({tracker.GetID(), tracker.MapBox().WidenedBy(margin).ClippedTo(frame.Bounds()), tracker.Position(),
               tracker.Direction()});
  }

  const HandGroups groups = GroupOverlappingHands({hands.begin(), hands.end()});
  Rect2D region;
  for (const HandGroup& group : groups)
    region.Add(group.pixelBox);
  if (!region.IsEmpty()) m_scene.background.ComputeForegroundProbabilityMap(frame, region, m_scene.foreground);
  m_scene.partition.Update(frame, groups, m_scene.foreground, m_touchingHands);

  // A box that clipping leaves unchanged lies wholly within the region, so PrepareForSteps need
  // not compute its foreground again.
  for (const Hand& hand : m_hands)
    if (hand.tracker->MapBox().ClippedTo(region) == hand.tracker->MapBox()) hand.tracker->SetForegroundPrepared();
}

// Nobody can tell apart hands that touch.
void ZorHandTrackerManager::LoseTouchingHands() {
  // Set before Update, this makes the tracker skip its search, go back to where its hand was last
  // seen and let its time limit run.
  for (const auto& [first, second] : m_touchingHands)
    for (const Hand& hand : m_hands) {
      const uint32_t id = hand.tracker->GetID();
      if ((id == first || id == second) && hand.tracker->State() == TrackerState::Active)
        hand.tracker->SetState(TrackerState::Lost);
    }
}

void ZorHandTrackerManager::UpdateTrackers() {
  for (const Hand& hand : m_hands) {
    if (hand.tracker->PreviousState() == TrackerState::Inactive) continue;  // it was on another one's hand
    // Read before Update, which overwrites the previous state with the new one.
    const bool wasActive = hand.tracker->PreviousState() == TrackerState::Active;
    hand.tracker->Update(m_scene.frames.Current());
    UpdateSatellite(hand, wasActive);
  }
}

// A hand that has just been lost may have turned back: a satellite looks for it. What that finds counts when it still
// is a hand in the next frame.
void ZorHandTrackerManager::UpdateSatellite(const Hand& hand, bool wasActive) {
  const ZoDepthMapContainer& frame = m_scene.frames.Current();
  ZorHandTracker& tracker = *hand.tracker;
  ZorSatelliteTracker& satellite = *hand.satellite;
  // The search spans two frames. In the one that loses the hand the satellite starts, and stays
  // active if it finds something. In the next it searches again, and if it succeeds and passes
  // Validate, the tracker goes on from its position. The satellite is stopped then, whatever the
  // result.
  const bool isSearching = satellite.PreviousState() == TrackerState::Active;
  // StartAsSatellite stands last because it changes the satellite and may run only when the other
  // conditions hold.
  const bool startsSearch = !isSearching && wasActive && tracker.PreviousState() == TrackerState::Lost &&
                            !HasPoorOutline(tracker) && satellite.StartAsSatellite(frame);
  if (!isSearching && !startsSearch) return;

  satellite.BeginFrame();
  satellite.ComputePredictionAndBounds(frame);
  satellite.Update(frame);
  const bool hasFound = satellite.PreviousState() == TrackerState::Active;
  if (startsSearch && hasFound) return;
  if (hasFound) {
    // The qualified name calls this very method, whatever the satellite overrides. The verdict is
    // left in its state.
    satellite.ZorHandTracker::Validate(frame);
    if (satellite.State() == TrackerState::Active) tracker.TakeOver(satellite);
  }
  satellite.Stop();
}

void ZorHandTrackerManager::ReportTrackedHands() {
  const Walk walk(*this);
  // Hands that a listener starts meanwhile have their first frame later.
  const std::size_t count = m_hands.size();
  for (std::size_t i = 0; i < count; ++i) {
    Hand& hand = m_hands[i];
    const ZorHandTracker& tracker = *hand.tracker;
    // The Created event of this hand is still being delivered, and no other may overtake it.
    // Below, hasEnded is asked again after each event, because a listener may stop the hand while
    // it hears of it.
    if (!hand.isAnnounced) continue;
    if (!hand.hasEnded && tracker.PreviousState() == TrackerState::Inactive) EndHand(hand);
    if (!hand.hasEnded && tracker.PreviousState() == TrackerState::Active)
      Notify(MakeRecord(HandEvent::Updated, tracker));
    if (hand.hasEnded) continue;
    const ImageEdge edge = tracker.FindFieldOfViewEdge();
    if (edge == ImageEdge::None) continue;
    ZorHandEventRecord record = MakeRecord(HandEvent::TouchingFOVEdge, tracker);
    record.edge = edge;
    Notify(record);
  }
}

void ZorHandTrackerManager::UpdateBackgroundModel() {
  // The report may have ended the last hand.
  if (m_hands.empty()) return;
  const ZoDepthMapContainer& frame = m_scene.frames.Current();
  // The mask takes in lost hands too, at their last known place, and is used again by
  // FindAdditionalHands.
  m_handMask.Clear();
  for (const Hand& hand : m_hands)
    m_handMask.Add(frame, hand.tracker->Position(), hand.tracker->Direction());
  m_scene.background.Update(frame, m_handMask.Labels(), m_handMask.Label());
}

void ZorHandTrackerManager::FindAdditionalHands() {
  constexpr int SearchResolution = QQVGA;
  if (m_settings.allowMultipleHands == 0 || !IsSearchFrame(m_scene.frames.Current(), m_scene.frames.Previous())) return;
  BoundedList<XnPoint3D, MaxHands> positions;
  BoundedList<Box3D<float>, MaxHands> bounds;
  for (const Hand& hand : m_hands) {
    // Lost hands are left out, as their positions are out of date; with no active hand there is no
    // search.
    if (hand.tracker->State() != TrackerState::Active) continue;
    positions.Add(hand.tracker->Position());
    bounds.Add(hand.tracker->HandBounds());
  }
  const float x = m_settings.additionalHandsSearchBoundsX;
  const float y = m_settings.additionalHandsSearchBoundsY;
  const float z = m_settings.additionalHandsSearchBoundsZ;
  const Box3D<float> offsets = {-x, -y, -z, x, y, z};
  if (positions.Empty() || offsets.IsEmpty()) return;

  const ZoDepthMapContainer frame = m_scene.frames.Level(SearchResolution);
  const std::optional<XnPoint3D> found =
      m_additionalHands.Search(frame, m_scene.background, m_handMask, {positions.begin(), positions.end()}, offsets);
  if (m_settings.useExtremesTracking != 0)
    ZorExtremePointsReporter::Instance().FindNewCandidates(frame, ExtremePointKind::Other,
                                                           {bounds.begin(), bounds.end()});
  if (found && m_settings.trackAdditionalHands != 0) StartHand(*found);
}

uint32_t ZorHandTrackerManager::StartTracking(const xn::DepthMetaData& frame, const XnPoint3D& position) {
  const int64_t time = static_cast<int64_t>(frame.Timestamp());
  // Checked before the frame is taken, so a refusal leaves the scene as it was. A result of 0
  // means that no hand was started.
  for (const Hand& hand : m_hands)
    if (!hand.hasEnded && hand.tracker->PreviousState() == TrackerState::Active &&
        IsOnHand(position, time, *hand.tracker))
      return 0;
  TakeFrame(frame, true);
  return StartHand(position);
}

uint32_t ZorHandTrackerManager::StartHand(const XnPoint3D& position) {
  StageTimer timer("ZorTiming", "HandTrackerManager");
  const std::size_t free = FindFreeTracker();
  if (free == m_trackers.size()) return 0;
  ZorHandTracker& tracker = *m_trackers[free];
  // The number is used up even when the start fails, so IDs may have gaps.
  const uint32_t id = m_nNextHandId++;
  const ZoDepthMapContainer& frame = m_scene.frames.Current();
  const auto run = [&](std::string_view text, const auto& step) { timer.Run(text, step, XN_LOG_VERBOSE); };
  run(" - ZorHandTrackerManager::PrepareToTrackFirstHand time: ", [&] {
    tracker.SetID(id);
    // The new hand is not in the list yet, so 0 means that it would be the only one.
    if (HandCount() == 0) m_scene.background.Prime(frame);
  });
  if (!tracker.StartTracking(frame, position)) return 0;
  timer.Step(" - ZorHandTrackerManager::newTracker->StartTracking time: ", XN_LOG_VERBOSE);
  run(" - ZorHandTrackerManager::ClearHandMask, AddToHandMask, m_bgModel.Reset (1) time: ",
      [&] { ForgetBackgroundOf(position, tracker.Direction()); });
  run(" - ZorHandTrackerManager::SendHandAddedEvent time: ", [&] {
    // Until the destructor runs, reports skip the hand. It is looked up by its ID because a
    // listener may have stopped it, and then it may be gone from the list.
    struct Announcement {
      std::vector<Hand>& hands;
      uint32_t id;
      ~Announcement() {  // also when a listener throws, for the hand is followed
        for (Hand& hand : hands)
          if (hand.tracker->GetID() == id) hand.isAnnounced = true;
      }
    };
    // Listed before the event, so that a listener can already stop it by its ID.
    m_hands.push_back({&tracker, m_satellites[free].get()});
    const Announcement announcement{m_hands, id};
    Notify(MakeRecord(HandEvent::Created, tracker));
  });
  timer.Total(" - ZorHandTrackerManager::StartTracking total time: ");
  return id;
}

// A hand was there before its tracker: what was learnt there is no background.
void ZorHandTrackerManager::ForgetBackgroundOf(const XnPoint3D& hand, const XnVector3D& direction) {
  m_handMask.Clear();
  // Add returns a rectangle around what it has masked; Contains then picks the pixels that belong
  // to the hand.
  const Rect2D masked = m_handMask.Add(m_scene.frames.Current(), hand, direction);
  for (int y = masked.minY; y <= masked.maxY; ++y)
    for (int x = masked.minX; x <= masked.maxX; ++x)
      if (m_handMask.Contains(x, y)) m_scene.background.Forget(x, y);
}

std::size_t ZorHandTrackerManager::FindFreeTracker() const {
  // An ended hand holds its tracker until it is removed from the list. When none is free, the
  // result is the size of the pool.
  const auto isFree = [&](const std::unique_ptr<ZorHandTracker>& tracker) {
    return std::none_of(m_hands.begin(), m_hands.end(),
                        [&](const Hand& hand) { return hand.tracker == tracker.get(); });
  };
  return std::find_if(m_trackers.begin(), m_trackers.end(), isFree) - m_trackers.begin();
}

bool ZorHandTrackerManager::StopTracking(uint32_t id) {
  for (Hand& hand : m_hands)
    if (!hand.hasEnded && hand.tracker->GetID() == id) {
      // EndHand may remove the hand and shift the list under the loop, so the method returns right
      // after it.
      EndHand(hand);
      return true;
    }
  return false;
}

// Hands that a listener starts meanwhile stay.
void ZorHandTrackerManager::StopTrackingAll() {
  const uint32_t next = m_nNextHandId;
  const auto isMeant = [&](const Hand& hand) { return !hand.hasEnded && hand.tracker->GetID() < next; };
  // Searches from the front every time, since EndHand may change the list. Each turn marks one of
  // the hands that are meant, so the loop comes to an end.
  for (auto hand = m_hands.begin(); (hand = std::ranges::find_if(m_hands, isMeant)) != m_hands.end();)
    EndHand(*hand);
}

// The hand is gone before anybody hears of it: frames may pass meanwhile.
void ZorHandTrackerManager::EndHand(Hand& hand) {
  // Made while the hand is sure to exist and still counts. When the inner block ends, the hand may
  // be erased unless an outer walk keeps it, so the reference must not be used after that.
  ZorHandEventRecord record = MakeRecord(HandEvent::Destroyed, *hand.tracker);
  record.position = {0, 0, 0};
  {
    const Walk walk(*this);
    hand.hasEnded = true;
    hand.satellite->Stop();
  }
  Notify(record);
}

int ZorHandTrackerManager::HandCount() const {
  // Ended hands stay listed while somebody walks, so the size of the list could be too high.
  return static_cast<int>(std::count_if(m_hands.begin(), m_hands.end(), [](const Hand& h) { return !h.hasEnded; }));
}

ZorHandEventRecord ZorHandTrackerManager::MakeRecord(HandEvent event, const ZorHandTracker& tracker) const {
  if (event != HandEvent::Destroyed)
    LogLine("HandTrackerManager", XN_LOG_VERBOSE)
        << (event == HandEvent::Created ? "Hand ID (added): " : "Hand ID: ") << tracker.GetID()
        << ", Pos: " << tracker.Position() << ", Frame: " << m_nFrameId;
  // A new hand is listed before its Created event and an old one still counts for Destroyed, so a
  // sole hand gives true in both.
  return {event, m_nFrameId, m_nTimestamp, tracker.GetID(), HandCount() == 1, tracker.Position(), ImageEdge::None};
}
