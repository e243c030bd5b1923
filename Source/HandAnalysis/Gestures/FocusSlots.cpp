/*
 * Follows up to 50 hands in a fixed list of slots, each a tracker with the trajectory it fills.
 * AssignTrackers takes the first free slot, traces the hand back through the stored frames and
 * then puts the tracker back where the hand was found. UpdateTrackers moves the busy slots on by
 * one frame, frees one of two that cover the same hand and rebuilds the occupancy mask and
 * rectangles, which show a newly assigned hand only from then on. A slot is free once its tracker
 * is inactive, even if its trajectory still holds points.
 */
#include "HandAnalysis/Gestures/FocusSlots.h"

#include <algorithm>
#include <cmath>

#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"

namespace {

constexpr const char* LogMask = "GestureRecognizerManager";

}  // namespace

void FocusSlot::Free() {
  tracker.Stop();
  trajectory.Clear();
}

bool FocusSlot::Covers(const Rect2D& pixels, float depth) const {
  constexpr float MaxDistanceMm = 100.0f;
  // Overlap alone would also match an object far before or behind the hand. With the hand at 1460
  // mm, a depth of 1550 is covered and 1610 is not.
  return !IsFree() && tracker.PixelBounds().Overlaps(pixels) && std::abs(tracker.Position().Z - depth) < MaxDistanceMm;
}

FocusSlots::FocusSlots(int resolution, const Array2D<uint16_t>& changeImage, bool useRobust,
                       const std::string& configPath)
    : m_occupancyMask(ResolutionHeights[resolution], ResolutionWidths[resolution]) {
  m_slots.reserve(Count);
  for (int i = 0; i < Count; ++i) {
    m_slots.push_back({ZorFocusHandTracker(changeImage), ZorFocusGestureTrajectory(useRobust)});
    m_slots.back().tracker.SetID(static_cast<uint32_t>(i));
    m_slots.back().tracker.ReadConfig(configPath);
  }
}

FocusSlot* FocusSlots::FindCoveringSlot(const Rect2D& pixels, float depth, const FocusSlot* excluded) {
  const auto found =
      std::ranges::find_if(m_slots, [&](const FocusSlot& s) { return &s != excluded && s.Covers(pixels, depth); });
  return found == m_slots.end() ? nullptr : &*found;
}

bool FocusSlots::AssignTrackers(const DepthHistory& frames, const XnPoint3D& position, bool withForearm) {
  const auto slot = std::ranges::find_if(m_slots, &FocusSlot::IsFree);
  if (slot == m_slots.end()) {
    LogLine(LogMask, XN_LOG_WARNING) << "Failed to assign tracker at pos " << position << '\n';
    return false;
  }
  const uint32_t index = slot->tracker.GetID();
  LogLine(LogMask, XN_LOG_INFO) << "Assigning tracker index " << index << " at pos " << position << '\n';
  if (!StartFocusSlot(*slot, frames, position, withForearm)) return false;
  slot->trajectory.Print(LogMask);
  LogLine(LogMask, XN_LOG_INFO) << "Assigned tracker index " << index << " at pos (after backwards tracking) "
                                << slot->tracker.Position() << '\n';
  return true;
}

bool FocusSlots::StartFocusSlot(FocusSlot& slot, const DepthHistory& frames, const XnPoint3D& position,
                                bool withForearm) {
  const ZoDepthMapContainer& current = frames.Current();
  ZorFocusHandTracker& tracker = slot.tracker;
  if (!tracker.Activate(current, position)) return false;
  slot.withForearm = withForearm;
  slot.trajectory.AddPoint(position, current.frameId, current.timestamp);

  // Head boxes from an earlier use of the slot do not apply to the frames that are traced back.
  tracker.SetHeadBoxes({});
  uint32_t oldest = current.frameId;
  // Goes back by consecutive ids, so a missed frame ends the trace. With the ids 13 to 20 in the
  // history, Find(12) gives null and oldest stays 13, unless the hand is lost sooner.
  while (const ZoDepthMapContainer* frame = frames.Find(oldest - 1)) {
    tracker.ComputePredictionAndBounds(*frame);
    tracker.Update(*frame);
    if (tracker.PreviousState() != TrackerState::Active) break;
    oldest = frame->frameId;
    slot.trajectory.AddPoint(tracker.Position(), oldest, frame->timestamp);
  }
  // The points went in from new to old, so the newest frame has to be named as the last. The
  // velocities follow from old to new, once all positions are there.
  slot.trajectory.SetLastFrame(current.frameId);
  for (uint32_t frameId = oldest; frameId <= current.frameId; ++frameId)
    slot.trajectory.UpdateVelocity(frameId);

  // From here on it follows what was found, not what it came back to.
  return tracker.Activate(current, position);
}

