#pragma once

#include <optional>

#include "HandAnalysis/Gestures/ZorGestureRecognizerBase.h"
#include "HandAnalysis/Trajectories/MovementLine.h"

struct StraightLineSettings {
  float maxSpread = 17.0f;            // "MaxAllowedSTDForLine", mm
  int32_t maxDeviation = 50;          // "MaxAllowedDeviationFromLine", mm
  float minAngleCos = 0.85f;          // "MaxAllowedAngleCos"
  int32_t minBackwardStep = 0;        // "MinDistForBackwardsMovement", mm
  float restingVelocityRatio = 0.5f;  // "MinThresholdOnVelocity"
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
  explicit ZorStraightLinesGestureRecognizer(int framesToScan) : m_nFramesToScan(framesToScan) {}

  struct Movement {
    int startSlot;  // where the length was reached
    Line3D<float> line;
  };
  // A straight movement that ends at the slot and is longer than the length (mm).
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
