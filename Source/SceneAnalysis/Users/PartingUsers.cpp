#include "SceneAnalysis/Users/PartingUsers.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "SceneAnalysis/Users/BodySize.h"

namespace {

using Place = SceneUser::Place;

int64_t SquaredDistance(const Place& a, const Place& b) {
  const int64_t x = a.x - b.x, z = a.z - b.z;
  return x * x + z * z;
}

double Distance(const Place& a, const Place& b) {
  return std::sqrt(static_cast<double>(SquaredDistance(a, b)));
}

Place PlaceOf(const SceneUser::Point& center) {
  return {center.x, center.z};
}

// Would two users who stood at these places be clearly nearer to them if they changed bodies?
bool FitExchanged(const Place& user, const Place& other, const Place& userBody, const Place& otherBody) {
  constexpr double Clearly = 1.5;
  const double now = Distance(user, userBody) + Distance(other, otherBody);
  const double exchanged = Distance(user, otherBody) + Distance(other, userBody);
  return Clearly * exchanged < now;
}

// Gives each of the two all that this frame has found of the other one.
void Exchange(SceneUser& user, SceneUser& other, ComponentTable& components, SceneUsers& users, ContactMatrix& contacts,
              PerUser<UserMeasures>& measures) {
  SceneUser& nobody = users[0];
  users.MoveComponents(nobody, user, components);
  users.MoveComponents(user, other, components);
  users.MoveComponents(other, nobody, components);
  std::swap(measures[user.id], measures[other.id]);
  std::swap(contacts[user.id], contacts[other.id]);
  // A row tells whose pixels a body had in the frame before. Each now has the body that was the other's: that is no
  // contact.
  contacts[user.id][other.id] = contacts[other.id][user.id] = 0;
}

// Gives each pixel of the user to whoever stands nearest of him and those whom he took over; all of them move to the
// middle of their pixels.
void FollowTogether(const SegmentationFrame& frame, const ComponentTable& components, const SceneUser& user,
                    SceneUsers& users) {
  struct Sum {
    int64_t count = 0, x = 0, z = 0;
  };
  PerUser<Sum> sums;
  for (int y = user.box.minY; y <= user.box.maxY; ++y)
    for (int x = user.box.minX; x <= user.box.maxX; ++x) {
      if (components.UserOf(frame.labels(x, y)) != user.id) continue;
      const int depth = frame.depth(x, y);
      const Place place{frame.room.WorldX(x, depth), depth};
      const SceneUser* nearest = &user;
      for (const SceneUser& other : users)
        if (other.takenOverBy == user.id &&
            SquaredDistance(other.place, place) < SquaredDistance(nearest->place, place))
          nearest = &other;
      Sum& sum = sums[nearest->id];
      ++sum.count;
      sum.x += place.x;
      sum.z += place.z;
    }
  for (SceneUser& other : users)
    if (const Sum& sum = sums[other.id]; sum.count != 0)
      other.place = {static_cast<int>(sum.x / sum.count), static_cast<int>(sum.z / sum.count)};
}

}  // namespace

SceneUser* FindTakenOver(const SceneUser& user, const Component& component, SceneUsers& users) {
  const Place place{component.planX, component.planZ};
  SceneUser* nearest = nullptr;
  for (SceneUser& other : users)
    if (other.takenOverBy == user.id &&
        (!nearest || SquaredDistance(other.place, place) < SquaredDistance(nearest->place, place)))
      nearest = &other;
  return nearest;
}

void ExchangePartedUsers(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                         ContactMatrix& contacts, PerUser<UserMeasures>& measures) {
  for (SceneUser& user : users) {
    if (user.takenOverBy == 0) continue;
    SceneUser& other = users[user.takenOverBy];
    if (measures[user.id].area < MinVisibleArea(user.height) || measures[other.id].area < TakenOverArea) continue;
    Place here = PlaceOf(CenterOfMass(measures[user.id], frame.room));
    Place there = PlaceOf(CenterOfMass(measures[other.id], frame.room));
    // Somebody may have changed places with the other one, or passed close before him, where he is hard to follow.
    if (FitExchanged(user.place, other.place, here, there) &&
        FitExchanged(user.lastAlone, other.lastAlone, here, there)) {
      Exchange(user, other, components, users, contacts, measures);
      std::swap(here, there);
    }
    // When two of three have parted, the third one is still a part of one of them: of whoever stands nearer to him.
    for (SceneUser& third : users)
      if (third.takenOverBy == other.id && third.id != user.id &&
          SquaredDistance(third.place, here) < SquaredDistance(third.place, there))
        third.takenOverBy = user.id;
  }
}

void FollowPlaces(const SegmentationFrame& frame, const ComponentTable& components, SceneUsers& users) {
  for (SceneUser& user : users) {
    if (!user.alive || user.area == 0 || user.takenOverBy != 0) continue;
    if (std::ranges::any_of(users, [&](const SceneUser& other) { return other.takenOverBy == user.id; }))
      FollowTogether(frame, components, user, users);
    else
      user.place = user.lastAlone = PlaceOf(user.Center());
  }
}
