#include "SceneAnalysis/Users/PartingUsers.h"

#include <gtest/gtest.h>

#include <initializer_list>
#include <utility>

#include "SceneAnalysis/Segmentation/TestFrame.h"

namespace {

// One user has everything while two touch. When they part he keeps the body that stands farther right, which is his
// only if they changed places.
TEST(PartingUsersTest, WhoPartsIsKnownByHisPlace) {
  constexpr int Near = 1800, Far = 2200;  // mm
  for (bool changePlaces : {false, true}) {
    TestFrame scene;
    TouchingPairs pairs;
    ContactMatrix contacts{};
    const auto body = [](int column) { return Rect2D{column, 20, column + 29, 109}; };
    const auto show = [&](SceneUser& user, int column, int depth) {
      const int label = scene.Add(body(column), depth);
      scene.users.AttachComponent(user, label, scene.components);
      return label;
    };
    const auto update = [&] {
      UpdateUserRecords(scene.frame, scene.components, scene.users, contacts, pairs);
      scene.NextFrame();
    };
    SceneUser& near = scene.NewUser(body(30), Near);
    SceneUser& far = scene.NewUser(body(90), Far);
    update();

    int nearColumn = 30, farColumn = 90;
    contacts[near.id][far.id] = TouchingArea + 1;
    for (int i = 0; i < 15; ++i) {
      show(near, farColumn, Far);
      show(near, nearColumn, Near);
      update();
      EXPECT_EQ(far.takenOverBy, near.id);
      if (!changePlaces) continue;
      nearColumn += 4;
      farColumn -= 4;
    }

    contacts = {};
    contacts[near.id][near.id] = 2 * TouchingArea;
    const int farBody = show(changePlaces ? far : near, farColumn, Far);
    const int nearBody = show(changePlaces ? near : far, nearColumn, Near);
    UpdateUserRecords(scene.frame, scene.components, scene.users, contacts, pairs);
    EXPECT_EQ(scene.components.UserOf(farBody), far.id) << changePlaces;
    EXPECT_EQ(scene.components.UserOf(nearBody), near.id) << changePlaces;
    EXPECT_EQ(near.Center().z, Near);
    EXPECT_TRUE(pairs.empty()) << "they touch no longer";
  }
}

// Somebody who squeezes past is hard to follow: his place alone doesn't tell.
TEST(PartingUsersTest, WhoStandsWhereHeStoodKeepsHisBody) {
  constexpr int Depth = 2000;
  constexpr Rect2D Left{30, 20, 59, 109}, Right{90, 20, 119, 109};
  TestFrame scene;
  TouchingPairs pairs;
  SceneUser& left = scene.NewUser(Left, Depth);
  SceneUser& right = scene.NewUser(Right, Depth);
  UpdateUserRecords(scene.frame, scene.components, scene.users, {}, pairs);
  scene.NextFrame();
  right.takenOverBy = left.id;
  std::swap(left.place, right.place);
  scene.users.AttachComponent(left, scene.Add(Left, Depth), scene.components);
  scene.users.AttachComponent(right, scene.Add(Right, Depth), scene.components);
  UpdateUserRecords(scene.frame, scene.components, scene.users, {}, pairs);
  EXPECT_LT(left.Center().x, right.Center().x);
}

// Three stand together, and the left one has the pixels of all. When somebody parts from him, the third one is with
// whom he stands nearer to. An arm that shows for a moment is nobody who parts.
TEST(PartingUsersTest, AThirdOneIsStillKnown) {
  constexpr int Depth = 2000;
  constexpr Rect2D Left{20, 20, 39, 109}, Middle{45, 20, 64, 109}, Right{70, 20, 89, 109}, Arm{95, 40, 101, 70};
  TestFrame scene;
  TouchingPairs pairs;
  ContactMatrix contacts{};
  SceneUser& left = scene.NewUser(Left, Depth);
  SceneUser& middle = scene.NewUser(Middle, Depth);
  SceneUser& right = scene.NewUser(Right, Depth);
  const auto show = [&](SceneUser& user, std::initializer_list<Rect2D> areas) {
    for (const Rect2D& area : areas)
      scene.users.AttachComponent(user, scene.Add(area, Depth), scene.components);
  };
  const auto update = [&] {
    UpdateUserRecords(scene.frame, scene.components, scene.users, contacts, pairs);
    scene.NextFrame();
  };
  update();
  const int rightPlace = right.place.x;

  contacts[left.id][middle.id] = contacts[left.id][right.id] = TouchingArea + 1;
  show(left, {Left, Middle, Right});
  update();
  EXPECT_EQ(middle.takenOverBy, left.id);
  EXPECT_EQ(right.takenOverBy, left.id);

  show(left, {Left, Middle, Right});
  show(right, {Arm});
  update();
  EXPECT_EQ(right.takenOverBy, left.id);
  EXPECT_NEAR(right.place.x, rightPlace, 20);

  contacts = {};
  show(left, {Left});
  show(middle, {Middle, Right});
  update();
  EXPECT_EQ(right.takenOverBy, middle.id);
}

}  // namespace
