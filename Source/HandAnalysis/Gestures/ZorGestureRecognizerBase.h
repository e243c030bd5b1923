#pragma once

#include <string>

#include "HandAnalysis/Gestures/ZorFocusGestureTrajectory.h"
#include "SensorUtilities/Geometry/Box3D.h"

// The log mask of all recognizers.
inline constexpr const char* GestureLogMask = "GestureRecognizer";

// What a recognizer has to say about a hand.
struct GestureReport {
  GestureEventStatus status = GestureEventStatus::Nothing;
  XnPoint3D position = {0, 0, 0};  // mm; where the gesture is made
};

// Recognises one gesture. What it remembers of a hand stands in the hand's trajectory, so one recognizer serves all.
class ZorGestureRecognizerBase {
public:
  virtual ~ZorGestureRecognizerBase() = default;

  virtual GestureType GetGestureType() const = 0;
  // Only sees hands that were found together with a forearm.
  virtual bool NeedsForearmSearch() const { return false; }
  virtual void ReadConfig(const std::string& /*path*/) {}

  // Looks at a hand, once a frame. The robust method reads the trajectory's analysis, the direct one its points.
  virtual GestureReport Run(ZorFocusGestureTrajectory& trajectory, uint32_t frameId, bool withForearm,
                            bool useRobust) = 0;

  // The gesture counts when its position lies in the area: x and y in pixels, z in mm.
  void Enable(const Box3D<float>& area) {
    m_bEnabled = true;
    m_area = area;
  }
  void Disable() { m_bEnabled = false; }  // the area stays
  bool IsEnabled() const { return m_bEnabled; }
  const Box3D<float>& Area() const { return m_area; }

protected:
  static constexpr const char* ConfigSection = "FocusRecognizer";

private:
  bool m_bEnabled = true;
  Box3D<float> m_area = {0, 0, 0, 0, 0, 0};
};
