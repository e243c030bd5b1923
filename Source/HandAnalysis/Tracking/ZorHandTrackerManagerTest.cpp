/*
 * Drives the manager with synthetic depth frames and checks the events that come back. The fixture
 * is itself the listener: a test draws balls and limbs into the scene, Start hands over the
 * current frame and Run the next ones, and OnEvent notes what the manager reports. The frame
 * number is shared by Start and Run and only goes up, so it serves as the clock of a test. Hands
 * may also be started and stopped from inside an event, through a function that the test sets.
 */
#include "HandAnalysis/Tracking/ZorHandTrackerManager.h"

#include <gmock/gmock.h>

#include <functional>
#include <map>

#include "HandAnalysis/TestDepthScene.h"
#include "HandAnalysis/TestPerson.h"
#include "SensorUtilities/Files/TestFile.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class ZorHandTrackerManagerTest : public testing::Test, private ZoEventListener<ZorHandEventRecord> {
protected:
  // The camera node comes out of the scene, so the scene has to stay declared before the manager.
  explicit ZorHandTrackerManagerTest(const std::string& configPath = "") : manager(scene.Camera().Node(), configPath) {
    manager.AddListener(this);
  }

  // A person's raised hand with its forearm.
  void ShowHands(std::initializer_list<XnPoint3D> hands) {
    scene.Clear();
    for (const XnPoint3D& hand : hands) {
      scene.AddBall(hand, 50);
      scene.AddLimb(hand, hand - XnVector3D{0, 350, 0}, 35);
    }
  }
  uint32_t Start(const XnPoint3D& position) { return manager.StartTracking(scene.MetaData(frame), position); }
  // The next frames; answers the events of the last.
  std::vector<std::string> Run(int frames = 1) {
    // Events are cleared before each frame, so those of earlier frames in a longer run go
    // unchecked. With 0 frames the old events are answered.
    for (int i = 0; i < frames; ++i) {
      events.clear();
      manager.Update(scene.MetaData(++frame));
    }
    return events;
  }
  // Frames until a hand is destroyed.
  int RunUntilDestroyed() {
    // Counts from 1, so 5 means that the fifth further frame ended the hand. After 99 frames
    // without an end the answer is -1.
    for (int i = 1; i < 100; ++i)
      for (const std::string& event : Run())
        if (event.starts_with("destroyed")) return i;
    return -1;
  }

  TestDepthScene scene{640, 480, 3000};
  ZorHandTrackerManager manager;
  int frame = 1;
  std::vector<std::string> events;  // kind and hand
  ZorHandEventRecord last{};
  std::map<uint32_t, XnPoint3D> updates;                  // the last position of every hand
  std::function<void(const ZorHandEventRecord&)> answer;  // what the application does in an event

private:
  void OnEvent(const ZorHandEventRecord& record) override {
    // Indexed by the value of HandEvent, so the order here must match that of the enumeration.
    static const char* const Names[] = {"created ", "destroyed ", "updated ", "edge "};
    events.push_back(Names[static_cast<int>(record.event)] + std::to_string(record.handId));
    last = record;
    if (record.event == HandEvent::Updated) updates[record.handId] = record.position;
    // Runs a copy, because the function may set answer to null while it is running, which would
    // otherwise destroy it under its own feet. The event is noted before that, so events caused by
    // the reaction come after it in the list.
    if (const auto react = answer) react(record);
  }
};

constexpr XnPoint3D Hand = {-100, 100, 1500};
constexpr XnPoint3D OtherHand = {300, 100, 1500};

