/*
 * Keeps trackers on objects from frame to frame and starts new ones on regions that the shared
 * hand detector found. For each frame Update comes first: it empties the list of points and
 * refills it with what is still followed. FindNewCandidates then adds what no tracker touches,
 * tells the listeners and takes a free tracker for it. In the other order, Update would wipe out
 * the points just found.
 */
#include "HandAnalysis/Detection/ZorExtremePointsReporter.h"

#include <algorithm>

#include "HandAnalysis/Detection/ZorHandDetector.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"

ZorExtremePointsReporter& ZorExtremePointsReporter::Instance() {
  static ZorExtremePointsReporter reporter;
  return reporter;
}

void ZorExtremePointsReporter::Init(const std::string& configPath, bool allowDetection) {
  if (m_bInitialized) return;
  m_bAllowDetection = allowDetection;
  // The detector has a guard of its own: if it was set up before, it keeps its first settings
  // whatever path comes here.
  ZorHandDetector::Instance().Init(configPath);
  for (FollowedObject& object : m_objects)
    object.tracker.ReadConfig(configPath);
  m_bInitialized = true;
}

void ZorExtremePointsReporter::Update(const ZoDepthMapContainer& frame) {
  m_points.Clear();
  for (std::size_t i = 0; i < m_objects.size(); ++i) {
    auto& [tracker, kind] = m_objects[i];
    if (!tracker.IsActive()) continue;
    tracker.Update(frame);
    // Asked again because the tracker may have lost its object in this update. Without it, a lost
    // object would still be reported.
    if (!tracker.IsActive()) continue;
    if (RemoveDuplicates(tracker)) {
      tracker.Reset();
      return;  // the others have their turn in the next frame
    }
    m_points.Add({tracker.Position(), tracker.Bounds(), true, kind});
    LogLine("HeadReporter", XN_LOG_INFO) << "Tracker index " << i << " Updated to pos " << tracker.Position();
  }
}

// Of two trackers on the same object the later one goes. Answers whether it is this one.
bool ZorExtremePointsReporter::RemoveDuplicates(const ExtremePointTracker& tracker) {
  // Trackers at higher places have not been updated in this round yet, so their bounds are still
  // those of an earlier frame.
  for (auto& [other, kind] : m_objects) {
    if (&other == &tracker || !other.IsActive() || !other.Bounds().Overlaps(tracker.Bounds())) continue;
    // With equal start frames this is false, so the tracker that is being updated stays and the
    // other one goes. Started in frames 5 and 8, the one from 8 goes, whichever of them is being
    // updated.
    const bool isLater = other.StartFrame() < tracker.StartFrame();
    const ExtremePointTracker& removed = isLater ? tracker : other;
    const ExtremePointTracker& kept = isLater ? other : tracker;
    LogLine("HeadReporter", XN_LOG_WARNING)
        << "Identified two trackers on same object. Resetting tracker at pos " << removed.Position() << " Start frame "
        << removed.StartFrame() << " Leaving tracker at pos " << kept.Position() << " Start frame "
        << kept.StartFrame();
    // Only the other one is reset here. This tracker is const, and Update resets it when the
    // answer is true.
    if (!isLater) other.Reset();
    return isLater;
  }
  return false;
}

void ZorExtremePointsReporter::FindNewCandidates(const ZoDepthMapContainer& frame, ExtremePointKind kind,
                                                 std::span<const Box3D<float>> excluded,
                                                 const std::optional<Rect2D>& region) {
  ZorHandDetector& detector = ZorHandDetector::Instance();
  const Rect2D searched = region.value_or(frame.Bounds());
  const bool isSearched = kind == ExtremePointKind::Head
                              ? detector.FindHeadCandidates(frame, searched, m_bAllowDetection, m_candidates)
                              : detector.GetComponents(frame, searched, m_bAllowDetection, m_candidates);
  // The frame was not searched and this reporter may not do it. The points from Update stay as
  // they are.
  if (!isSearched) return;
  for (int label = 1; label < m_candidates.Count(); ++label) {
    const ZoCandidate& candidate = m_candidates[label];
    if (!candidate.Exists()) continue;
    if (FollowedObject* followed = FindFollowed(candidate.worldBox)) {
      // A followed object can rise from Other to Head but does not fall back when a search for
      // anything finds it. Its point was copied by Update already, so the new kind shows from the
      // next frame on.
      if (kind == ExtremePointKind::Head) followed->kind = kind;
      continue;
    }
    // Comes after the test for followed objects, so an excluded box keeps new objects out but does
    // not end the following of an old one.
    if (std::ranges::any_of(excluded, [&](const auto& box) { return box.Overlaps(candidate.worldBox); })) continue;
    SendNewCandidateEvent(frame, candidate, kind);
    // The tracker starts inside the loop, so later labels that touch it can already count as
    // followed. When no place is free, the event and the point come all the same, and the object
    // is announced again in the next frame if it still has no tracker.
    AssignTracker(frame, candidate.position, kind);
    m_points.Add({candidate.position, candidate.worldBox, false, kind});
  }
}

// The first followed object that these bounds touch, if there is one.
ZorExtremePointsReporter::FollowedObject* ZorExtremePointsReporter::FindFollowed(const Box3D<float>& bounds) {
  for (FollowedObject& object : m_objects)
    if (object.tracker.IsActive() && object.tracker.Bounds().Overlaps(bounds)) return &object;
  return nullptr;
}

void ZorExtremePointsReporter::SendNewCandidateEvent(const ZoDepthMapContainer& frame, const ZoCandidate& candidate,
                                                     ExtremePointKind kind) {
  Notify({candidate.worldBox, candidate.pixelBox, candidate.position, frame.frameId, frame.timestamp, frame.Width(),
          frame.Height(), kind});
}

void ZorExtremePointsReporter::AssignTracker(const ZoDepthMapContainer& frame, const XnPoint3D& position,
                                             ExtremePointKind kind) {
  constexpr float SearchDistanceMm = 150.0f;
  // Takes the free place with the lowest index, so places are used again once their tracker is
  // reset.
  const auto object = std::ranges::find_if(m_objects, [](const auto& place) { return !place.tracker.IsActive(); });
  if (object == m_objects.end()) {
    LogLine("HeadReporter", XN_LOG_WARNING) << "Failed to assign tracker at pos " << position;
    return;
  }
  LogLine("HeadReporter", XN_LOG_INFO) << "Assigning tracker index " << object - m_objects.begin() << " at pos "
                                       << position;
  object->tracker.Start(frame, position, SearchDistanceMm);
  object->kind = kind;
}

void ZorExtremePointsReporter::ResetHeadTrackerNear(const ZorReportedPoint& point) {
  constexpr float DistanceMm = 75.0f;
  const XnPoint3D& p = point.position;
  // A box without size at the point, widened to each side: an x of 100 gives 25 to 175. An object
  // counts as near when its bounds touch this box, even if its middle is farther away.
  const Box3D<float> around = Box3D<float>{p.X, p.Y, p.Z, p.X, p.Y, p.Z}.WidenedBy(DistanceMm);
  if (FollowedObject* followed = FindFollowed(around)) followed->tracker.Reset();
}
