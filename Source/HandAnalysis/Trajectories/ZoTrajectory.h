#pragma once

#include <XnTypes.h>

#include <array>
#include <cstdint>

#include "HandAnalysis/HandSize.h"

// A hand in one frame.
struct TrajectoryPoint {
  static constexpr float UnknownSpeed = 9999.0f;

  uint32_t frameId = 0;   // 0: there is no point
  int64_t timestamp = 0;  // microseconds
  XnPoint3D position = {0, 0, 0};
  XnVector3D velocity = {UnknownSpeed, UnknownSpeed, UnknownSpeed};  // mm per second
  HandSize size;

  bool IsEmpty() const { return frameId == 0; }
  bool HasVelocity() const {
    return velocity.X != UnknownSpeed && velocity.Y != UnknownSpeed && velocity.Z != UnknownSpeed;
  }
};

// Where a hand was in the last 90 frames: a ring in which every frame has its slot. A frame in which the hand was not
// seen leaves its slot empty.
class ZoTrajectory {
public:
  static constexpr int Length = 90;
  static constexpr uint32_t NoFrame = 0xFFFFFFFF;

  static int SlotOf(uint32_t frameId) { return static_cast<int>(frameId % Length); }
  static int Before(int slot) { return (slot + Length - 1) % Length; }
  static int After(int slot) { return (slot + 1) % Length; }

  const TrajectoryPoint& operator[](int slot) const { return m_points[slot]; }
  int NewestSlot() const { return SlotOf(m_nLastFrame); }
  const TrajectoryPoint& Newest() const { return m_points[NewestSlot()]; }

  // The frame of the first point since the trajectory was cleared.
  uint32_t StartFrame() const { return m_nStartFrame; }
  // The frame of the point that was added last. Whoever adds older points afterwards sets it back.
  uint32_t LastFrame() const { return m_nLastFrame; }
  void SetLastFrame(uint32_t frameId) { m_nLastFrame = frameId; }

  void AddPoint(const XnPoint3D& position, uint32_t frameId, int64_t timestamp);
  // The velocity of a frame's point, from the point before it. To be called for one frame after the other.
  void UpdateVelocity(uint32_t frameId);
  void Clear();

  // Writes all points but the newest to the log.
  void Print(const char* mask) const;

protected:
  std::array<TrajectoryPoint, Length> m_points;

private:
  uint32_t m_nStartFrame = NoFrame;
  uint32_t m_nLastFrame = NoFrame;
};
