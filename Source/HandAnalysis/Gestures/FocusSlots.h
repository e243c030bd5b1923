#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "HandAnalysis/Gestures/DepthHistory.h"
#include "HandAnalysis/Gestures/ZorFocusGestureTrajectory.h"
#include "HandAnalysis/Gestures/ZorFocusHandTracker.h"
#include "SensorUtilities/Containers/BoundedList.h"
#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// One followed hand: where it is and how it has moved. The slot is free while its tracker is inactive.
struct FocusSlot {
  ZorFocusHandTracker tracker;
  ZorFocusGestureTrajectory trajectory;
  bool withForearm = false;

  bool IsFree() const { return tracker.PreviousState() == TrackerState::Inactive; }
  void Free();

  // Whether the object at this place, at this depth (mm), is the hand of this slot.
  bool Covers(const Rect2D& pixels, float depth) const;
};

// The hands that the gesture engine follows.
class FocusSlots {
public:
  static constexpr int Count = 50;

  // For maps of this resolution. The change image is the trackers'.
  FocusSlots(int resolution, const Array2D<uint16_t>& changeImage, bool useRobust, const std::string& configPath);

  std::vector<FocusSlot>::iterator begin() { return m_slots.begin(); }
  std::vector<FocusSlot>::iterator end() { return m_slots.end(); }

  // The first slot that covers an object, but for the excluded one; null when there is none.
  FocusSlot* FindCoveringSlot(const Rect2D& pixels, float depth, const FocusSlot* excluded = nullptr);

  // Follows a hand that was found in the current frame, and traces it back through the frames before. False when there
  // is no free slot, or no such position.
  bool AssignTrackers(const DepthHistory& frames, const XnPoint3D& position, bool withForearm);

  // Moves all hands on to the frame. The heads are no hands.
  void UpdateTrackers(const ZoDepthMapContainer& frame, std::span<const Box3D<float>> headBoxes);

  void Reset();

  // Where hands were followed in the last update: 1, else 0; and the same as rectangles.
  const Array2D<uint16_t>& OccupancyMask() const { return m_occupancyMask; }
  std::span<const Rect2D> SlotRects() const { return {m_slotRects.begin(), m_slotRects.end()}; }

private:
  static bool StartFocusSlot(FocusSlot& slot, const DepthHistory& frames, const XnPoint3D& position, bool withForearm);
  static void UpdateFocusSlot(FocusSlot& slot, const ZoDepthMapContainer& frame,
                              std::span<const Box3D<float>> headBoxes);
  void FreeDuplicate(FocusSlot& slot);
  void Occupy(const Rect2D& pixels);

  std::vector<FocusSlot> m_slots;
  Array2D<uint16_t> m_occupancyMask;
  BoundedList<Rect2D, Count> m_slotRects;
};
