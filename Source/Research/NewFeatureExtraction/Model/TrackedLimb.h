#pragma once

#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "SensorUtilities/Geometry/Frame3D.h"
#include "SensorUtilities/Geometry/Line3D.h"

// What a tracker knows of a limb in this frame.
enum class LimbState {
  Seeded,   // taken from the last chosen pose, and not followed since
  Tracked,  // followed into this frame
  Held,     // not found in this frame: its joints mean nothing, and the previous ones move with the torso
  Lost      // the tracker leaves it alone until it is seeded again
};

// How far an elbow or a knee is bent.
enum class LimbBend { Extended, Flexed, Bent, Unknown };

// How much of a limb, or of the surroundings of a joint, is free of things before it.
enum class LimbVisibility { Hidden, Partial, Full, Unknown };

constexpr LimbVisibility VisibilityOf(int hiddenSamples, int samples) {
  return hiddenSamples == 0        ? LimbVisibility::Full
         : hiddenSamples < samples ? LimbVisibility::Partial
                                   : LimbVisibility::Hidden;
}

// A limb as it was in the pose chosen for the frame before.
struct PreviousLimb {
  Frame3D torsoFrame;
  Frame3DFP torsoFrameFP;
  XnPoint3D root{0, 0, 0};    // shoulder or hip
  XnPoint3D middle{0, 0, 0};  // elbow or knee
  XnPoint3D end{0, 0, 0};     // hand or foot
  Line3D<float> upperLine;    // from the root towards the middle
  Line3D<float> lowerLine;    // from the middle towards the end
  float bendCosine = 1;       // of the two directions: 1 when the limb is straight
};

PreviousLimb CopyPreviousLimb(const Frame3D& torso, const LimbPose& limb);

// What the trackers of arms and legs tell the other stages about one side.
struct TrackedLimb {
  LimbState state = LimbState::Lost;

  // The joints in this frame. One whose z is 0 was not found.
  XnPoint3D root{0, 0, 0};
  XnPoint3D middle{0, 0, 0};
  XnPoint3D end{0, 0, 0};
  bool endObserved = false;  // hand or foot was seen, not just put where the limb's length suggests

  // Whether the joint was found by following it from its last place.
  bool middleTracked = false;
  bool endTracked = false;

  PreviousLimb previous;

  // What was found out about the limb of the last chosen pose.
  LimbBend bend = LimbBend::Unknown;
  bool endFromTracking = false;  // that pose took the joint that had been followed
  float upperLength = 1;         // mm
  float lowerLength = 1;

  // The tracker offers this limb to the poses of the frame.
  bool IsOffered() const { return state == LimbState::Tracked || state == LimbState::Held; }

  void MarkLost() {
    state = LimbState::Lost;
    bend = LimbBend::Unknown;
    endFromTracking = false;
  }
};