TEST_F(ZorHandTrackerManagerTest, FollowsAHandFromItsStart) {
  ShowHands({Hand});
  EXPECT_EQ(Start(Hand), 1u);
  EXPECT_THAT(events, ElementsAre("created 1"));
  EXPECT_EQ(last.frameId, 1u);
  EXPECT_EQ(last.timestamp, 33333);
  EXPECT_TRUE(last.singleHand);
  XnPoint3D hand = Hand;
  for (int i = 0; i < 30; ++i) {
    hand.X += 15;
    hand.Z -= 5;
    ShowHands({hand});
    ASSERT_THAT(Run(), ElementsAre("updated 1"));
    EXPECT_LT(Distance3(last.position, hand), 75);
  }
  EXPECT_TRUE(manager.StopTracking(1));
  // Stopping happens outside Run, so the update of the last frame is still in the list.
  EXPECT_THAT(events, ElementsAre("updated 1", "destroyed 1"));
  EXPECT_EQ(last.timestamp, frame * 33333);
  EXPECT_FALSE(manager.StopTracking(1));
  EXPECT_THAT(Run(), IsEmpty());
}

TEST_F(ZorHandTrackerManagerTest, FollowsNearHandsInSmallerPictures) {
  // 2400 mm lies below the QVGA limit of 2500 mm, and 2700 mm between it and the VGA limit of 4000
  // mm.
  for (const auto& [distance, resolution] : {std::pair<float, int>{2400, QQVGA}, {2700, QVGA}}) {
    ShowHands({{0, 100, distance}});
    ASSERT_GT(Start({0, 100, distance}), 0u);
    Run(2);
    EXPECT_EQ(manager.WorkingResolution(), resolution) << distance;
    manager.StopTrackingAll();
  }
}

TEST_F(ZorHandTrackerManagerTest, GivesAVanishedHandASecond) {
  ShowHands({Hand});
  Start(Hand);
  Run(10);
  ShowHands({});
  EXPECT_THAT(Run(15), IsEmpty()) << "hidden for half a second";
  ShowHands({Hand});
  // The same id shows that the hand was kept through the gap and not started anew.
  EXPECT_THAT(Run(2), ElementsAre("updated 1"));
  ShowHands({});
  // Thirty frames make 999990 microseconds, just short of a second; the 31st is the first beyond
  // it.
  EXPECT_EQ(RunUntilDestroyed(), 31);
  EXPECT_EQ(last.position, (XnPoint3D{0, 0, 0}));
}

TEST_F(ZorHandTrackerManagerTest, SoonGivesUpABareWall) {
  EXPECT_EQ(Start({0, 0, 3000}), 1u);
  EXPECT_EQ(RunUntilDestroyed(), 31);
}

TEST_F(ZorHandTrackerManagerTest, RefusesWhatCannotBeTracked) {
  ShowHands({Hand});
  const float nan = std::nanf("");
  // In turn: no depth, behind the camera, two positions that are not numbers, and one far outside
  // the view. A refusal must not raise an event either.
  for (const XnPoint3D position : {XnPoint3D{0, 0, 0}, {0, 0, -100}, {nan, 0, 1000}, {0, 0, nan}, {5000, 0, 1500}})
    EXPECT_EQ(Start(position), 0u) << position;
  EXPECT_THAT(events, IsEmpty());
  EXPECT_GT(Start(Hand), 0u);
  EXPECT_EQ(Start(Hand), 0u) << "followed already";
  Run();
  EXPECT_EQ(Start(Hand), 0u);
}

// As an application does that starts a hand at every gesture.
TEST_F(ZorHandTrackerManagerTest, FollowsAFastHandThatIsStartedAgain) {
  ShowHands({Hand});
  Start(Hand);
  Run(5);
  // A jump of 100 mm within one frame. The tracker has to catch up by itself, and the second start
  // at the new place must not make a second hand.
  const XnPoint3D moved = Hand + XnVector3D{100, 0, 0};
  ShowHands({moved});
  EXPECT_THAT(Run(), ElementsAre("updated 1"));
  EXPECT_EQ(Start(moved), 0u);
  EXPECT_THAT(Run(), ElementsAre("updated 1"));
}

