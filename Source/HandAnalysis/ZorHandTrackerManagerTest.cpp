/*
 * Runs the hand tracker manager on synthetic depth frames and checks the events it sends. The
 * fixture draws balls with limbs, feeds the frames one by one and, as a listener, notes each event
 * as a short text. Start uses the current frame without advancing, while Run moves on and keeps
 * only the events of its last frame. Events raised by Start or a stop are appended to those
 * already noted.
 */
#include "ZorHandTrackerManager.h"

#include <gmock/gmock.h>

#include <functional>

#include "DepthScene.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class HandTrackerManagerTest : public testing::Test, private ZoEventListener<ZorHandEventRecord> {
protected:
  HandTrackerManagerTest() { manager.AddListener(this); }

  // A person's raised hand with its forearm.
  void ShowHands(std::initializer_list<XnPoint3D> hands) {
    // Each call replaces the whole scene, so an empty list leaves only the background.
    scene.Clear();
    for (const XnPoint3D& hand : hands) {
      scene.AddBall(hand, 50);
      scene.AddLimb(hand, hand - XnVector3D{0, 350, 0}, 35);
    }
  }
  uint32_t Start(const XnPoint3D& position) { return manager.StartTracking(scene.MetaData(frame), position); }
  // The next frames; answers the events of the last.
  std::vector<std::string> Run(int frames = 1) {
    for (int i = 0; i < frames; ++i) {
      events.clear();
      manager.Update(scene.MetaData(++frame));
    }
    return events;
  }
  // Frames until a hand is destroyed.
  int RunUntilDestroyed() {
    // Counts from 1: a hand destroyed in the very next frame gives 1. The limit of 99 frames keeps
    // a hand that never ends from hanging the test.
    for (int i = 1; i < 100; ++i)
      for (const std::string& event : Run())
        if (event.starts_with("destroyed")) return i;
    return -1;
  }

  // Declared before the manager, whose constructor needs the node of this scene's camera.
  DepthScene scene{640, 480, 3000};
  ZorHandTrackerManager manager{scene.Camera().Node(), ""};
  int frame = 1;
  std::vector<std::string> events;  // kind and hand
  ZorHandEventRecord last{};
  std::function<void(const ZorHandEventRecord&)> answer;  // what the application does in an event

private:
  void OnEvent(const ZorHandEventRecord& record) override {
    // Indexed by the value of the event, so the order must match HandEvent.
    static const char* const Names[] = {"created ", "destroyed ", "updated ", "edge "};
    events.push_back(Names[static_cast<int>(record.event)] + std::to_string(record.handId));
    last = record;
    // Calls a copy, because the function may clear "answer" while it runs and would otherwise
    // destroy itself.
    if (const auto react = answer) react(record);
  }
};

constexpr XnPoint3D Hand = {-100, 100, 1500};
constexpr XnPoint3D OtherHand = {300, 100, 1500};

TEST_F(HandTrackerManagerTest, FollowsAHandFromItsStart) {
  ShowHands({Hand});
  EXPECT_EQ(Start(Hand), 1u);
  EXPECT_THAT(events, ElementsAre("created 1"));
  EXPECT_EQ(last.frameId, 1u);
  EXPECT_EQ(last.timestamp, 33333);
  EXPECT_TRUE(last.singleHand);
  XnPoint3D hand = Hand;
  // Thirty steps take the hand from X -100 to 350 and from Z 1500 to 1350, about 16 mm a frame.
  for (int i = 0; i < 30; ++i) {
    hand.X += 15;
    hand.Z -= 5;
    ShowHands({hand});
    ASSERT_THAT(Run(), ElementsAre("updated 1"));
    EXPECT_LT(Distance3(last.position, hand), 75);
  }
  EXPECT_TRUE(manager.StopTracking(1));
  EXPECT_THAT(events, ElementsAre("updated 1", "destroyed 1"));
  // Stopping happens between frames and bears the time of the latest one: frame 31, so 1033323.
  EXPECT_EQ(last.timestamp, frame * 33333);
  EXPECT_FALSE(manager.StopTracking(1));
  EXPECT_THAT(Run(), IsEmpty());
}

