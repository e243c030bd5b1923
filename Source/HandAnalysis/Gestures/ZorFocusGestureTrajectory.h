#pragma once

#include "HandAnalysis/Gestures/GestureTypes.h"
#include "HandAnalysis/Trajectories/TrajectoryAnalysis.h"
#include "HandAnalysis/Trajectories/ZoTrajectory.h"

// What a recognizer remembers about one hand from frame to frame.
struct GestureProgress {
  GestureEventStatus status = GestureEventStatus::Nothing;
  int64_t time = 0;    // microseconds: since when, for recognizers that care
  int32_t pushZ = 0;   // mm: how near the hand came when it last pushed; 0: it has not
  int32_t turns = 0;   // of a wave
  bool ready = false;  // "ready for the next stage" has been reported
};

// Everything that is known about the movement of one followed hand.
class ZorFocusGestureTrajectory : public ZoTrajectory {
public:
  // With robust recognizers the points are also analysed as they come.
  explicit ZorFocusGestureTrajectory(bool useRobust);
  ZorFocusGestureTrajectory(ZorFocusGestureTrajectory&&) = default;
  ZorFocusGestureTrajectory& operator=(ZorFocusGestureTrajectory&&) = default;

  void AddPoint(const XnPoint3D& position, uint32_t frameId, int64_t timestamp);
  void AddHandExtents(uint32_t frameId, const HandSize& extents);

  // Forgets the hand, all but its extents, and takes a new id.
  void Clear();

  // Different for every hand and after every recognised gesture.
  uint32_t TrajectoryId() const { return m_nTrajectoryId; }
  // The hand's size as seen until now; (0, 0) when there was none.
  HandSize GetHandSize() const;

  GestureProgress& Progress(GestureType type) { return m_progress[static_cast<std::size_t>(type)]; }
  TrajectoryAnalysis& Analysis() { return m_analysis; }

  // The tracker has given up: the recognizers see the trajectory once more, then it is cleared.
  bool IsLost() const { return m_bLost; }
  void SetLost() { m_bLost = true; }

private:
  std::array<GestureProgress, GestureCount> m_progress;
  TrajectoryAnalysis m_analysis;
  bool m_bAnalysisEnabled;
  bool m_bLost = false;
  std::array<float, Length> m_handSizes{};  // a ring of the larger extent
  int m_nHandSizes = 0;
  int m_nNewestHandSize = 0;
  uint32_t m_nTrajectoryId;
};