// The application was busy for half a second. Where the moving hand would have got to by then is another one.
TEST_F(ZorHandTrackerManagerTest, StartsAnotherHandAfterAGap) {
  XnPoint3D hand = {-300, 100, 1500};
  ShowHands({hand});
  Start(hand);
  for (int i = 0; i < 8; ++i) {
    hand.X += 30;
    ShowHands({hand});
    ASSERT_THAT(Run(), ElementsAre("updated 1"));
  }
  // Eight steps of 30 mm have brought the hand to X = -60. Fifteen skipped frames at that speed
  // would make 450 mm more, so a prediction lands exactly on the other hand at 390, which must
  // still count as a new one.
  frame += 15;
  const XnPoint3D other = hand + XnVector3D{450, 0, 0};
  ShowHands({hand, other});
  EXPECT_EQ(Start(other), 2u);
}

TEST_F(ZorHandTrackerManagerTest, FollowsFiveHands) {
  ShowHands({Hand, OtherHand});
  // X runs through -600, -350, -100, 150 and 400. The sixth at 650 keeps the same spacing, so it
  // is refused for the number of hands and not for being too near.
  for (int i = 0; i < 5; ++i)
    EXPECT_GT(Start({-600.0f + 250 * i, 0, 1500}), 0u);
  EXPECT_EQ(Start({650, 0, 1500}), 0u);
  events.clear();
  manager.StopTrackingAll();
  EXPECT_THAT(events, ElementsAre("destroyed 1", "destroyed 2", "destroyed 3", "destroyed 4", "destroyed 5"));
  EXPECT_TRUE(last.singleHand);
}

TEST_F(ZorHandTrackerManagerTest, ListenersMayStartAndStopHands) {
  ShowHands({Hand, OtherHand});
  Start(Hand);
  Start(OtherHand);
  answer = [&](const ZorHandEventRecord& record) {
    if (record.event != HandEvent::Updated) return;
    answer = nullptr;
    manager.StopTrackingAll();
    Start(OtherHand);
  };
  // Hand 2 ended before its turn, so it gets no update, and hand 3 gets its first one only with
  // the next frame.
  EXPECT_THAT(Run(), ElementsAre("updated 1", "destroyed 1", "destroyed 2", "created 3"));
  EXPECT_THAT(Run(), ElementsAre("updated 3"));

  // This reaction stays set and so also runs for the destroyed event, where it stops a hand that
  // has already ended. That must not raise a second event.
  answer = [&](const ZorHandEventRecord& record) { manager.StopTracking(record.handId); };
  EXPECT_THAT(Run(), ElementsAre("updated 3", "destroyed 3"));
}

// As while another thread has started or stopped the hand.
TEST_F(ZorHandTrackerManagerTest, FramesMayPassWhileAListenerHearsOfAHand) {
  ShowHands({Hand});
  answer = [&](const ZorHandEventRecord&) {
    answer = nullptr;
    EXPECT_THAT(Run(), IsEmpty()) << "before all listeners know of it";
  };
  Start(Hand);
  EXPECT_THAT(Run(), ElementsAre("updated 1"));
  answer = [&](const ZorHandEventRecord&) {
    // Has to come first: the start below raises an event of its own, which would run this reaction
    // again without end.
    answer = nullptr;
    EXPECT_EQ(Start(Hand), 2u);
    EXPECT_THAT(Run(3), ElementsAre("updated 2"));
  };
  manager.StopTracking(1);
}

TEST_F(ZorHandTrackerManagerTest, TellsOfHandsAtTheEdgeOfTheView) {
  const std::pair<XnPoint3D, ImageEdge> cases[] = {
      {{-830, 100, 1500}, ImageEdge::Left}, {{830, 100, 1500}, ImageEdge::Right}, {{0, 620, 1500}, ImageEdge::Top}};
  for (const auto& [hand, edge] : cases) {
    ShowHands({hand});
    ASSERT_GT(Start(hand), 0u);
    Run();
    EXPECT_EQ(last.event, HandEvent::TouchingFOVEdge) << hand;
    EXPECT_EQ(last.edge, edge);
    manager.StopTrackingAll();
  }
}

