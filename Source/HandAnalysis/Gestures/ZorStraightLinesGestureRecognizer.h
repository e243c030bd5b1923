#pragma once

#include <optional>

#include "HandAnalysis/Gestures/ZorGestureRecognizerBase.h"
#include "HandAnalysis/Trajectories/MovementLine.h"

// Section "FocusRecognizer", for straight movements.
struct StraightLineSettings {
  float maxSpread = 17.0f;            // mm; the standard deviation of the positions around their line
  int32_t maxDeviation = 50;          // mm; a position that is farther from the line is an outlier
  float minAngleCos = 0.85f;          // between the line and where it should go, as seen from above and from the side
  int32_t minBackwardStep = 0;        // mm; a longer step back is no part of the movement
  float restingVelocityRatio = 0.5f;  // below this share of a movement's speed the hand rests
};

// Where a movement should go.
class Heading {
public:
  static Heading Along(const XnVector3D& direction) { return {direction, 0}; }
  static Heading Towards(const XnPoint3D& target) { return {target, 1}; }
  static Heading AwayFrom(const XnPoint3D& target) { return {target, -1}; }

  XnVector3D From(const XnPoint3D& position) const;

private:
  Heading(const XnVector3D& vector, float sign) : m_vector(vector), m_fSign(sign) {}

  XnVector3D m_vector;  // the target, or the direction when the sign is 0
  float m_fSign;
};

// Finds straight movements and rests in a trajectory by walking back through its slots.
class ZorStraightLinesGestureRecognizer : public ZorGestureRecognizerBase {
public:
  void ReadConfig(const std::string& path) override;

protected:
  // A movement is looked for in that many frames.
  explicit ZorStraightLinesGestureRecognizer(int framesToScan) : m_nFramesToScan(framesToScan) {}

  // A straight movement, of which only the end is known.
  struct Movement {
    int startSlot;  // from here on it has the length that was asked for
    Line3D<float> line;
  };
  // The movement that ends at the slot, if it is longer than the length (mm).
  std::optional<Movement> FindStraightLine(const ZoTrajectory& trajectory, int endSlot, const Heading& heading,
                                           float length) const;

  // Where the hand last was not moving along the line.
  struct TurningPoint {
    int slot;
    float velocity = 0;     // along the line, mm per second
    float maxVelocity = 0;  // of the movement after it
    bool leftLine = false;  // the hand came from elsewhere, or nothing is known

    // The hand had stopped or turned there.
    bool IsSlow(float ratio) const { return leftLine && velocity / maxVelocity < ratio; }
  };
  TurningPoint FindPause(const ZoTrajectory& trajectory, int endSlot, const Line3D<float>& line) const;

  // A rest around the slot. With a direction only the speed along it counts.
  struct Pause {
    int startSlot;
    int endSlot;
  };
  std::optional<Pause> DetectPause(const ZoTrajectory& trajectory, int slot, float maxVelocity,
                                   const std::optional<XnVector3D>& forwardDirection,
                                   const std::optional<XnVector3D>& backwardDirection) const;

  StraightLineSettings m_lineSettings;

private:
  // The newest points of a movement, far enough apart to fit a line.
  struct Stretch {
    LineFitAccumulator points;
    XnPoint3D oldest;
    XnPoint3D newest;
    int measureFrom;  // the slot
  };
  std::optional<Stretch> CollectStretch(const ZoTrajectory& trajectory, int endSlot, const Heading& heading) const;

  // How well a line describes its points and goes where it should.
  struct LineQuality {
    float spread = 0;
    float cosTopView = 0;
    float cosSideView = 0;
  };
  std::optional<LineQuality> CheckLine(const ZoTrajectory& trajectory, const MovementLine& fit,
                                       const XnVector3D& expected) const;
  std::optional<int> FindStartOfMovement(const ZoTrajectory& trajectory, int endSlot, const Stretch& stretch,
                                         const Line3D<float>& line, const Line3D<float>& expected, float length,
                                         const LineQuality& quality) const;

  int m_nFramesToScan;
};
