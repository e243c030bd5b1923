// Who is there for an application: users who come, leave and come back, and pauses between the frames.

#include "SensorUtilities/Geometry/Vector3.h"
#include "TestVisit.h"

namespace {

using namespace Simulation;
using testing::ElementsAre;
using testing::IsEmpty;

// Lets simulated people come, leave and return, and checks the new, exit, re-enter and lost events
// of the user node and whether a calibration outlasts them. The frame number serves as the clock:
// raising it without playing is a pause, and setting it to 0 is a recording that starts over. The
// scripts of the people run on the same count, so they have to cover skipped frames as well.
// Calibrate leaves the event list empty, so expectations after it name just what came later.
constexpr XnUserID User = TestVisit::User;

TEST(UserPresenceTest, WhoeverComesInHasHisPlaceAlreadyInTheEvent) {
  TestVisit visit;
  std::vector<float> distances;
  // Asks for the center inside the event, when the place must already be known. It serves both
  // events: as the new-user handler, and by its address as the cookie for re-entering, so it has
  // to live until that callback is unregistered.
  auto notePlace = [&](XnUserID user) {
    XnPoint3D center;
    Check(visit.client.node.GetCoM(user, center), "center");
    distances.push_back(center.Z);
  };
  visit.client.onNewUser = notePlace;
  XnCallbackHandle handle = nullptr;
  visit.client.node.RegisterToUserReEnter(
      [](xn::UserGenerator&, XnUserID user, void* cookie) { (*static_cast<decltype(notePlace)*>(cookie))(user); },
      &notePlace, handle);
  // Ten frames outside are too short for the user to be lost, so he comes back as a re-entry with
  // the same id.
  visit.Person().WalkTo(-2300, TestVisit::DistanceMm).Wait(10).WalkTo(0, TestVisit::DistanceMm);
  visit.Play();
  visit.client.node.UnregisterFromUserReEnter(handle);
  EXPECT_THAT(visit.client.events, ElementsAre("new 1", "exit 1", "re-enter 1"));
  EXPECT_THAT(distances, ElementsAre(testing::FloatNear(TestVisit::DistanceMm, 250),
                                     testing::FloatNear(TestVisit::DistanceMm, 250)));
}

TEST(UserPresenceTest, WhoWalksToASlowApplicationAndBackKeepsHisSkeleton) {
  Scene scene = TestVisit::SceneWithVisitor();
  scene.sensor.noise = 0.5f;
  TestVisit visit(scene);
  // With 0 the events of all users are listed, so a second user made out of noise or of a part of
  // him would show up.
  visit.client.onlyEventsOf = 0;
  visit.Calibrate();
  visit.Person().Take({}, Second).WalkTo(500, 1200).Wait(Second).WalkTo(0, TestVisit::DistanceMm).Wait(Second);
  visit.PlayUntil([&] {
    // Together with the frame that was played, the application sees one frame in three. Returning
    // false lets the visit run to its end.
    visit.frame += 2;  // missed
    return false;
  });
  EXPECT_THAT(visit.client.events, IsEmpty());
  EXPECT_EQ(visit.client.Position(User, XN_SKEL_TORSO).fConfidence, 1);
}

TEST(UserPresenceTest, WhoWalksOnWhileTheApplicationIsBusyKeepsHisSkeleton) {
  TestVisit visit;
  visit.client.onlyEventsOf = 0;
  visit.Calibrate();
  visit.Person().Take({}, Second).WalkTo(-900, 2600).Wait(Second);
  // Skips the second of standing and the whole walk. The next frame shows him already at his new
  // place, and he must be taken for the same user.
  visit.frame = visit.Person().Length() - Second;
  visit.Play();
  EXPECT_THAT(visit.client.events, IsEmpty());
  EXPECT_LT(Median(visit.client.JointErrors(User, visit.Truth())), 95);
}

// An application may show a film meanwhile.
TEST(UserPresenceTest, AfterALongPauseWhoeverIsThereIsNewAndNotCalibrated) {
  // Each case puts somebody else, or the same person in the calibration pose, before the camera
  // after the pause. None may pass for the user who was there before.
  const struct {
    const char* what;
    float x, height;
    Pose pose;
  } cases[] = {
      {"a child in his place", 0, 1200, {}},
      {"a child beside it", 900, 1200, {}},
      {"the same person, who still holds up his arms", 0, 1750, Psi()},
  };
  for (const auto& [what, x, height, pose] : cases) {
    TestVisit visit;
    visit.Calibrate();
    // The empty handler requests no pose detection, so the raised arms of the last case add no
    // event.
    visit.client.onNewUser = [](XnUserID) {};
    visit.frame += 11 * Second;
    // Scripts begin at frame 0, so the pose has to last through all the frames that were played or
    // skipped, and a second more.
    visit.scene.people = {Person(x, TestVisit::DistanceMm, height).Take(pose, visit.frame + Second)};
    visit.Step();
    EXPECT_THAT(visit.client.events, ElementsAre("lost 1", "new 1")) << what;
    // The newcomer gets id 1 again, so a calibration kept by id would wrongly be his.
    EXPECT_FALSE(visit.client.Skeleton().IsCalibrated(User)) << what;
  }
}

TEST(UserPresenceTest, AfterALongPauseSomebodyAtADeskIsNewAndWhatHeLeftThereIsNobody) {
  for (const bool hasLeft : {false, true}) {
    TestVisit visit;
    visit.scene.boxes = {{0, 2200, 1600, 950, 400}};  // some 70 cm of him show behind it
    visit.client.onNewUser = [](XnUserID) {};
    visit.Play();
    EXPECT_THAT(visit.client.events, ElementsAre("new 1"));
    visit.client.events.clear();
    visit.frame += 11 * Second;
    if (hasLeft) {
      // He now stands beyond the edge of the picture, and a box takes his place behind the desk.
      // The old user is lost, but the box must not become a new one.
      visit.scene.people = {Person(-2100, TestVisit::DistanceMm)};
      visit.scene.boxes.push_back({0, TestVisit::DistanceMm, 400, 1250, 300});  // 20 cm show
    }
    visit.Step();
    if (hasLeft)
      EXPECT_THAT(visit.client.events, ElementsAre("lost 1"));
    else
      EXPECT_THAT(visit.client.events, ElementsAre("lost 1", "new 1"));
  }
}

TEST(UserPresenceTest, TwoWhoTouchAreStillTwoAfterALongPause) {
  for (const bool moveApartAtADesk : {false, true}) {
    Scene scene = TestVisit::SceneWithVisitor();
    if (moveApartAtADesk) scene.boxes = {{0, 2200, 1600, 950, 400}};
    // They start beyond opposite edges and set off two seconds apart, which settles who gets id 1
    // and who gets id 2. In the end they stand 500 mm apart, close enough to touch.
    scene.people = {Person(-2400, TestVisit::DistanceMm).Wait(Second).WalkTo(-250, TestVisit::DistanceMm),
                    Person(2400, TestVisit::DistanceMm).Wait(3 * Second).WalkTo(250, TestVisit::DistanceMm)};
    for (Person& person : scene.people)
      person.Wait(5 * Second);
    TestVisit visit(scene);
    visit.client.onlyEventsOf = 0;
    visit.client.onNewUser = [](XnUserID) {};
    visit.Play();
    EXPECT_THAT(visit.client.events, ElementsAre("new 1", "new 2"));
    visit.client.events.clear();
    visit.frame += 11 * Second;
    // This moves them from 500 to 700 mm apart during the pause. The new person has no script and
    // simply stands there.
    if (moveApartAtADesk) visit.scene.people[1] = Person(450, TestVisit::DistanceMm);
    visit.Step();
    // Each id is lost and given anew in turn. Were the two merged into one, the second "new" would
    // be missing.
    EXPECT_THAT(visit.client.events, ElementsAre("lost 1", "new 1", "lost 2", "new 2"));
  }
}

TEST(UserPresenceTest, AUserLeavesComesBackAndIsLostInTheEnd) {
  TestVisit visit;
  visit.Calibrate();
  visit.Person().WalkTo(-2300, TestVisit::DistanceMm).Wait(10);
  visit.Play();
  EXPECT_THAT(visit.client.events, ElementsAre("exit 1"));
  EXPECT_EQ(visit.client.Position(User, XN_SKEL_TORSO).fConfidence, 0);

  // The events show no new calibration although he raises his arms: the skeleton comes back with
  // the one he had.
  visit.Person().WalkTo(300, TestVisit::DistanceMm).Take(Psi(), Second);
  visit.Play();
  EXPECT_THAT(visit.client.events, ElementsAre("exit 1", "re-enter 1"));
  // He came in from the side: whether his front is taken for his back is a matter of chance.
  EXPECT_LT(Distance3(visit.client.Position(User, XN_SKEL_HEAD).position, visit.Truth().joints[XN_SKEL_HEAD]), 50);

  // Eleven seconds outside, unlike the ten frames before, end in "lost", after which he is no
  // longer counted.
  visit.Person().WalkTo(2300, TestVisit::DistanceMm).Wait(11 * Second);
  visit.Play();
  EXPECT_THAT(visit.client.events, ElementsAre("exit 1", "re-enter 1", "exit 1", "lost 1"));
  EXPECT_EQ(visit.client.node.GetNumberOfUsers(), 0);
  EXPECT_EQ(visit.client.Position(User, XN_SKEL_TORSO).fConfidence, 0);
}

TEST(UserPresenceTest, AChildWhoComesInWhereAnAdultLeftHasReEntered) {
  TestVisit visit;
  visit.Calibrate();
  visit.Person().WalkTo(-2300, TestVisit::DistanceMm).Wait(Second);
  Person child(-2300, TestVisit::DistanceMm, 1050);
  constexpr float AtTheSide = -1650;  // half of him is in the picture
  // The child sets off when the script of the adult is over, appears halfway at the side and goes
  // out again. Neither this nor his later step to the side adds an event: the whole visit makes
  // one re-entry and one exit.
  child.Wait(visit.Person().Length()).WalkTo(AtTheSide, TestVisit::DistanceMm).WalkTo(-2300, TestVisit::DistanceMm);
  child.WalkTo(0, TestVisit::DistanceMm).Wait(Second).WalkTo(AtTheSide, TestVisit::DistanceMm).Wait(10);
  child.WalkTo(0, TestVisit::DistanceMm).WalkTo(-2300, TestVisit::DistanceMm).Wait(10);
  visit.scene.people.push_back(child);
  // The script of the adult is drawn out to the length of the child's, so that the visit plays to
  // the end of both.
  visit.Person().Wait(child.Length() - visit.Person().Length());
  visit.Play();
  EXPECT_THAT(visit.client.events, ElementsAre("exit 1", "re-enter 1", "exit 1"));
}

TEST(UserPresenceTest, ARecordingThatStartsOverHasNewUsers) {
  for (const bool stoppedMeanwhile : {false, true}) {
    TestVisit visit;
    visit.Calibrate();
    const int end = visit.frame;
    visit.frame = 0;
    if (stoppedMeanwhile) {
      // When it is started again, the time has not gone back since its last frame.
      visit.client.node.StopGenerating();
      // Feeds the frames from 0 to the old end while the node is stopped. The first frame it sees
      // afterwards is end + 1, so it cannot tell from the time that the recording started over.
      while (visit.frame <= end) {
        visit.camera.Feed(visit.scene.Render(visit.frame++));
        ASSERT_EQ(visit.camera.context.WaitNoneUpdateAll(), XN_STATUS_OK);
      }
      visit.client.node.StartGenerating();
      // The calibration pose went by while the node was stopped. Two more seconds of it give time
      // for a new calibration.
      visit.Person().Wait(2 * Second);
    }
    visit.Play();
    EXPECT_THAT(visit.client.events, ElementsAre("lost 1", "new 1", "pose Psi 1", "start 1", "complete 1 0"));
  }
}

TEST(UserPresenceTest, WhoeverGotAnIdWhileTheNodeWasStoppedIsNew) {
  for (const bool recordingStartsOver : {false, true}) {
    TestVisit visit;
    visit.Calibrate();
    visit.client.onNewUser = [](XnUserID) {};
    Check(visit.client.node.StopGenerating(), "stop");
    // Two ways for id 1 to change hands unseen by the node: the recording starts over, or the
    // adult stays away for eleven seconds and a child comes in after him.
    if (recordingStartsOver) {
      visit.frame = 0;
    } else {
      visit.Person().WalkTo(2300, TestVisit::DistanceMm).Wait(11 * Second);
      Person child(-2100, TestVisit::DistanceMm, 1300);
      visit.scene.people.push_back(child.Wait(visit.Person().Length()).WalkTo(0, 2500));
      // Lengthens the script that bounds the loop below, so that the child has come in before the
      // node starts again.
      visit.Person().Wait(3 * Second);
    }
    for (; visit.frame < visit.Person().Length(); ++visit.frame) {
      visit.camera.Feed(visit.scene.Render(visit.frame));
      Check(visit.camera.context.WaitNoneUpdateAll(), "update");
    }
    Check(visit.client.node.StartGenerating(), "start");
    // A single frame has to bring both events, as the node learns just now that its user was
    // replaced.
    visit.Step();
    EXPECT_FALSE(visit.client.Skeleton().IsCalibrated(User));
    EXPECT_THAT(visit.client.events, ElementsAre("lost 1", "new 1"));
  }
}

TEST(UserPresenceTest, ListsUsersAsTheyCameAndGivesThePixelsOfAll) {
  Scene scene = TestVisit::SceneWithVisitor();
  scene.people[0].WalkTo(-600, TestVisit::DistanceMm).Wait(3 * Second);
  // He leaves the edge after four seconds, when the first has long been there, so the first must
  // head the list.
  scene.people.push_back(Person(2100, TestVisit::DistanceMm).Wait(4 * Second).WalkTo(700, TestVisit::DistanceMm));
  TestVisit visit(scene);
  visit.Play();

  XnUserID users[10];
  // Goes in as the room in the array and comes back as the number of users written.
  XnUInt16 count = 10;
  ASSERT_EQ(visit.client.node.GetUsers(users, count), XN_STATUS_OK);
  ASSERT_GE(count, 2);
  EXPECT_EQ(users[0], User);
  xn::SceneMetaData labels;
  ASSERT_EQ(visit.client.node.GetUserPixels(User, labels), XN_STATUS_OK);
  // Column 100 lies on the first person, who stands left of the middle, and column 225 on the
  // second, to the right. The pixels of both are there although those of User were asked for.
  EXPECT_EQ(labels(100, 120), User);
  // The second person's id is looked up among all the users after the first, so it need not be 2.
  EXPECT_THAT(std::vector(users + 1, users + count), testing::Contains(labels(225, 120)));

  // With room for one, the list is cut to one user, although there are at least two.
  count = 1;
  visit.client.node.GetUsers(users, count);
  EXPECT_EQ(count, 1);
}

}  // namespace