TEST_F(ZorHandTrackerManagerTest, KeepsHandsApartThatPass) {
  struct Case {
    const char* name;
    XnPoint3D from, to, otherFrom, otherTo;
    int hidden;  // frames without the other hand
  };
  // In the second case the hands stay 150 mm apart all the way. In the third they are 400 mm apart
  // in depth and cross at X = 0 in step 15, where the front one may hide the other for up to three
  // frames.
  const Case cases[] = {
      {"300 mm between them", {-150, 200, 1500}, {-150, -100, 1500}, {150, -100, 1500}, {150, 200, 1500}, 0},
      {"side by side", {-200, 100, 1500}, {50, 100, 1500}, {-50, 100, 1500}, {200, 100, 1500}, 0},
      {"one behind the other", {-250, 100, 1300}, {250, 100, 1300}, {250, 100, 1700}, {-250, 100, 1700}, 3},
  };
  for (const Case& c : cases) {
    ShowHands({c.from, c.otherFrom});
    const uint32_t first = Start(c.from);
    const uint32_t second = Start(c.otherFrom);
    constexpr int Steps = 30;
    int seen = 0;
    int otherSeen = 0;
    for (int i = 1; i <= Steps; ++i) {
      const float progress = static_cast<float>(i) / Steps;
      const XnPoint3D hand = c.from + (c.to - c.from) * progress;
      const XnPoint3D other = c.otherFrom + (c.otherTo - c.otherFrom) * progress;
      ShowHands({hand, other});
      // Without this, a position from an earlier frame could pass for one of this frame.
      updates.clear();
      Run();
      seen += updates.contains(first) && Distance3(updates[first], hand) < 75;
      otherSeen += updates.contains(second) && Distance3(updates[second], other) < 75;
    }
    EXPECT_EQ(seen, Steps) << c.name;
    EXPECT_GE(otherSeen, Steps - c.hidden) << c.name;
    manager.StopTrackingAll();
  }
}

TEST_F(ZorHandTrackerManagerTest, FollowsNoneOfTwoHandsThatTouch) {
  // The balls have a radius of 50 mm, so they overlap by 10 mm at a distance of 90 and are clearly
  // apart at 180 and 260. While they touch, neither hand is updated or ended, and both keep their
  // ids.
  const auto show = [&](float distance) { ShowHands({{-distance / 2, 100, 1500}, {distance / 2, 100, 1500}}); };
  show(180);
  Start({-90, 100, 1500});
  Start({90, 100, 1500});
  EXPECT_THAT(Run(), ElementsAre("updated 1", "updated 2"));
  show(90);
  EXPECT_THAT(Run(), IsEmpty());
  show(260);
  EXPECT_THAT(Run(), ElementsAre("updated 1", "updated 2"));
}

TEST_F(ZorHandTrackerManagerTest, EndsTheLaterOfTwoTrackersOnOneHand) {
  ShowHands({Hand});
  Start(Hand);
  Run(5);
  const XnPoint3D position = last.position;
  ShowHands({});
  Run();
  // The hand is back in the scene but no update has run yet, so tracker 1 still counts as lost
  // when the second one starts. The next frame leads both to the same hand, and the older one
  // stays.
  ShowHands({Hand});
  EXPECT_EQ(Start(position), 2u) << "the first one is lost at the moment";
  EXPECT_THAT(Run(), ElementsAre("updated 1", "destroyed 2"));
}

