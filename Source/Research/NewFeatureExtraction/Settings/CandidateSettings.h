#pragma once

#include <cstdint>

// Of section "FeatureExtractor": which heads, hands and feet become candidates, and which limbs made of them may
// stand together in a pose.
struct CandidateSettings {
  // Detection.
  int32_t BodyPartDetectionRate = 1;         // body parts are looked for in every n-th frame
  bool useMedialAxisForExtremes = true;      // extreme points come from the medial axis, not from the hand filter
  bool addMedialAxisFootCandidates2 = true;  // feet from the medial axis's foot detection
  bool addLegDetector2Candidates = true;     // straight legs to the lowest pixels
  bool addLegDetector3Candidates = false;    // legs along the outline

  // What the limb trackers found.
  bool useTrackedCandidates = true;  // may become candidates at all
  bool useTrackedHandCandidates = true;
  bool useTrackedFootCandidates = true;
  bool useOtherSideTrackedFootCandidates = true;  // a tracked leg is also offered to the other hip

  // Two candidates of a kind that are nearer to each other than these millimetres count as one.
  float headCandidateSameCandidateDistanceThreshold = 100;
  float handCandidateSameCandidateDistanceThreshold = 150;
  float footCandidateSameCandidateDistanceThreshold = 150;
  bool allowSimilarCandidates = false;               // keep detected ones that are so near all the same
  bool allowSimilarCandidatesToTrackedOnes = false;  // keep a detected one beside a tracked one

  // Limbs.
  bool allowMissingArms = true;           // a pose may lack an arm
  bool allowMissingLegs = true;           // a pose may lack a leg
  bool partialModelLegHeuristic = false;  // only on one side, chosen by the torso's turn
  bool useShoulderJointLimits = true;     // refuse arms that no shoulder allows
  bool useHipJointLimits = true;          // refuse legs that no hip allows

  // Whole poses.
  float lowerArmOverlapThresholdRW = 150;  // two lower arms nearer than this are one arm
  float lowerLegOverlapThresholdRW = 150;  // two lower legs nearer than this are one leg
  int32_t crossedLegsMethod = 2;           // 2: the thighs cross in the torso's plane; else by the order of the knees
  bool forceCrossedLegs = false;           // only poses with crossed legs

  // Without effect.
  bool addMedialAxisHandCandidates = false;
  bool addMedialAxisFootCandidates = false;

  float SameHeadDistanceSquared() const {
    return headCandidateSameCandidateDistanceThreshold * headCandidateSameCandidateDistanceThreshold;
  }
  float SameHandDistanceSquared() const {
    return handCandidateSameCandidateDistanceThreshold * handCandidateSameCandidateDistanceThreshold;
  }
  float SameFootDistanceSquared() const {
    return footCandidateSameCandidateDistanceThreshold * footCandidateSameCandidateDistanceThreshold;
  }
};
