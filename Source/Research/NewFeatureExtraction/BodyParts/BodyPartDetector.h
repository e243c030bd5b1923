#pragma once

#include "Research/NewFeatureExtraction/Model/BodyPartCandidates.h"
#include "Research/NewFeatureExtraction/Model/HandFilterResult.h"
#include "Research/NewFeatureExtraction/Model/MedialAxisResult.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/BodyPartDetectorSettings.h"
#include "Research/NewFeatureExtraction/Settings/CandidateSettings.h"

// What decides whether body parts are looked for in a frame.
struct DetectionGate {
  bool isCalibrated = false;  // the calibration data is valid
  bool inLearnedSearch = false;
  bool hasChosenPose = false;  // from the frame before
};

// Finds heads, hands and feet in one frame, without knowing where they were: heads and hands among the silhouette's
// extreme points, feet among the ends of its medial axis.
class BodyPartDetector {
public:
  // The resolution is "bodyPartDetectorRes".
  BodyPartDetector(const BodyPartDetectorSettings& settings, const CandidateSettings& candidateSettings, int resolution)
      : m_settings(settings), m_candidateSettings(candidateSettings), m_nResolution(resolution) {}

  // Appends to what the trackers have put into the lists, without what is there already. Throws SensorError when the
  // frame lacks the resolution.
  void Update(const TrackerFrame& frame, const DetectionGate& gate, const MedialAxisResult& medialAxis,
              const HandFilterResult& narrowParts, BodyPartCandidates& candidates) const;

private:
  bool IsDue(uint32_t frameId, const DetectionGate& gate) const;
  void FindHeadsAndHands(const TrackerFrame& frame, const std::vector<XnPoint3D>& extremePoints,
                         BodyPartCandidates& candidates) const;
  void AddHead(const HeadCandidate& head, std::vector<HeadCandidate>& heads) const;
  void AddHand(const HandCandidate& hand, float lowerArmLength, std::vector<HandCandidate>& hands) const;
  void AddFoot(const MedialAxisFootCandidate& found, float lowerLegLength, std::vector<FootCandidate>& feet) const;

  BodyPartDetectorSettings m_settings;
  CandidateSettings m_candidateSettings;
  int m_nResolution;
};
