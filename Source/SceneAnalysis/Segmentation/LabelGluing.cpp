#include "SceneAnalysis/Segmentation/LabelGluing.h"

#include <algorithm>

#include "SceneAnalysis/Segmentation/GluingClusters.h"
#include "SceneAnalysis/Segmentation/GluingContacts.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int64_t SmallArea = 800;  // mm2; less than this in front of a user is not his
constexpr int TrackedReach = 1500;  // mm in front of a user for what was there before
constexpr int SameBackground = 3;   // shifts

bool MayBelongTo(const Component& c, const SceneUser& user, const GluingUser& g) {
  if (c.area < SmallArea && c.roomZ < g.roomBox.minZ) return false;
  if (c.bounds.maxX < g.box.minX - 1 || c.bounds.minX > g.box.maxX + 1) return false;
  if ((c.roomBounds.minZ > g.box.maxZ || c.roomBounds.maxZ < g.box.minZ) &&
      (c.isTrakced || g.roomBox.minZ - TrackedReach > c.roomBounds.maxZ))
    return false;
  const int behind = c.roomZ - g.roomBox.maxZ;
  if (behind <= 0) return true;
  // Not what tracking has found to be somebody else behind the user.
  if (user.splitFarDepth != -1 && c.roomZ > (user.splitFarDepth + user.splitNearDepth) / 2 + user.velocity.z)
    return false;
  return IsSmallEnoughBehind(c.area, behind, g.area);
}

// The last row of the component that is 100 mm above the floor.
int LastRowAboveFloor(const SegmentationFrame& frame, const Component& c, int lastRow) {
  const XnPoint3D& point = frame.floor->Point();
  const XnVector3D& up = frame.floor->Normal();
  const int depth = c.bounds.maxZ;
  const int y = frame.room.WorldY(lastRow, depth);
  const float height = (static_cast<float>(c.planX) - point.X) * up.X + (static_cast<float>(y) - point.Y) * up.Y +
                       (static_cast<float>(depth) - point.Z) * up.Z;
  const float lift = 100 - height;
  return frame.room.Row(static_cast<int>(static_cast<float>(y) + up.Y * lift),
                        static_cast<int>(static_cast<float>(depth) + up.Z * lift));
}

// Does the component go over into the background at more than a twentieth of its edge?
bool TouchesOwnBackground(const SegmentationFrame& frame, const ComponentTable& components, int label) {
  const Component& c = components[label];
  int lastRow = std::min(c.bounds.maxY, frame.height - 3);
  if (frame.floor->IsValid() && c.isPositive) lastRow = std::min(lastRow, LastRowAboveFloor(frame, c, lastRow));

  const Array2D<uint16_t>& foreground = frame.background->GetForegroundMask();
  const Array2D<uint16_t>& background = frame.background->Background();
  const auto isFloor = [&](int pixel) { return frame.floor->IsValid() && frame.floor->Mask()[pixel] != 0; };
  int total = 0, touching = 0;
  frame.VisitEdge(label, {c.bounds.minX, c.bounds.minY, c.bounds.maxX, lastRow}, 2, [&](int pixel, int) {
    if (foreground[pixel] == 0) return false;
    ++total;
    for (int other : {pixel + 2, pixel - 2, pixel + 2 * frame.width, pixel - 2 * frame.width})
      if (frame.labels[other] != label && !isFloor(other) && components.UserOf(frame.labels[other]) == 0 &&
          std::abs(background[other] - frame.shift[pixel]) <= SameBackground) {
        ++touching;
        break;
      }
    return false;
  });
  return 20 * touching > total;
}

// Marks the loose foreground that could be part of some user, with the user when it can only be one.
bool SelectGluingCandidates(const SegmentationFrame& frame, ComponentTable& components, const SceneUsers& users,
                            const PerUser<GluingUser>& gluing) {
  bool found = false;
  for (int label = 1; label <= components.Count(); ++label) {
    Component& c = components[label];
    c.isForGluing = false;
    if (!c.isFg || c.userId != 0 || c.m_blockDetection || c.bounds.minX == frame.activeArea.minX ||
        c.bounds.maxX == frame.activeArea.maxX)
      continue;
    int count = 0;
    for (const SceneUser& user : users) {
      if (!gluing[user.id].hasComponents || !MayBelongTo(c, user, gluing[user.id])) continue;
      if (count == 0 && TouchesOwnBackground(frame, components, label)) break;
      if (++count == 1) c.glueTarget = user.id;
    }
    if (count == 0) continue;
    if (count > 1) c.glueTarget = 0;
    c.userMetric2.fill(NoContact);
    c.isForGluing = found = true;
  }
  return found;
}

}  // namespace

void LabelGluing(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users) {
  PerUser<GluingUser> gluing;
  for (const SceneUser& user : users)
    if (user.alive && !user.ccs.Empty()) gluing[user.id] = GluingUser(frame.room, components, user);
  if (!SelectGluingCandidates(frame, components, users, gluing)) return;

  // What is as tall as a person is left to become one.
  const GluingClusters clusters = BuildGluingClusters(frame.room, components);
  for (int i = 0; i < clusters.labels.Count(); ++i)
    if (clusters.clusters[clusters.clusterOf[i]].height > MinPersonHeight)
      components[clusters.labels[i]].isForGluing = false;

  for (int label = 1; label <= components.Count(); ++label)
    if (components[label].isForGluing) MeasureGluingContacts(frame, components, gluing, label);
  for (int label = 1; label <= components.Count(); ++label)
    if (components[label].isForGluing) AssignGluedComponent(frame, components, users, gluing, label);
}
