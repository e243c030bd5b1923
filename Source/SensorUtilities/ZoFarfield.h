#pragma once

#include <XnCppWrapper.h>

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "Array2D.h"
#include "Box3D.h"
#include "ConnectedComponentDetector.h"
#include "CyclicHistory.h"
#include "MapView.h"
#include "ProfileFile.h"
#include "Rect2D.h"
#include "WorldPointConverter.h"

class SensorDataStore;

// What the model sees of one frame: maps of one size, borrowed until the next frame.
struct FarfieldFrame {
  FarfieldFrame() = default;
  FarfieldFrame(SensorDataStore& store, int resolution);  // the store's current frame

  XnUInt64 timestamp = 0;  // microseconds
  ConstMap depth;          // millimetres
  ConstMap previousDepth;
  std::array<ConstMap, 3> shift;  // of this frame and the two before
  Rect2D validRect;               // where this frame has depth
};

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
    return m_foreground[(m_nForeground + ForegroundMaps - framesBack) % ForegroundMaps];
  }
  const Array2D<uint16_t>& Background() const { return m_background; }
  // The background as it was before the view was blocked.
  const Array2D<uint16_t>& ReferenceBackground() const { return m_referenceBackground; }

  // This frame did not learn as usual: the model was reset, the camera moved or the view is blocked.
  bool BackgroundReset() const { return m_backgroundReset; }
  bool Occluded() const { return m_occluded; }  // the view is blocked
  // The view is free again and shows another scene: whoever was there is gone.
  bool MotionDuringOcclusion() const { return m_motionDuringOcclusion; }
  bool MotionSuspected() const { return m_motionSuspected; }
  bool MotionDetected() const { return m_motionDetected; }
  int MotionFramesBack() const { return m_motionFramesBack; }  // how many frames ago the camera's motion began
  // Counts up to 60; starts at 0 after camera motion, at 30 after a reset.
  int FramesSinceReset() const { return m_framesSinceReset; }

  // For an owner that begins with a view of which it knows nothing yet.
  void SetOccluded(bool occluded) { m_occluded = occluded; }

  // Takes this frame's pixels with this label, inside these bounds, into the background.
  void Learn(ConstMap labels, int label, const Rect2D& bounds);
  // Area (mm2) that was learnt in this frame. It must not be mistaken for a background that moves away.
  void AddLearnedArea(int64_t area) { m_learnedArea[0] += area; }

protected:
  // A connected region of the foreground.
  struct FarfieldComponent {
    Box3D<int> box;  // pixels; the depth (mm) is measured when it is needed
    int pixels = 0;
    int interior = 0;              // pixels that are not at the component's edge
    int interiorOnBackground = 0;  // those of them where the background is known
    int edges = 0;
    int continuousEdges = 0;  // edge pixels whose depth goes on smoothly beyond the edge
    int stable = 0;           // pixels that kept their shift over the last three frames
    bool edgeOnBackground = false;
  };

  // What a model knows of people or hands; this one knows nothing of them.
  virtual void ClearShadowCounters() {}
  virtual void UpdateRowCounters(int y);
  // A component that is near somebody is only learnt where it touches the background,
  virtual bool IsNearUser(int /*label*/) { return true; }
  // and not at all while it belongs to somebody.
  virtual bool TouchesPreviousUser(int /*label*/) { return false; }
  virtual void ImproveFg() {}

  static constexpr int ForegroundMaps = 3;

  bool m_useSSE = true;
  int m_xRes = 0;
  int m_yRes = 0;
  int m_margin = DefaultMargin;
  std::optional<WorldPointConverter> m_converter;
  FarfieldFrame m_frame;

  Array2D<uint16_t> m_ageCounters;  // frames without depth and without shadow, in a row
  Array2D<uint16_t> m_background;
  Array2D<uint16_t> m_referenceBackground;
  Array2D<uint16_t> m_foregroundMask;
  std::array<Array2D<uint16_t>, ForegroundMaps> m_foreground;
  int m_nForeground = 0;
  xn::SceneMetaData m_labels;
  Array2D<uint16_t> m_edgeMap;
  std::vector<FarfieldComponent> m_components;  // by label

  bool m_backgroundReset = false;
  bool m_occluded = false;
  bool m_reinitPending = false;
  bool m_motionDuringOcclusion = false;
  bool m_motionDetected = false;
  bool m_motionSuspected = false;
  int m_motionFramesBack = 0;
  int m_framesSinceReset = 0;
  bool m_firstFrame = false;

private:
  CyclicHistory<int64_t, 20> m_learnedArea;       // mm2 taken into the background
  CyclicHistory<int64_t, 16> m_recededArea;       // mm2 whose background moved away
  CyclicHistory<int64_t, 15> m_foregroundChange;  // mm2 that the foreground grew by
  CyclicHistory<XnUInt64, 16> m_timestamps;       // microseconds

  ConnectedComponentDetector m_ccDetector;
  ProfileFile m_profile;
};
