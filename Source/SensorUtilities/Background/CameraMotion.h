#pragma once

#include <XnTypes.h>

#include <cstdint>
#include <optional>

#include "SensorUtilities/Containers/CyclicHistory.h"

// Tells from areas alone (mm2) whether the camera moves: then the foreground grows, or the background recedes, faster
// than people can make it. An alarm must be repeated by the next frame. The background is learnt anew when the motion
// is over.
class CameraMotion {
public:
  // What a frame settles: an alarm that was not repeated, or the end of a motion.
  enum class Finding { Nothing, FalseAlarm, Ended };

  void Reset() { m_bSuspected = m_bDetected = false; }
  void ForgetAreas();

  // Comes first in every frame: the area whose background moved away, and the area of it that was unknown before.
  void AddBackground(int64_t receded, int64_t learned);
  // Adds area that this frame's background took in later.
  void AddLearnedArea(int64_t area) { m_learnedArea[0] += area; }

  // Then comes the area by which the foreground grew, with the frame's time in microseconds. Right after learning has
  // started the foreground grows for other reasons and raises no alarm.
  Finding Update(int64_t foregroundChange, XnUInt64 timestamp, bool foregroundRaisesAlarm);
  // Takes the place of Update for a frame that cannot be compared with the one before.
  Finding UpdateWithoutTest(XnUInt64 timestamp);

  bool IsSuspected() const { return m_bSuspected; }
  bool IsDetected() const { return m_bDetected; }
  int FramesBack() const { return m_nFramesBack; }  // how many frames ago the change began that raised the alarm

private:
  Finding Decide(bool alarm, bool confirmed);
  // How many frames ago it began that the foreground grows, or the background recedes, too fast for people.
  std::optional<int> FindGrowth() const;
  std::optional<int> FindRecession(float expected) const;
  bool ConfirmGrowth() const;
  bool ConfirmRecession(float expected) const;
  float ExpectedRecession() const;
  bool IsFaster(float area, int framesBack, int limit) const;

  bool m_bSuspected = false;
  bool m_bDetected = false;
  int m_nFramesBack = 0;
  CyclicHistory<int64_t, 20> m_learnedArea;
  CyclicHistory<int64_t, 16> m_recededArea;
  CyclicHistory<int64_t, 15> m_foregroundChange;
  CyclicHistory<XnUInt64, 16> m_timestamps;
};
