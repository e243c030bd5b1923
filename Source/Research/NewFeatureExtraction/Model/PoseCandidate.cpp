/*
 * Writes a pose candidate as four lines of text, arms before legs and left before right. The
 * places come from the pose and the finder's name from the limb's origin, which are matched by
 * side.
 */
#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"

#include <array>
#include <ostream>

namespace {

// In the order of CandidateSource.
constexpr std::array SourceNames{"Tracker",          "ExtremePoint",  "MedialAxis",    "TorsoDetector",
                                 "Calibration",      "TorsoFitting",  "Assumed",       "FootPoint",
                                 "CrossedFootPoint", "LimbSegments",  "MirroredTorso", "UpsideDownTorso",
                                 "OtherSideTracker", "LearnedSearch", "None"};
// Catches a source that was added without a name, as long as None stays the last. It compares
// counts, not order: two exchanged names would still compile.
static_assert(SourceNames.size() == static_cast<size_t>(CandidateSource::None) + 1);

// Does not look at limb.present, so an absent limb is printed too, with whatever its joints hold.
void PrintLimb(std::ostream& stream, const char* name, const LimbPose& limb, const LimbOrigin& origin) {
  stream << name << " by " << SourceNames[static_cast<size_t>(origin.source)] << ": " << limb.middle << " confidence "
         << limb.middleConfidence << ", " << limb.end << " confidence " << limb.endConfidence << '\n';
}

}  // namespace

std::ostream& operator<<(std::ostream& stream, const PoseCandidate& candidate) {
  const SkeletonPose& pose = candidate.pose;
  PrintLimb(stream, "left arm", pose.arms[LeftSide], candidate.armOrigins[LeftSide]);
  PrintLimb(stream, "right arm", pose.arms[RightSide], candidate.armOrigins[RightSide]);
  PrintLimb(stream, "left leg", pose.legs[LeftSide], candidate.legOrigins[LeftSide]);
  PrintLimb(stream, "right leg", pose.legs[RightSide], candidate.legOrigins[RightSide]);
  return stream;
}
