/*
 * Brings the user records up to date with the components assigned to them in this frame.
 * UpdateUserRecords first sums each living user's components, then lets the parting and touching
 * steps change owners and measures, and only then writes the results into the records. Users who
 * are too large, new but without pixels, or occluded for too long are killed on the way.
 * References to the dead are cleared before places and side occlusion are worked out.
 */
#include "SceneAnalysis/Users/UserUpdate.h"

#include "SceneAnalysis/Users/OcclusionFlags.h"
#include "SceneAnalysis/Users/PartingUsers.h"
#include "SceneAnalysis/Users/TouchingPairs.h"
#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int64_t MaxUserArea = 1'500'000;          // mm2
constexpr int64_t MaxTouchingUserArea = 2'000'000;  // of one who may have some of another's pixels
constexpr int MaxOcclusionTime = 300;               // frames

PerUser<UserMeasures> MeasureUsers(const ComponentTable& components, const SceneUsers& users) {
  PerUser<UserMeasures> measures;
  for (const SceneUser& user : users) {
    if (!user.alive) continue;
    UserMeasures& sums = measures[user.id];
    for (int label : user.ccs) {
      const Component& component = components[label];
      if (component.userId != user.id) continue;  // handed on meanwhile
      sums.box.Add(component.bounds);
      sums.roomBox.Add(component.roomBounds);
      sums.area += component.area;
      sums.fgArea += component.fgArea;
      // Weighted by area, so that CenterOfMass can divide by the summed area: 100 mm2 at column 10
      // and 300 mm2 at column 20 give 7000 / 400, column 17.
      sums.sumX += component.xCenter * component.area;
      sums.sumY += component.yCenter * component.area;
      sums.sumZ += component.zCenter * component.area;
    }
  }
  return measures;
}

void FindContacts(SceneUsers& users, const TouchingPairs& pairs) {
  for (SceneUser& user : users) {
    user.inContact = false;
    user.contactUserId = 0;
  }
  for (const TouchingPair& pair : pairs) {
    // The two sides are marked differently: the first gets the other's id, which later also allows
    // him the larger area, while the second is only flagged. Of several pairs with the same first
    // user, the last one sets the id.
    users[pair.secondId].inContact = true;
    users[pair.firstId].contactUserId = pair.secondId;
  }
}

// In how many rows does something nearer cut the user off?
int CountPartialOcclusionRows(const SegmentationFrame& frame, const ComponentTable& components, int userId,
                              const Box3D<int>& box) {
  const auto hides = [&](int pixel, int neighbour) {
    if (components.UserOf(frame.labels[neighbour]) == userId) return false;
    // With a pixel at 2000 mm, a neighbour at 1899 hides it and one at 1900 does not. Where the
    // neighbour has no depth, the edge that casts the shadow is compared instead; a smaller shift
    // is nearer.
    if (frame.depth[neighbour] != 0) return frame.depth[neighbour] < frame.depth[pixel] - OccluderGap;
    return frame.shadow[neighbour] != 0 && frame.shadow[neighbour] < frame.shift[pixel];
  };

  int rows = 0;
  for (int y = std::max(box.minY, 1); y <= std::min(box.maxY, frame.height - 2); ++y) {
    // The outermost columns are left out so that the neighbours at pixel - 1 and pixel + 1 stay in
    // the same row.
    for (int x = std::max(box.minX, 1); x <= std::min(box.maxX, frame.width - 2); ++x) {
      const int pixel = y * frame.width + x;
      if (frame.edges[pixel] && components.UserOf(frame.labels[pixel]) == userId &&
          (hides(pixel, pixel + 1) || hides(pixel, pixel - 1))) {
        ++rows;
        break;
      }
    }
  }
  return rows;
}

// Nobody is hidden or taken over by somebody who is no longer there.
void ForgetGoneUsers(SceneUsers& users) {
  for (const SceneUser& gone : users) {
    if (gone.alive) continue;
    for (SceneUser& user : users) {
      user.occludedBy[gone.id] = false;
      if (user.takenOverBy == gone.id) user.takenOverBy = 0;
    }
  }
}

}  // namespace

SceneUser::Point CenterOfMass(const UserMeasures& measures, const RoomProjection& room) {
  // A user without pixels gets a default point; the divisions below need an area above 0.
  if (measures.area == 0) return {};
  const int column = static_cast<int>(measures.sumX / measures.area);
  const int row = static_cast<int>(measures.sumY / measures.area);
  const int depth = static_cast<int>(measures.sumZ / measures.area);
  return {room.WorldX(column, depth), room.WorldY(row, depth), depth};
}

Box3D<int> UpdateUserRecords(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                             ContactMatrix contacts, TouchingPairs& pairs) {
  PerUser<UserMeasures> measures = MeasureUsers(components, users);
  ExchangePartedUsers(frame, components, users, contacts, measures);
  // This must come before FindContacts, since it drops the pairs that were not confirmed, and
  // before the records are written, since a takeover moves measures from one user to another.
  UpdateTouchingPairs(frame, components, users, contacts, measures, pairs);
  FindContacts(users, pairs);

  Box3D<int> usersBox;
  for (SceneUser& user : users) {
    if (!user.alive) continue;
    const UserMeasures& now = measures[user.id];
    const int64_t maxArea = user.contactUserId == 0 ? MaxUserArea : MaxTouchingUserArea;
    // An older user without pixels is kept, as he may only be hidden; the occlusion time below
    // limits that.
    if (now.area > maxArea || (now.area == 0 && user.isNew)) {
      users.Kill(user, components);
      continue;
    }
    user.Update(CenterOfMass(now, frame.room), now.box, now.roomBox, now.area, now.fgArea,
                CountPartialOcclusionRows(frame, components, user.id, now.box), frame.room);
    usersBox.Add(user.box);
    if (user.occlusionTime > MaxOcclusionTime) users.Kill(user, components);
  }

  // This waits until the loop is done, because a user killed late in it may still be named in
  // records that were updated earlier.
  ForgetGoneUsers(users);
  FollowPlaces(frame, components, users);
  UpdateSideOcclusion(frame, users);
  return usersBox;
}
