#include "SceneAnalysis/Users/TouchingPairs.h"

#include <algorithm>
#include <cmath>

#include "SceneAnalysis/Users/BodySize.h"

namespace {

constexpr int MaxCenterJump = 100;  // mm between frames; beyond it the boundary stays where it is in the room

// A user who has less area than this, by the heights of both in square, is a remnant beside the other one.
constexpr double RemnantOfBoth = 0.15;    // of the sum
constexpr double RemnantOfTaller = 0.25;  // of the taller one's

// The pair of these two, whoever of them is the first; null when they have only just met.
TouchingPair* FindPair(TouchingPairs& pairs, int idA, int idB) {
  const auto found = std::find_if(pairs.begin(), pairs.end(), [=](const TouchingPair& pair) {
    return (pair.firstId == idA && pair.secondId == idB) || (pair.firstId == idB && pair.secondId == idA);
  });
  return found != pairs.end() ? &*found : nullptr;
}

// The height of the box in the user's record, which is that of the frame before.
int HeightInMm(const SceneUser& user, const RoomProjection& room) {
  if (user.box.IsEmpty()) return 0;
  return RowsToMm(room, user.box.maxY - user.box.minY, user.Center().z);
}

// The center of mass of two users together.
struct PairCenter {
  int x, depth;  // mm
};
PairCenter CenterOfBoth(const UserMeasures& a, const UserMeasures& b, const RoomProjection& room) {
  const int64_t area = a.area + b.area;
  const int column = static_cast<int>((a.sumX + b.sumX) / area);
  const int depth = static_cast<int>((a.sumZ + b.sumZ) / area);
  return {room.WorldX(column, depth), depth};
}

// The least area (mm2) of a user who still is somebody beside the other one.
int64_t RemnantArea(const TouchingPair& pair) {
  const int squareA = pair.heightA * pair.heightA;
  const int squareB = pair.heightB * pair.heightB;
  return std::max({pair.pairArea, static_cast<int64_t>((squareA + squareB) * RemnantOfBoth),
                   static_cast<int64_t>(std::max(squareA, squareB) * RemnantOfTaller)});
}

void Follow(TouchingPair& pair, const SceneUser& first, const SceneUser& second, const PerUser<UserMeasures>& measures,
            const RoomProjection& room) {
  pair.seen = true;
  pair.firstId = first.id;
  pair.secondId = second.id;
  const PairCenter center = CenterOfBoth(measures[first.id], measures[second.id], room);
  if (std::abs(center.x - pair.centerX) <= MaxCenterJump) {
    pair.columnShift = room.Pixels(center.x, center.depth) - room.Pixels(pair.centerX, pair.centerDepth);
  } else {
    pair.columnShift = 0;
    pair.boundaryOffset += pair.centerX - center.x;
  }
  pair.centerX = center.x;
  pair.centerDepth = center.depth;
  pair.boundaryColumn = room.Column(pair.boundaryOffset + center.x, center.depth);
  pair.HeightOf(first.id) = std::max(pair.HeightOf(first.id), HeightInMm(first, room));
}

TouchingPair Meet(const SceneUser& first, const SceneUser& second, const PerUser<UserMeasures>& measures,
                  const RoomProjection& room) {
  const PairCenter center = CenterOfBoth(measures[first.id], measures[second.id], room);
  // The boundary lies between the two centers, nearer to the smaller user.
  const float rootFirst = std::sqrt(static_cast<float>(first.area));
  const float rootSecond = std::sqrt(static_cast<float>(second.area));
  const int boundaryX = static_cast<int>(
      (static_cast<float>(second.Center().x) * rootFirst + static_cast<float>(first.Center().x) * rootSecond) /
      (rootSecond + rootFirst));
  const auto middle = [](const SceneUser& user) { return int64_t{user.box.minX} + user.box.maxX; };

  TouchingPair pair;
  pair.seen = true;
  pair.firstId = pair.heightIdA = first.id;
  pair.secondId = pair.heightIdB = second.id;
  pair.rightId = middle(first) <= middle(second) ? second.id : first.id;
  pair.boundaryOffset = boundaryX - center.x;
  pair.boundaryColumn = room.Column(boundaryX, center.depth);
  pair.centerX = center.x;
  pair.centerDepth = center.depth;
  pair.heightA = std::max(MinPersonHeight, HeightInMm(first, room));
  pair.heightB = std::max(MinPersonHeight, HeightInMm(second, room));
  pair.pairArea = std::max(first.area, second.area);
  return pair;
}

// Begins a pair, or confirms the one that there is. Nothing is to be seen of two users without pixels.
void MeetOrFollow(const SceneUser& user, const SceneUser& other, const PerUser<UserMeasures>& measures,
                  const RoomProjection& room, TouchingPair* pair, TouchingPairs& pairs) {
  if (measures[user.id].area == 0 && measures[other.id].area == 0) return;
  if (pair != nullptr)
    Follow(*pair, user, other, measures, room);
  else if (user.area != 0 && other.area != 0)
    pairs.push_back(Meet(user, other, measures, room));
}

void TakeOver(SceneUser& remnant, SceneUser& other, ComponentTable& components, SceneUsers& users,
              PerUser<UserMeasures>& measures) {
  users.MoveComponents(other, remnant, components);
  measures[other.id] = measures[remnant.id];
  measures[remnant.id] = {};
}

// Remembers for everybody without pixels who got them: of the users who touched him, the one with the largest contact.
void FindWhoTookOver(SceneUsers& users, const ContactMatrix& contacts, const PerUser<UserMeasures>& measures) {
  for (SceneUser& user : users) {
    if (!user.alive) continue;
    if (measures[user.id].area >= TakenOverArea) {
      if (measures[user.id].area >= MinVisibleArea(user.height)) user.takenOverBy = 0;
      continue;
    }
    int64_t largest = TakenOverArea;
    for (const SceneUser& other : users) {
      const int64_t contact = std::max(contacts[user.id][other.id], contacts[other.id][user.id]);
      if (other.id == user.id || measures[other.id].area < TakenOverArea || contact <= largest) continue;
      largest = contact;
      user.takenOverBy = other.id;
    }
  }
}

// What lies on the second user's side of the boundary is his, unless it was the first one's before. What was his
// before is his on either side.
void RemapPair(const SegmentationFrame& frame, const TouchingPair& pair, const Box3D<int>& firstBox) {
  const bool firstIsRight = pair.rightId == pair.firstId;
  const int left = std::max(pair.columnShift, firstBox.minX);
  const int right = std::min(firstBox.maxX, pair.columnShift + frame.width - 1);
  for (int y = firstBox.minY; y <= firstBox.maxY; ++y) {
    uint16_t* labels = frame.labels.Row(y);
    const uint16_t* previous = frame.previousLabels.Row(y);
    for (int x = left; x <= right; ++x) {
      if (labels[x] != pair.firstId) continue;
      const int before = previous[x - pair.columnShift];
      const bool beyondBoundary = firstIsRight ? x < pair.boundaryColumn : x > pair.boundaryColumn;
      if (before == pair.secondId || (before != pair.firstId && beyondBoundary))
        labels[x] = static_cast<uint16_t>(pair.secondId);
    }
  }
}

}  // namespace

