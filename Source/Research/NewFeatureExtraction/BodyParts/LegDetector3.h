#pragma once

#include <optional>
#include <vector>

#include "Research/NewFeatureExtraction/BodyParts/JointLimitTable.h"
#include "Research/NewFeatureExtraction/BodyParts/LimbCandidateInfo.h"
#include "Research/NewFeatureExtraction/Model/Contours.h"
#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

// Follows a user's two outlines down from the pelvis, and fits a leg to each straight piece that they are made of.
class LegDetector3 {
public:
  // The best leg of each side. The contours are those of this frame. Of a leg whose knee is hidden only the thigh is
  // known: its shin goes straight on, and its foot has no confidence.
  PerSide<std::optional<LimbCandidateInfo>> Detect(const TrackerFrame& frame, const SkeletonPose& pose,
                                                   const Contours& contours, const JointLimitTable& hipLimits);

private:
  void MarkOutline(const Contours& contours, int userId, Pixel pelvis, int side);

  std::vector<uint8_t> m_isOnOutline;  // for each segment, of the side at hand
};