void FocusSlots::UpdateTrackers(const ZoDepthMapContainer& frame, std::span<const Box3D<float>> headBoxes) {
  m_occupancyMask.Fill(0);
  m_slotRects.Clear();
  for (FocusSlot& slot : m_slots) {
    if (slot.IsFree()) continue;
    UpdateFocusSlot(slot, frame, headBoxes);
    if (slot.tracker.PreviousState() == TrackerState::Active) {
      FreeDuplicate(slot);
      LogLine(LogMask, XN_LOG_INFO) << "Tracker index " << slot.tracker.GetID() << " Updated to pos "
                                    << slot.tracker.Position() << '\n';
    }
    Occupy(slot.tracker.PixelBounds());
  }
}

void FocusSlots::UpdateFocusSlot(FocusSlot& slot, const ZoDepthMapContainer& frame,
                                 std::span<const Box3D<float>> headBoxes) {
  ZorFocusHandTracker& tracker = slot.tracker;
  tracker.ComputePredictionAndBounds(frame);
  tracker.SetHeadBoxes(headBoxes);
  tracker.Update(frame);
  // Only busy slots get here, so an inactive tracker has lost its hand just now. The trajectory is
  // marked and not cleared, so that the loss can still be seen when the slot is free.
  if (tracker.PreviousState() == TrackerState::Inactive) slot.trajectory.SetLost();
  if (tracker.PreviousState() != TrackerState::Active) return;
  slot.trajectory.AddPoint(tracker.Position(), frame.frameId, frame.timestamp);
  slot.trajectory.UpdateVelocity(frame.frameId);
  slot.trajectory.AddHandExtents(frame.frameId, tracker.HandExtents());
}

// Of two trackers on the same hand the later one goes.
void FocusSlots::FreeDuplicate(FocusSlot& slot) {
  FocusSlot* other = FindCoveringSlot(slot.tracker.PixelBounds(), slot.tracker.Position().Z, &slot);
  if (other == nullptr) return;
  // With equal start frames the slot that is being updated stays. If the freed one comes later in
  // the list, the loop in UpdateTrackers skips it.
  const bool isLater = slot.trajectory.StartFrame() > other->trajectory.StartFrame();
  FocusSlot& freed = isLater ? slot : *other;
  const FocusSlot& kept = isLater ? *other : slot;
  LogLine(LogMask, XN_LOG_WARNING) << "Identified two trackers on same object. Resetting tracker at pos "
                                   << freed.tracker.Position() << " Start frame " << freed.trajectory.StartFrame()
                                   << " Leaving tracker at pos " << kept.tracker.Position() << " Start frame "
                                   << kept.trajectory.StartFrame() << '\n';
  freed.Free();
}

void FocusSlots::Occupy(const Rect2D& pixels) {
  // A slot adds at most one rectangle per update, and the list is emptied before, so Count places
  // are enough.
  m_slotRects.Add(pixels);
  // Both ends are included and nothing is clipped here, so the rectangle has to lie inside the
  // mask.
  for (int y = pixels.minY; y <= pixels.maxY; ++y)
    for (int x = pixels.minX; x <= pixels.maxX; ++x)
      m_occupancyMask(x, y) = 1;
}

void FocusSlots::Reset() {
  for (FocusSlot& slot : m_slots)
    slot.Free();
  m_occupancyMask.Fill(0);
  m_slotRects.Clear();
}
