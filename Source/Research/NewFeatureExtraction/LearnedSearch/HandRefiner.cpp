#include "Research/NewFeatureExtraction/LearnedSearch/HandRefiner.h"

#include <algorithm>
#include <limits>

namespace {

constexpr int UsualClusterCount = 64;
constexpr float CapsuleOverhang = 0.2f;
constexpr float BlindStepShare = 0.2f;      // of the forearm, for a hand that is not seen
constexpr float AlwaysAllowedMoveMm = 200;  // from the wrist that the search found; a long forearm allows more

// How far the surface that is seen may be from a hand.
constexpr int MaxSurfaceInFrontMm = 150;
constexpr int MaxSurfaceBehindMm = 250;
constexpr float BorderPixels = 2;  // nearer to the picture's side, a hand is taken for cut off

// Where a hand's outline is looked for, from the wrist.
constexpr float MaxAlongMm = 200;
constexpr float MaxAcrossMm = 300;

constexpr float InnerPointDepthMm = 25;  // how far inside the outline a point of the hand is assumed
constexpr int MinHandPoints = 2;
constexpr float MaxClusterRadiusMm = 160;
constexpr float OutwardRewardMm = 150;
constexpr float MergeDistanceMm = 65;

// What makes a later cluster better than all before it: one measure that is much better, or a lower score while the
// other two are not much worse.
constexpr double MuchLowerScore = 0.8;
constexpr float MuchLarger = 2;
constexpr double NotMuchSmallerArea = 0.9;
constexpr double NotMuchFewerPoints = 0.8;

XnPoint3D InnerPoint(const ContourPoint& point) {
  return point.smoothedWorld - InnerPointDepthMm * point.normal;
}

ImagePoint ImageDirection(const ContourPoint& point) {
  return Normalized({point.normal.X, point.normal.Y});
}

bool IsSurfaceNear(const UserView& view, const XnPoint3D& joint) {
  const int depth = view.DepthAt(joint);
  return depth != 0 && depth - UserView::WholeDepth(joint) <= MaxSurfaceBehindMm;
}

// Whether the hand is in the picture and not covered, and the arm is where the search found it.
bool CheckHandDepth(const UserView& view, const LimbPose& arm) {
  if (UserView::WholeDepth(arm.end) - view.DepthAt(arm.end) > MaxSurfaceInFrontMm) return false;
  const ImagePoint hand = view.Converter().Project(arm.end);
  if (hand.x < BorderPixels || hand.x > static_cast<float>(view.Width() - 1) - BorderPixels) return false;
  if (hand.y < BorderPixels || hand.y > static_cast<float>(view.Height() - 1) - BorderPixels) return false;
  return IsSurfaceNear(view, arm.end) || IsSurfaceNear(view, arm.middle);
}

Frame3D BuildHandFrame(const LimbPose& arm) {
  const XnVector3D along = Normalize3(arm.end - arm.middle);
  const XnVector3D across = Perpendicular(along);
  return {arm.end, FromColumns(along, across, Cross(along, across))};
}

bool IsBeyondWrist(const XnPoint3D& local) {
  return 0 <= local.X && local.X <= MaxAlongMm && std::abs(local.Y) <= MaxAcrossMm && std::abs(local.Z) <= MaxAcrossMm;
}

}  // namespace

HandRefiner::Cluster::Cluster(const ContourPoint& first)
    : sum(InnerPoint(first)), count(1), lowestDirection(ImageDirection(first)), highestDirection(lowestDirection) {}

// Large when the members face in all directions, as they do around a hand.
float HandRefiner::Cluster::DirectionArea() const {
  const ImagePoint size = highestDirection - lowestDirection;
  return size.x * size.y;
}

bool HandRefiner::Cluster::Accepts(const ContourPoint& point) const {
  const XnVector3D outwards = point.smoothedWorld - Center();
  return SquaredLength(outwards) < MaxClusterRadiusMm * MaxClusterRadiusMm && Dot(point.normal, outwards) > 0 &&
         point.normal.X * outwards.X + point.normal.Y * outwards.Y > 0;
}

void HandRefiner::Cluster::Add(const ContourPoint& point) {
  sum += InnerPoint(point);
  ++count;
  const XnVector3D outwards = point.smoothedWorld - Center();
  score += SquaredLength(outwards) - OutwardRewardMm * Dot(point.normal, outwards);
  const ImagePoint direction = ImageDirection(point);
  lowestDirection = {std::min(lowestDirection.x, direction.x), std::min(lowestDirection.y, direction.y)};
  highestDirection = {std::max(highestDirection.x, direction.x), std::max(highestDirection.y, direction.y)};
}

