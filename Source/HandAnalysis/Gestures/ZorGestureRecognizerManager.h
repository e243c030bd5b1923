#pragma once

#include <XnCppWrapper.h>

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "HandAnalysis/Detection/ZoPointBox.h"
#include "HandAnalysis/Detection/ZorExtremePointsReporter.h"
#include "HandAnalysis/Gestures/DepthHistory.h"
#include "HandAnalysis/Gestures/FocusSlots.h"
#include "HandAnalysis/Gestures/ZorFocusBackgroundModel.h"
#include "HandAnalysis/Gestures/ZorGestureEventData.h"
#include "HandAnalysis/Gestures/ZorGestureRecognizerBase.h"
#include "SensorUtilities/Containers/BoundedList.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Reports/ZoEventGenerator.h"

// Section "FocusRecognizer". The recognizers have more settings there.
struct GestureManagerSettings {
  int32_t resolution = QQVGA;   // of the pictures in which gestures are looked for, up to VGA
  bool useRobust = true;        // clicks and waves by curves through the movement, not by its single points
  int32_t useHeadTracking = 1;  // 1: follow heads as well, so that none is taken for a hand
};

// The gesture engine: finds hands that move, follows them, and tells its listeners when one of them makes a gesture.
// Listeners may enable and disable gestures and reset the engine.
class ZorGestureRecognizerManager : public ZoEventGenerator<ZorGestureEventData> {
public:
  // No gesture is enabled yet. Throws SensorError when the depth node does not offer what is needed.
  ZorGestureRecognizerManager(const xn::DepthGenerator& depth, const std::string& configPath);

  // A gesture only counts in its area (mm); without one, everywhere. Enabling it again changes the area.
  void EnableGesture(GestureType type, const Box3D<float>* area = nullptr);
  void DisableGesture(GestureType type);

  // Takes in the next frame. While no gesture is enabled, no hand is followed.
  void Update(const xn::DepthMetaData& frame);

  // Forgets all hands, and the scene.
  void Reset();

private:
  ZorGestureRecognizerBase& Recognizer(GestureType type) { return *m_recognizers[static_cast<std::size_t>(type)]; }
  bool IsAnyGestureEnabled() const;
  Rect2D GetGestureAreaBounds() const;
  XnPoint3D ToAreaPoint(const XnPoint3D& position) const;

  void ForgetHands();
  void FindNewHands(StageTimer& timer);
  void FindCandidates(bool withForearm, ZoPointBox& candidates) const;
  void FindNewHeads() const;
  // Follows the candidates that nobody follows yet. Answers how many.
  int AssignTrackers(bool needsForearms);
  bool IsInHeadRegion(const XnPoint3D& position) const;
  void UpdateTrackers();

  void ReportGestureStatus();
  void RunRecognizer(ZorGestureRecognizerBase& recognizer, FocusSlot& slot);
  void ResetHeadTrackerAt(const XnPoint3D& position);
  void SendGestureEvent(const ZorGestureEventData& event);

  GestureManagerSettings m_settings;
  DepthHistory m_frames;
  ZorFocusBackgroundModel m_focusBgModel;
  FocusSlots m_focusSlots;
  std::array<std::unique_ptr<ZorGestureRecognizerBase>, GestureCount> m_recognizers;

  ZoPointBox m_candidates;
  ZoPointBox m_candidatesWithForearm;
  BoundedList<Box3D<float>, ZorExtremePointsReporter::MaxPoints> m_headBoxes;
  std::optional<uint32_t> m_firstFrameId;  // since the start or the last reset
  unsigned m_nResets = 0;
};
