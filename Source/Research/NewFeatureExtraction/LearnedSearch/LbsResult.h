#pragma once

#include <XnTypes.h>

#include "Research/NewFeatureExtraction/Model/Contours.h"
#include "Research/NewFeatureExtraction/Model/Joint.h"

// One joint as the search publishes it.
struct LbsJoint {
  XnPoint3D position{0, 0, 0};  // mm, smoothed
  float confidence = 0;         // 0 or 1
};

// What the distances between the joints have told about the user's size so far, in millimetres.
struct LbsBodySizes {
  // The lengths have been steady, the two heights have agreed (or too much time has gone by) and the user has shown
  // his arms. Nothing here changes any more until the detector is reset.
  bool fixed = false;

  float armHeight = 0;   // his height as the arms suggest it
  float bodyHeight = 0;  // as torso and upper legs do
  float height = 0;      // the mean of the two

  float shoulderWidth = 0;
  float upperArmLength = 0;
  float lowerArmLength = 0;
  float torsoHeight = 0;
  float upperLegLength = 0;
  float lowerLegLength = 0;
  float headToNeck = 0;  // from the middle of the head to that of the shoulders
};

// One frame of the learned search for one user.
struct LbsResult {
  bool valid = false;         // otherwise the rest means nothing
  PerJoint<LbsJoint> joints;  // all but the torso
  LbsBodySizes sizes;
  TracedContours contours;  // at the model's resolution; only the points of smoothed contours have normals
};