void UpdateTouchingPairs(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                         const ContactMatrix& contacts, PerUser<UserMeasures>& measures, TouchingPairs& pairs) {
  for (TouchingPair& pair : pairs)
    pair.seen = false;

  for (SceneUser& user : users) {
    const int64_t area = measures[user.id].area;  // he may lose it to the first of several others
    if (!user.alive || area == 0) continue;
    for (SceneUser& other : users) {
      if (other.id == user.id || !other.alive || contacts[user.id][other.id] <= TouchingArea) continue;
      TouchingPair* const pair = FindPair(pairs, user.id, other.id);
      if (pair == nullptr || area >= RemnantArea(*pair))
        MeetOrFollow(user, other, measures, frame.room, pair, pairs);
      else if (user.age < other.age && measures[user.id].area != 0)
        TakeOver(user, other, components, users, measures);
    }
  }
  std::erase_if(pairs, [](const TouchingPair& pair) { return !pair.seen; });
  FindWhoTookOver(users, contacts, measures);
}

void RemapTouching(const SegmentationFrame& frame, const SceneUsers& users, const TouchingPairs& pairs) {
  for (const TouchingPair& pair : pairs)
    if (users[pair.firstId].alive && users[pair.secondId].alive) RemapPair(frame, pair, users[pair.firstId].box);
}