TEST_F(ZorHandTrackerManagerTest, CatchesAHandThatTurnsBackAtOnce) {
  XnPoint3D hand = {-600, 100, 1500};
  ShowHands({hand});
  Start(hand);
  for (int i = 0; i < 12; ++i) {
    // Steps grow from 0 to 100 mm, which brings the hand to X = 50. Going on would put it at 150,
    // but it turns back to -50, 200 mm from there. One frame without an update is accepted, a
    // second is not.
    hand.X += static_cast<float>(std::min(10 * i, 100));
    ShowHands({hand});
    ASSERT_THAT(Run(), ElementsAre("updated 1"));
  }
  hand.X -= 100;
  ShowHands({hand});
  EXPECT_THAT(Run(), IsEmpty());
  for (int i = 0; i < 4; ++i) {
    hand.X -= 100;
    ShowHands({hand});
    ASSERT_THAT(Run(), ElementsAre("updated 1")) << i;
  }
}

TEST_F(ZorHandTrackerManagerTest, FollowsASecondHandThatWasThereBefore) {
  ShowHands({Hand, OtherHand});
  Start(Hand);
  // The other hand stands still in view all this time, and a start must find it even so.
  Run(12);
  EXPECT_EQ(Start(OtherHand), 2u);
  EXPECT_THAT(Run(), ElementsAre("updated 1", "updated 2"));
}

class AdditionalHandsTest : public ZorHandTrackerManagerTest {
protected:
  AdditionalHandsTest() : ZorHandTrackerManagerTest(Settings().Path()) {}

private:
  // The base class reads the file in its constructor, before members of this class exist, so the
  // file is a static that is made on first use.
  static const TestFile& Settings() {
    static const TestFile settings("[HandTrackerManager]\nTrackAdditionalHands=1\n");
    return settings;
  }
};

TEST_F(AdditionalHandsTest, AreFollowedNearAHand) {
  // 300 mm from the followed hand, so within the 400 mm to the side.
  constexpr XnPoint3D near = {200, 100, 1500};
  constexpr XnPoint3D far = {350, 100, 1500};  // more than 400 mm from the followed one
  ShowHands({Hand});
  Start(Hand);
  Run(8);
  ShowHands({Hand, far});
  EXPECT_THAT(Run(10), ElementsAre("updated 1"));
  ShowHands({Hand, near});
  EXPECT_THAT(Run(), ElementsAre("updated 1", "created 2"));
  EXPECT_LT(Distance3(last.position, near), 75);
  EXPECT_THAT(Run(10), ElementsAre("updated 1", "updated 2"));
}

TEST_F(AdditionalHandsTest, AreFoundByAnApplicationThatMissesFrames) {
  ShowHands({Hand});
  Start(Hand);
  Run(8);
  ShowHands({Hand, {200, 100, 1500}});
  // Frame 10 is never handed over and Run delivers 11, so a search tied to exact frame numbers
  // would miss the new hand.
  ++frame;  // the tenth
  EXPECT_THAT(Run(), ElementsAre("updated 1", "created 2"));
}

// The hand has slid onto it, or has been lost in front of it.
TEST_F(ZorHandTrackerManagerTest, LetsGoOfAHead) {
  const TestPerson person;
  const XnPoint3D hand = person.head - XnVector3D{0, 0, 80};
  // With one lost frame, 1 + 30 makes the same 31 frames after which a vanished hand is given up:
  // the head does not count as finding it again.
  for (const auto& [framesLost, framesOnHead] : {std::pair{0, 5}, {1, 30}}) {
    ShowHands({hand});
    ASSERT_GT(Start(hand), 0u);
    Run(3);
    ShowHands({});
    Run(framesLost);
    scene.Clear();
    person.AddTo(scene);
    EXPECT_EQ(RunUntilDestroyed(), framesOnHead);
  }
}

// Even of a small one, which is hardly larger than a hand.
TEST_F(ZorHandTrackerManagerTest, LetsGoOfAHeadOnWhichItWasStarted) {
  const TestPerson person = {.headRadius = 80};
  person.AddTo(scene);
  // The start itself is accepted; the head is only recognised in the frames that follow.
  ASSERT_GT(Start(person.head), 0u);
  EXPECT_EQ(RunUntilDestroyed(), 5);
}

}  // namespace
