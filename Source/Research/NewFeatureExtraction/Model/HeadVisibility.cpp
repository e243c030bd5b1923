/*
 * Decides from picture rows whether the head is cut at the top, and ends its loss once a certain
 * detection lies near the torso's axis. Both also use the place where the torso expects the head.
 */
#include "Research/NewFeatureExtraction/Model/HeadVisibility.h"

#include <algorithm>

namespace {

constexpr float CutRows = 6;        // a head nearer to the upper edge is cut,
constexpr float StaysCutRows = 15;  // and stays so up to here
constexpr float ReacquiredDistanceMm = 200;

}  // namespace

void HeadVisibility::CheckHeadAboveTopEdge(const TrackerFrame& frame, const SkeletonPose& pose) {
  const int resolution = std::min(frame.workLevel, QQVGA);
  const MultiResLevel& level = frame.levels[resolution];
  // cutByTop still holds the previous answer here: at row 10 a cut head stays cut, but a free one
  // stays free.
  const float rows = cutByTop ? StaysCutRows : CutRows;
  const auto isNearTop = [&](const XnPoint3D& p) { return level.converter->Project(p).y < rows; };
  // Without the test of the user's box, a head in the top rows but clear of the edge would count
  // as cut.
  cutByTop = frame.user.boundsPix[resolution].minY <= level.region.minY &&
             (isNearTop(pose.head) || isNearTop(HeadSurfaceAboveTorso(pose.torso, frame.body)));
}

void HeadVisibility::CheckHeadReacquired(const PoseCandidate& chosen, const BodyParameters& body) {
  if (chosen.head.m_nSource != CandidateSource::ExtremePoint || chosen.head.m_fConfidence != 1) return;
  const Frame3D& torso = chosen.pose.torso;
  const XnVector3D offset = chosen.head.m_position - HeadSurfaceAboveTorso(torso, body);
  const float sideways = Dot(offset, GetColumn(torso.orientation, 0));
  const float backwards = Dot(offset, GetColumn(torso.orientation, 2));
  // The offset along the torso's height takes no part.
  if (sideways * sideways + backwards * backwards < ReacquiredDistanceMm * ReacquiredDistanceMm)
    lostAfterCut = lost = false;
}