HandRefiner::HandRefiner() {
  m_clusters.reserve(UsualClusterCount);
}

void HandRefiner::Refine(const TrackerFrame& frame, const TracedContours& outline, SkeletonPose& pose) {
  const UserView view(frame, QVGA);
  const LimbCapsules capsules(pose, frame.body, CapsuleOverhang);
  for (const int side : BothSides) {
    LimbPose& arm = pose.arms[side];
    arm.end = FindHand(view, outline, capsules, arm, side).value_or(arm.end + BlindStepShare * (arm.end - arm.middle));
  }
}

std::optional<XnPoint3D> HandRefiner::FindHand(const UserView& view, const TracedContours& outline,
                                               const LimbCapsules& capsules, const LimbPose& arm, int side) {
  if (arm.endConfidence == 0 || arm.middleConfidence == 0 || !CheckHandDepth(view, arm)) return std::nullopt;
  if (ClusterHandPoints(outline, capsules, arm, side) < MinHandPoints) return std::nullopt;
  const Cluster* best = SelectBestCluster(view);
  if (!best) return std::nullopt;

  const XnPoint3D hand = CenterWithNeighbours(*best);
  const float allowed = std::max(SquaredDistance3(arm.end, arm.middle), AlwaysAllowedMoveMm * AlwaysAllowedMoveMm);
  if (SquaredDistance3(hand, arm.end) > allowed) return std::nullopt;
  return hand;
}

// Takes the points beyond the wrist that are nearer to this arm than to any other part, and tells how many they are.
int HandRefiner::ClusterHandPoints(const TracedContours& outline, const LimbCapsules& capsules, const LimbPose& arm,
                                   int side) {
  const Frame3D handFrame = BuildHandFrame(arm);
  m_clusters.clear();
  int count = 0;
  for (const Contour& contour : outline.contours) {
    if (!contour.smoothed) continue;
    for (const ContourPoint& point : outline.PointsOf(contour)) {
      if (!IsBeyondWrist(handFrame.ToLocal(point.smoothedWorld))) continue;
      const LimbCapsules::Nearest nearest = capsules.NearestPart(InnerPoint(point));
      if (nearest.part != LimbCapsules::Part::Arm || nearest.side != side) continue;

      ++count;
      const auto home = std::ranges::find_if(m_clusters, [&](const Cluster& each) { return each.Accepts(point); });
      if (home == m_clusters.end())
        m_clusters.emplace_back(point);
      else
        home->Add(point);
    }
  }
  return count;
}

const HandRefiner::Cluster* HandRefiner::SelectBestCluster(const UserView& view) const {
  const Cluster* best = nullptr;
  float lowestScore = std::numeric_limits<float>::max();
  float largestCount = 0;
  float largestArea = 0;
  for (const Cluster& cluster : m_clusters) {
    const XnPoint3D center = cluster.Center();
    const float surfaceBehind = static_cast<float>(view.DepthAt(center)) - center.Z;
    if (surfaceBehind > MaxSurfaceBehindMm || -surfaceBehind > MaxSurfaceInFrontMm) continue;

    const float area = cluster.DirectionArea();
    const bool muchBetter = MuchLowerScore * lowestScore > cluster.score || cluster.count > MuchLarger * largestCount ||
                            area > MuchLarger * largestArea;
    const bool better = cluster.score < lowestScore && area > NotMuchSmallerArea * largestArea &&
                        cluster.count > NotMuchFewerPoints * largestCount;
    if (!muchBetter && !better) continue;
    best = &cluster;
    lowestScore = std::min(lowestScore, cluster.score);
    largestCount = std::max(largestCount, cluster.count);
    largestArea = std::max(largestArea, area);
  }
  return best;
}

XnPoint3D HandRefiner::CenterWithNeighbours(const Cluster& best) const {
  XnVector3D sum{0, 0, 0};
  float count = 0;
  for (const Cluster& cluster : m_clusters)
    if (SquaredDistance3(cluster.Center(), best.Center()) <= MergeDistanceMm * MergeDistanceMm) {
      sum += cluster.sum;
      count += cluster.count;
    }
  return sum / count;
}
