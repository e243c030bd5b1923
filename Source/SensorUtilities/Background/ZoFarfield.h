#pragma once

#include <XnCppWrapper.h>

#include <array>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "SensorUtilities/Background/CameraMotion.h"
#include "SensorUtilities/Background/DepthContinuity.h"
#include "SensorUtilities/Background/FarfieldComponents.h"
#include "SensorUtilities/Background/FarfieldFrame.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Reports/ProfileFile.h"

// Learns the static scene behind people and hands: for every pixel the farthest shift value that was stable there.
// Whatever is measurably nearer is foreground. It notices when the camera moves or its view is blocked and learns anew
// afterwards, and it takes foreground that looks like part of the room into the background.
//
// All values are shifts, and a larger shift is farther away. Two background values have a meaning of their own:
// NoBackground, where everything with depth is foreground, and Relearning, where nothing is.
class ZoFarfield {
public:
  static constexpr uint16_t NoBackground = 0;
  static constexpr uint16_t Relearning = 1;
  static constexpr int DefaultMargin = 3;  // shifts that foreground is nearer than the background, at least

  virtual ~ZoFarfield() = default;

  // Makes the model ready for maps of this resolution, with nothing learnt yet. The conversions are the frame store's,
  // or given. They are copied.
  void Allocate(int resolution, bool useSSE, int margin = DefaultMargin);
  void Allocate(int resolution, bool useSSE, int margin, const WorldPointConverter& converter,
                std::span<const uint16_t> shiftToDepth);
  void OpenProfile(const std::string& path);

  // Forgets the scene: the next frame starts learning.
  virtual void Reset();

  // Takes in a frame. One whose size is not an internal resolution is left out.
  void Run(const FarfieldFrame& frame);

  // 1 where a pixel is nearer than the background all around it, else 0.
  const Array2D<uint16_t>& GetForegroundMask() const { return m_foregroundMask; }
  // The depth (mm) of every pixel that is nearer than its own background, else 0.
  const Array2D<uint16_t>& Foreground(int framesBack = 0) const {
    return m_foreground[(m_currentForeground + ForegroundMaps - framesBack) % ForegroundMaps];
  }
  const Array2D<uint16_t>& Background() const { return m_background; }
  // The background as it was before the view was blocked.
  const Array2D<uint16_t>& ReferenceBackground() const { return m_referenceBackground; }

  // This frame did not learn as usual: the model was reset, the camera moved or the view is blocked.
  bool BackgroundReset() const { return m_backgroundReset; }
  bool Occluded() const { return m_occluded; }  // the view is blocked
  // The view is free again and shows another scene: whoever was there is gone.
  bool MotionDuringOcclusion() const { return m_motionDuringOcclusion; }
  bool MotionSuspected() const { return m_cameraMotion.IsSuspected(); }
  bool MotionDetected() const { return m_cameraMotion.IsDetected(); }
  int MotionFramesBack() const { return m_cameraMotion.FramesBack(); }  // how many frames ago the camera's motion began
  // Counts up to 60; starts at 0 after camera motion, at 30 after a reset.
  int FramesSinceReset() const { return m_framesSinceReset; }

  // For an owner that begins with a view of which it knows nothing yet.
  void SetOccluded(bool occluded) { m_occluded = occluded; }

  // Takes this frame's pixels with this label, inside these bounds, into the background.
  void Learn(ConstMap labels, int label, const Rect2D& bounds);
  // Area (mm2) that was learnt in this frame. It must not be mistaken for a background that moves away.
  void AddLearnedArea(int64_t area) { m_cameraMotion.AddLearnedArea(area); }

protected:
  // Makes the maps fit m_xRes and m_yRes.
  virtual void AllocateMaps();

  // Models that know of people or hands say here what they know. This one knows nothing of them.
  virtual void ClearShadowCounters() {}
  virtual void UpdateRowCounters(int y);
  // Near somebody, a component is only learnt when it touches the background,
  virtual bool IsNearUser(int /*label*/) { return true; }
  // and not at all while it belongs to somebody.
  virtual bool TouchesPreviousUser(int /*label*/) { return false; }
  virtual void ImproveFg() {}

  // Whether two shifts, of neighbours or of two frames, can belong to one surface.
  static bool IsSameSurface(int shift, int other) { return std::abs(shift - other) < 4; }

  bool m_useSSE = true;
  int m_xRes = 0;
  int m_yRes = 0;
  FarfieldFrame m_frame;
  std::optional<WorldPointConverter> m_converter;

  Array2D<uint16_t> m_ageCounters;  // frames without depth and without shadow, in a row
  Array2D<uint16_t> m_background;
  Array2D<uint16_t> m_referenceBackground;
  Array2D<uint16_t> m_foregroundMask;
  FarfieldComponents m_components;

private:
  static constexpr int ForegroundMaps = 3;

  bool SetFrame(const FarfieldFrame& frame);
  int64_t ToArea(int64_t depthSquares) const;

  void RunFarfieldSSE();
  void Reinitialise();
  bool IsBlocked(int noDepth) const;
  void UpdateOcclusion(int noDepth);
  void CheckClearedView();
  void CreateFg();
  void DetectCameraMotion();
  void LearnNewForeground();

  void Feedback();
  bool TouchesBackground(int label) const;
  void LearnWithArea(int label);

  int m_margin = DefaultMargin;
  std::vector<uint16_t> m_shiftToDepth;  // for every 16-bit value
  DepthContinuity m_continuity;

  bool m_firstFrame = false;
  bool m_backgroundReset = false;
  bool m_occluded = false;
  bool m_viewCleared = false;  // in this frame
  bool m_reinitPending = false;
  bool m_motionDuringOcclusion = false;
  int m_framesSinceReset = 0;
  CameraMotion m_cameraMotion;

  std::array<Array2D<uint16_t>, ForegroundMaps> m_foreground;
  int m_currentForeground = 0;
  Rect2D m_foregroundBox;
  int64_t m_foregroundGrowth = 0;  // depth squares

  std::vector<uint16_t> m_receding;     // of one row: the background that is nearer than what is seen
  std::vector<uint16_t> m_usedColumns;  // not 0 where a column has foreground
  ProfileFile m_profile;
};
