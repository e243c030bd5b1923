#pragma once

#include <vector>

#include "SensorUtilities/Geometry/Ellipse2D.h"
#include "SensorUtilities/Geometry/Frame3D.h"

// Guesses of where a part of the body is in this frame, in millimetres.

// Who made a guess.
enum class CandidateSource {
  Tracker,           // the part's own tracker, from the frame before
  ExtremePoint,      // a head or hand that passed its test at an extreme point
  MedialAxis,        // the end of a line in the middle of a limb
  TorsoDetector,     // the rough frame
  Calibration,       // the torso at which the model was made, or the one of the learned search
  TorsoFitting,      // the fitted model
  Assumed,           // not seen: the torso of the pose before, a head above the torso, a leg straight down
  FootPoint,         // a leg to the foot point of its own side
  CrossedFootPoint,  // a leg to that of the other side
  LimbSegments,      // a leg along straight pieces of the outline
  MirroredTorso,     // another torso, back to front
  UpsideDownTorso,   // another torso, on its head
  OtherSideTracker,  // the limb that the other side's tracker follows
  LearnedSearch,
  None,
};

// What is known of every guess.
struct BodyPartCandidate {
  CandidateSource m_nSource = CandidateSource::None;
  float m_fConfidence = 0;
};

// A torso, by the place and the axes of its model.
struct TorsoCandidate : BodyPartCandidate {
  Frame3D m_frame;
};

// How the head tracker came by its head.
enum class HeadPlacement { None, Fallback, Tracked };

// A head, by its visible surface and its outline in the picture.
struct HeadCandidate : BodyPartCandidate {
  HeadPlacement m_nPlacement = HeadPlacement::None;
  XnPoint3D m_position{0, 0, 0};  // on the visible surface
  Ellipse2D m_ellipse;            // the outline, in the detector's pixels
  float m_fRadius = 0;            // the larger one of the ellipse

  XnPoint3D Center(float headSurfaceOffset) const { return m_position + XnVector3D{0, 0, headSurfaceOffset}; }
};

// A hand or a foot, with what is known of the limb behind it.
struct LimbEndCandidate : BodyPartCandidate {
  XnPoint3D m_position{0, 0, 0};
  bool m_bEndObserved = true;  // otherwise it was put at the limb's length
  bool m_bHasBasePoint = false;
  XnPoint3D m_basePoint{0, 0, 0};  // elbow or knee
  bool m_bHasRootPoint = false;
  XnPoint3D m_rootPoint{0, 0, 0};   // the hip of a tracked leg
  XnVector3D m_direction{0, 0, 0};  // from elbow or knee to the end; a unit vector, or zero when it is not known
};

// A hand with its forearm.
struct HandCandidate : LimbEndCandidate {
  float m_fScore = 0;  // of the hand test
};

// A foot with its shin.
struct FootCandidate : LimbEndCandidate {};

// All heads, hands and feet of a frame.
struct BodyPartCandidates {
  std::vector<HeadCandidate> heads;
  std::vector<HandCandidate> hands;
  std::vector<FootCandidate> feet;

  BodyPartCandidates() {
    constexpr int Usual = 32;
    heads.reserve(Usual);
    hands.reserve(Usual);
    feet.reserve(Usual);
  }
  void Clear() {
    heads.clear();
    hands.clear();
    feet.clear();
  }
};
