#include "Research/NewFeatureExtraction/LearnedSearch/HeightMeasurement.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/LearnedSearch/UserView.h"
#include "Research/NewFeatureExtraction/Model/FrameCut.h"

namespace {

constexpr int MinMeasurements = 8;

// How far the surface that is seen may be from a joint.
constexpr int MaxSurfaceInFrontMm = 200;
constexpr int MaxSurfaceBehindMm = 60;

constexpr float EdgeMarginMm = 100;           // of head and feet from the picture's top and bottom
constexpr float MinLegCosine = 0.9f;          // between the torso and each part of a leg
constexpr float HeadSearchMm = 300;           // upwards from the head's center
constexpr float SoleSearchMm = 150;           // downwards from the ankle
constexpr int SoleBottomRows = 4;             // of the picture, in which no sole is looked for
constexpr float MinHandDistanceMm = 400;      // from the top of the head
constexpr float MaxFloorDisagreement = 0.1f;  // between the heights above soles and floor, as a share of the latter

bool IsDepthConsistent(const UserView& view, const XnPoint3D& joint) {
  const int depth = view.DepthAt(joint);
  const int behind = depth - UserView::WholeDepth(joint);
  return depth != 0 && -behind <= MaxSurfaceInFrontMm && behind <= MaxSurfaceBehindMm;
}

bool AreLegsAlignedWithTorso(const UserView& view, const PoseWithOrientations& skeleton) {
  const XnVector3D up = Normalize3(skeleton.GetShoulderCenter().position - skeleton.GetHipCenter().position);
  bool isKneeSeen = false;
  for (const int side : BothSides) {
    const XnPoint3D knee = skeleton.GetKnee(side).position;
    if (Dot(up, Normalize3(knee - skeleton.GetFoot(side).position)) < MinLegCosine) return false;
    if (Dot(up, Normalize3(skeleton.GetHip(side).position - knee)) < MinLegCosine) return false;
    isKneeSeen = isKneeSeen || IsDepthConsistent(view, knee);
  }
  return isKneeSeen;
}

bool CheckHeightPose(const UserView& view, const PoseWithOrientations& skeleton) {
  const XnPoint3D head = skeleton.GetHead().position;
  return view.Converter().Project(head).y >= view.PixelsOf(EdgeMarginMm, head) && IsDepthConsistent(view, head) &&
         AreLegsAlignedWithTorso(view, skeleton);
}

// Goes up from the head's center to where the depth jumps back.
std::optional<XnPoint3D> FindHeadTop(const UserView& view, const XnPoint3D& head) {
  const Pixel start = NearestPixel(view.Converter(), head);
  const int lastRow = std::max(start.y - Truncate(view.PixelsOf(HeadSearchMm, head)) + 1, 2);
  Pixel top{start.x, start.y - 1};
  int topDepth = view.Depth(start);
  if (topDepth == 0) return std::nullopt;  // from a hole, the head itself would be the jump
  for (Pixel pixel = top; pixel.y >= lastRow; --pixel.y) {
    const int depth = view.Depth(pixel);
    if (depth == 0) continue;
    if (depth > topDepth + UserView::DepthJumpMm) return view.ToWorld(top, topDepth);
    const bool isSomebodyElse = view.Label(pixel) != 0 && !view.ShowsUser(pixel);
    if (depth < topDepth - UserView::DepthJumpMm || isSomebodyElse) break;
    top = pixel;
    topDepth = depth;
  }
  return std::nullopt;
}

bool IsHandNear(const PoseWithOrientations& skeleton, const XnPoint3D& point) {
  return std::ranges::any_of(BothSides, [&](int side) {
    return SquaredDistance3(skeleton.GetHand(side).position, point) < MinHandDistanceMm * MinHandDistanceMm;
  });
}

// Goes down from the ankle to where the label ends without a jump in depth.
std::optional<XnPoint3D> FindSolePoint(const UserView& view, const XnPoint3D& foot) {
  const float lowestRow = static_cast<float>(view.Height()) - view.PixelsOf(EdgeMarginMm, foot);
  if (!IsDepthConsistent(view, foot) || view.Converter().Project(foot).y > lowestRow) return std::nullopt;

  const Pixel start = NearestPixel(view.Converter(), foot);
  const int endRow = std::min(start.y + Truncate(view.PixelsOf(SoleSearchMm, foot)), view.Height() - SoleBottomRows);
  const Pixel below{start.x, start.y + 1};
  return view.FindLabelEdge(below, {0, 1}, endRow - below.y, view.Depth(start));
}

// The soles that were found, and the sum of their places.
struct FloorContact {
  int feet = 0;
  XnPoint3D sum{0, 0, 0};

  XnPoint3D Mean() const { return sum / static_cast<float>(feet); }
};

FloorContact FindFloorContact(const UserView& view, const PoseWithOrientations& skeleton) {
  FloorContact contact;
  for (const int side : BothSides)
    if (const std::optional<XnPoint3D> sole = FindSolePoint(view, skeleton.GetFoot(side).position)) {
      contact.sum += *sole;
      ++contact.feet;
    }
  return contact;
}

// Two soles overrule the floor: he may stand on something. One that disagrees with it leaves the matter open.
std::optional<float> HeightAboveGround(const XnPoint3D& headTop, const TrackerFloor& floor,
                                       const FloorContact& contact) {
  const float aboveFloor = Dot(headTop - floor.point, floor.normal);
  if (contact.feet == 0) return floor.valid ? std::optional(aboveFloor) : std::nullopt;

  const float aboveSoles = Distance3(headTop, contact.Mean());
  if (!floor.valid) return aboveSoles;
  if (std::abs(aboveSoles - aboveFloor) <= MaxFloorDisagreement * aboveFloor) return aboveFloor;
  return contact.feet == 2 ? std::optional(aboveSoles) : std::nullopt;
}

}  // namespace

std::optional<float> MeasureHeight(const TrackerFrame& frame, const PoseWithOrientations& skeleton) {
  // With the top of the head cut off, only a misplaced head would pass the tests below.
  if (IsUserCutAtTop(frame.levels[frame.workLevel].region, frame.user.boundsPix[frame.workLevel])) return std::nullopt;

  const UserView view(frame, QVGA);
  if (!CheckHeightPose(view, skeleton)) return std::nullopt;
  const std::optional<XnPoint3D> headTop = FindHeadTop(view, skeleton.GetHead().position);
  if (!headTop || IsHandNear(skeleton, *headTop)) return std::nullopt;
  return HeightAboveGround(*headTop, frame.floor, FindFloorContact(view, skeleton));
}

void CalibrationHistory::AddLbsHeightMeasurement(const TrackerFrame& frame, const PoseWithOrientations& skeleton) {
  if (const std::optional<float> height = MeasureHeight(frame, skeleton)) m_heights.Push(*height);
}

std::optional<float> CalibrationHistory::Height() const {
  if (m_heights.Count() < MinMeasurements) return std::nullopt;
  float sum = 0;
  for (int k = 0; k < m_heights.Count(); ++k)
    sum += m_heights[k];
  return sum / static_cast<float>(m_heights.Count());
}
