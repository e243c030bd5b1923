/*
 * Finds out what hides each live user: a side of the active area, another user, or something
 * without depth. UpdateSideOcclusion does this in three passes whose order matters, because the
 * last one reads the flags of the first two. CheckReferenceBoxes is a test of its own, which gives
 * up a user's reference box when he no longer fills it. All results live in the users, so a flag
 * that a pass skips keeps its value from earlier frames.
 */
#include "SceneAnalysis/Users/OcclusionFlags.h"

#include <algorithm>

#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int NoDepthPercent = 60;  // of a hidden user's place, when it is something without depth that hides him

void UpdateSideFlags(const SegmentationFrame& frame, SceneUser& user) {
  if (!user.partiallyOccluded) {
    user.occludedByLeftSide = user.occludedByRightSide = false;
    user.leftSideX = user.rightSideX = -1;
  } else if (user.box.maxX >= 0) {
    // Reached only with a box that has columns in the picture. Otherwise the flags and side
    // columns stay, so a user who vanished at a side is still known to be cut by it.
    user.leftSideX = frame.activeArea.minX;
    user.rightSideX = frame.activeArea.maxX;
    user.occludedByLeftSide = user.box.minX == user.leftSideX;
    user.occludedByRightSide = user.box.maxX == user.rightSideX;
  }
}

bool Hides(const SceneUser& occluder, const HiddenColumns& columns, const SceneUser& user) {
  const int z = occluder.Center().z;
  if (!user.alive) return false;
  // For a hidden user the stable box stands in for the current one. An occluder noted earlier
  // remains one while he is hidden, even if its columns no longer meet that box.
  if (user.occluded) return user.occludedBy[occluder.id] || (columns.Meet(user.stableBox) && z < user.stableBox.minZ);
  // What still shows of him may lie beside the occluder.
  return user.partiallyOccluded && z < user.Center().z && (columns.Meet(user.box) || columns.Meet(user.stableBox));
}

void UpdateOccluderRelation(const SegmentationFrame& frame, SceneUsers& users, SceneUser& user) {
  const HiddenColumns columns(frame, user.box);
  user.occluding = false;
  for (SceneUser& other : users) {
    if (other.id == user.id) continue;
    const bool hides = Hides(user, columns, other);
    // Hides reads the old occludedBy, so it must run before that is overwritten. Both directions
    // are written together to agree; for a dead user both become false.
    user.occludes[other.id] = hides;
    other.occludedBy[user.id] = hides;
    user.occluding |= hides;
  }
  if (user.occluding) {
    user.shadowLeft = columns.left;
    user.shadowRight = columns.right;
  }
}

bool HasMostlyNoDepth(const SegmentationFrame& frame, const Box3D<int>& box) {
  const Rect2D area = ToRect(box).ClippedTo(frame.labels.Bounds());
  if (area.IsEmpty()) return false;
  int empty = 0;
  for (int y = area.minY; y <= area.maxY; ++y) {
    const uint16_t* shift = frame.shift.Row(y);
    empty += static_cast<int>(std::count(shift + area.minX, shift + area.maxX + 1, 0));
  }
  // Exactly 60% is not enough: of 1000 pixels, 601 must lack depth.
  return 100 * empty > NoDepthPercent * area.Width() * area.Height();
}

void UpdateNoDepthOcclusion(const SegmentationFrame& frame, SceneUser& user) {
  // A side counts only while the column noted for it is still the border of the active area, which
  // may have changed since.
  const bool isCutBySide = (user.occludedByLeftSide && user.leftSideX == frame.activeArea.minX) ||
                           (user.occludedByRightSide && user.rightSideX == frame.activeArea.maxX);
  if (!user.occluded || isCutBySide) {
    user.occludedByNoDepth = false;
    return;
  }
  // While another user hides him, the flag is left as it was. Once set, it is cleared here only
  // when he is no longer hidden or is cut by a side, not when depth returns to his place.
  for (int id = 1; id <= MaxUsers; ++id)
    if (id != user.id && user.occludedBy[id]) return;
  if (HasMostlyNoDepth(frame, user.stableBox)) user.occludedByNoDepth = true;
}

// Does the user still stand where the reference box is?
bool IsInReferenceBox(const SegmentationFrame& frame, const SceneUser& user) {
  const Box3D<int>& box = user.box;
  const Box3D<int>& reference = user.referenceBox;
  // Only a user wholly behind the reference box fails by depth; one who has come nearer is judged
  // by the picture alone.
  if (box.minZ > reference.maxZ) return false;
  const Rect2D common{std::max(reference.minX, box.minX), std::max(reference.minY, box.minY),
                      std::min(reference.maxX, box.maxX), std::min(reference.maxY, box.maxY)};
  if (common.minX >= common.maxX) return false;
  const int64_t referenceSize = int64_t{reference.maxY - reference.minY} * (reference.maxX - reference.minX);
  const int64_t commonSize = int64_t{common.maxX - common.minX} * (common.maxY - common.minY);
  // Half of the reference must be covered: one of 40 by 100 needs 2000 in common.
  if (referenceSize > 2 * commonSize) return false;

  // With these start values a user without a pixel in the common part gets a negative span and
  // fails the last test.
  int firstColumn = frame.width;
  int lastColumn = 0;
  for (int y = common.minY; y <= common.maxY; ++y) {
    const uint16_t* labels = frame.labels.Row(y);
    for (int x = common.minX; x <= common.maxX; ++x) {
      // Compares with the user's id, so the labels must hold user ids by now, not those of
      // components.
      if (labels[x] != user.id) continue;
      firstColumn = std::min(firstColumn, x);
      lastColumn = std::max(lastColumn, x);
    }
  }
  // The box alone could overlap, so his own pixels must also span half the reference's width: 20
  // columns for 40.
  return 2 * (lastColumn - firstColumn) >= reference.maxX - reference.minX;
}

}  // namespace

void UpdateSideOcclusion(const SegmentationFrame& frame, SceneUsers& users) {
  // While the background counts as occluded, the side flags keep their values.
  if (!frame.background->Occluded())
    for (SceneUser& user : users)
      if (user.alive) UpdateSideFlags(frame, user);
  // A user of whom nothing shows is passed over as an occluder, and what he was noted to hide
  // stays noted.
  for (SceneUser& user : users)
    if (user.alive && user.area != 0) UpdateOccluderRelation(frame, users, user);
  for (SceneUser& user : users)
    if (user.alive) UpdateNoDepthOcclusion(frame, user);
}

void CheckReferenceBoxes(const SegmentationFrame& frame, SceneUsers& users) {
  for (SceneUser& user : users) {
    // Judged only when he shows fully, touches nobody and is more than half foreground: with an
    // area of 100, fgArea must be at least 51. Otherwise missing or foreign pixels could pass for
    // a move.
    if (!user.alive || user.referenceLost || user.partiallyOccluded || user.area >= 2 * user.fgArea || user.inContact ||
        user.contactUserId != 0)
      continue;
    if (IsInReferenceBox(frame, user)) continue;
    user.referenceLost = true;
    user.referenceFresh = false;
  }
}
