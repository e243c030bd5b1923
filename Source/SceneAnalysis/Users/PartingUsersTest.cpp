#include "SceneAnalysis/Users/PartingUsers.h"

#include <gtest/gtest.h>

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

}  // namespace
