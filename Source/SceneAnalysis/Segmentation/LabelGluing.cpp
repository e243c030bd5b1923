#include "SceneAnalysis/Segmentation/LabelGluing.h"

#include <algorithm>
#include <cstdlib>

#include "SceneAnalysis/Segmentation/GluingClusters.h"
#include "SceneAnalysis/Segmentation/GluingContacts.h"
#include "SceneAnalysis/Users/BodySize.h"

namespace {

constexpr int64_t SmallAreaMm2 = 800;  // what has less and is in front of a user is not his
constexpr int FrontReachMm = 1500;     // in front of a user
constexpr int FloorMarginMm = 100;     // above the floor, where a component goes over into it
constexpr int BackgroundStep = 3;      // shifts between a component and the background that it is a part of, at most

// Is this foreground nobody's, and whole in the picture?
bool IsLoose(const Component& component, const Rect2D& picture) {
  return component.isFg && component.userId == 0 && !component.m_blockDetection &&
         component.bounds.minX != picture.minX && component.bounds.maxX != picture.maxX;
}

bool MayBelongTo(const Component& component, const SceneUser& user, const GluingUser& gluing) {
  const bool isSpeckInFront = component.area < SmallAreaMm2 && component.roomZ < gluing.roomBox.minZ;
  if (isSpeckInFront) return false;
  const bool isBeside = component.bounds.maxX < gluing.box.minX - 1 || component.bounds.minX > gluing.box.maxX + 1;
  if (isBeside) return false;
  const bool isApartInDepth =
      component.roomBounds.minZ > gluing.box.maxZ || component.roomBounds.maxZ < gluing.box.minZ;
  if (isApartInDepth && (component.isTrakced || gluing.roomBox.minZ - FrontReachMm > component.roomBounds.maxZ))
    return false;

  const int distanceBehind = component.roomZ - gluing.roomBox.maxZ;
  if (distanceBehind <= 0) return true;
  // Not what tracking has found to be somebody else behind the user.
  const bool isBehindSplit =
      user.splitFarDepth != -1 && component.roomZ > (user.splitFarDepth + user.splitNearDepth) / 2 + user.velocity.z;
  return !isBehindSplit && IsSmallEnoughBehind(component.area, distanceBehind, gluing.area);
}

// Where the component's last row would be if it ended just above the floor.
int LastRowAboveFloor(const SegmentationFrame& frame, const Component& component, int lastRow) {
  const XnPoint3D& point = frame.floor->Point();
  const XnVector3D& up = frame.floor->Normal();
  const int depth = component.bounds.maxZ;
  const int y = frame.room.WorldY(lastRow, depth);
  const float height = (static_cast<float>(component.planX) - point.X) * up.X +
                       (static_cast<float>(y) - point.Y) * up.Y + (static_cast<float>(depth) - point.Z) * up.Z;
  const float lift = FloorMarginMm - height;
  return frame.room.Row(static_cast<int>(static_cast<float>(y) + up.Y * lift),
                        static_cast<int>(static_cast<float>(depth) + up.Z * lift));
}

// Does the component go over into the background at more than a twentieth of its edge?
bool TouchesOwnBackground(const SegmentationFrame& frame, const ComponentTable& components, int label) {
  const Component& component = components[label];
  int lastRow = std::min(component.bounds.maxY, frame.height - 3);
  if (frame.floor->IsValid() && component.isPositive)
    lastRow = std::min(lastRow, LastRowAboveFloor(frame, component, lastRow));
  const Rect2D window = {component.bounds.minX, component.bounds.minY, component.bounds.maxX, lastRow};

  const Array2D<uint16_t>& foreground = frame.background->GetForegroundMask();
  const Array2D<uint16_t>& background = frame.background->Background();
  const auto isFloor = [&](int pixel) { return frame.floor->IsValid() && frame.floor->Mask()[pixel] != 0; };
  int total = 0, touching = 0;
  frame.VisitEdge(label, window, 2, [&](int pixel, int) {
    if (foreground[pixel] == 0) return false;
    ++total;
    for (int neighbour : frame.Neighbours(pixel, 2)) {
      const int other = frame.labels[neighbour];
      if (other != label && !isFloor(neighbour) && components.UserOf(other) == 0 &&
          std::abs(background[neighbour] - frame.shift[pixel]) <= BackgroundStep) {
        ++touching;
        break;
      }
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
    Component& component = components[label];
    component.isForGluing = false;
    if (!IsLoose(component, frame.activeArea)) continue;
    int userCount = 0, firstUser = 0;
    for (const SceneUser& user : users)
      if (gluing[user.id].hasComponents && MayBelongTo(component, user, gluing[user.id]) && ++userCount == 1)
        firstUser = user.id;
    if (userCount == 0 || TouchesOwnBackground(frame, components, label)) continue;
    component.glueTarget = userCount == 1 ? firstUser : 0;
    component.userMetric2.fill(NoContact);
    component.isForGluing = true;
    found = true;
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
