#pragma once

#include "Research/NewFeatureExtraction/Model/PoseWithOrientations.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

// How well one frame's skeleton stands for a person, in seven respects, each from 0 to 1.
struct LbsValidationMeasures {
  float m_fPosture = 0;           // a body can be like this
  float m_fHead = 0;              // something of a head's width is where the head is
  float m_fLabelConsistency = 0;  // few of the user's pixels are far from the skeleton
  float m_fSmoothness = 0;        // the torso does not jump about
  float m_fThickness = 0;         // the user is not flat
  float m_fLegShape = 0;          // he stands
  float m_fLegVisibility = 0;     // legs that are in view have their share of his pixels

  // How surely the skeleton is right, for somebody who is known to be a person.
  float Plausibility() const { return m_fPosture * m_fHead * m_fLabelConsistency * m_fSmoothness; }
  // How surely he is one.
  float Humanness() const { return Plausibility() * m_fThickness * m_fLegShape * m_fLegVisibility; }
};

// Measures all but the smoothness, which takes more than one frame.
LbsValidationMeasures MeasureSkeleton(const TrackerFrame& frame, const PoseWithOrientations& skeleton);
