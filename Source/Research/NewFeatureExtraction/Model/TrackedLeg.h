#pragma once

#include "Research/NewFeatureExtraction/Model/BodyPartCandidates.h"
#include "Research/NewFeatureExtraction/Model/Joint.h"
#include "Research/NewFeatureExtraction/Model/TrackedLimb.h"

// One side of the leg tracker: root, middle and end are hip, knee and foot.
struct TrackedLeg : TrackedLimb {
  float sideConfidence = 0;              // from 0 to 1: that this leg is not the other side's
  XnPoint3D previousHipCorner{0, 0, 0};  // of the torso in "previous"

  // What was found out about the leg of the last chosen pose.
  XnVector3D bendAxis{0, 0, 0};  // thigh x shank, or what that would be if the knee were bent
  bool legFacingSensor = false;  // it points at the camera
  LimbVisibility footVisibility = LimbVisibility::Unknown;
  bool thighUnreliable = false;  // too much of it is out of view or behind something that is not the user
  bool shankUnreliable = false;

  // The candidate as which the tracker offers this leg.
  FootCandidate ToFootCandidate() const {
    FootCandidate foot;
    foot.m_nSource = CandidateSource::Tracker;
    foot.m_fConfidence = state == LimbState::Tracked ? 1 : 0;
    foot.m_position = end;
    foot.m_bEndObserved = endObserved;
    foot.m_bHasBasePoint = foot.m_bHasRootPoint = true;
    foot.m_basePoint = middle;
    foot.m_rootPoint = root;
    foot.m_direction = Normalize3(end - middle);
    return foot;
  }

  void MarkLost() {
    TrackedLimb::MarkLost();
    sideConfidence = 0;
    bendAxis = {0, 0, 0};
    legFacingSensor = false;
    footVisibility = LimbVisibility::Unknown;
  }
};

using TrackedLegs = PerSide<TrackedLeg>;