TEST_F(HandTrackerManagerTest, GivesAVanishedHandASecond) {
  ShowHands({Hand});
  Start(Hand);
  Run(10);
  ShowHands({});
  EXPECT_THAT(Run(15), IsEmpty()) << "hidden for half a second";
  ShowHands({Hand});
  EXPECT_THAT(Run(2), ElementsAre("updated 1"));
  ShowHands({});
  // Frames are 33333 microseconds apart. Thirty of them make 999990, just short of a second; the
  // 31st passes it.
  EXPECT_EQ(RunUntilDestroyed(), 31);
  EXPECT_EQ(last.position, (XnPoint3D{0, 0, 0}));
}

TEST_F(HandTrackerManagerTest, SoonGivesUpABareWall) {
  EXPECT_EQ(Start({0, 0, 3000}), 1u);
  EXPECT_EQ(RunUntilDestroyed(), 31);
}

TEST_F(HandTrackerManagerTest, RefusesWhatCannotBeTracked) {
  ShowHands({Hand});
  const float nan = std::nanf("");
  // No depth, a negative one, NaN in X and in Z, and a point far out of view.
  for (const XnPoint3D position : {XnPoint3D{0, 0, 0}, {0, 0, -100}, {nan, 0, 1000}, {0, 0, nan}, {5000, 0, 1500}})
    EXPECT_EQ(Start(position), 0u) << position;
  EXPECT_THAT(events, IsEmpty());
  EXPECT_GT(Start(Hand), 0u);
  EXPECT_EQ(Start(Hand), 0u) << "followed already";
  Run();
  EXPECT_EQ(Start(Hand), 0u);
}

TEST_F(HandTrackerManagerTest, FollowsFiveHands) {
  ShowHands({Hand, OtherHand});
  // The starts lie at X -600, -350, -100, 150 and 400. The sixth, at 650, keeps the same spacing
  // and is still in view, so only the number of hands speaks against it.
  for (int i = 0; i < 5; ++i)
    EXPECT_GT(Start({-600.0f + 250 * i, 0, 1500}), 0u);
  EXPECT_EQ(Start({650, 0, 1500}), 0u);
  events.clear();
  manager.StopTrackingAll();
  EXPECT_THAT(events, ElementsAre("destroyed 1", "destroyed 2", "destroyed 3", "destroyed 4", "destroyed 5"));
  EXPECT_TRUE(last.singleHand);
}

TEST_F(HandTrackerManagerTest, ListenersMayStartAndStopHands) {
  ShowHands({Hand, OtherHand});
  Start(Hand);
  Start(OtherHand);
  answer = [&](const ZorHandEventRecord& record) {
    if (record.event != HandEvent::Updated) return;
    // Cleared before the calls below, whose own events would otherwise come back here.
    answer = nullptr;
    manager.StopTrackingAll();
    Start(OtherHand);
  };
  // Hand 2 gets no update, as it was stopped before its turn, and the new hand 3 has to wait for
  // the next frame.
  EXPECT_THAT(Run(), ElementsAre("updated 1", "destroyed 1", "destroyed 2", "created 3"));
  EXPECT_THAT(Run(), ElementsAre("updated 3"));

  // The destroyed event calls this again for the same hand. That second stop finds nothing to end,
  // so the calls do not go on forever.
  answer = [&](const ZorHandEventRecord& record) { manager.StopTracking(record.handId); };
  EXPECT_THAT(Run(), ElementsAre("updated 3", "destroyed 3"));
}

TEST_F(HandTrackerManagerTest, TellsOfHandsAtTheEdgeOfTheView) {
  const std::pair<XnPoint3D, ImageEdge> cases[] = {
      {{-830, 100, 1500}, ImageEdge::Left}, {{830, 100, 1500}, ImageEdge::Right}, {{0, 620, 1500}, ImageEdge::Top}};
  for (const auto& [hand, edge] : cases) {
    ShowHands({hand});
    ASSERT_GT(Start(hand), 0u);
    Run();
    // Looks at the last event of the frame, so the edge must be reported after any update.
    EXPECT_EQ(last.event, HandEvent::TouchingFOVEdge) << hand;
    EXPECT_EQ(last.edge, edge);
    manager.StopTrackingAll();
  }
}

}  // namespace
