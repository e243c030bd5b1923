/*
 * Runs the tracker on rendered pictures of a simulated person whose true pose is known. HeadRig
 * closes the loop: the head that comes out of one frame is stored in the last pose, from which the
 * next frame starts, so that errors can add up as in real use. Tests disturb that stored head, the
 * labels or the visibility between frames, and look at the placement and the distance from the
 * truth.
 */
#include "Research/NewFeatureExtraction/Limbs/HeadTracker.h"

#include <gtest/gtest.h>

#include <random>

#include "Research/NewFeatureExtraction/Limbs/TestFollowedPerson.h"

namespace {

using Simulation::Person;

struct HeadRig {
  explicit HeadRig(const Person& who, bool useTrackedCandidates = true)
      : person(who), tracker({}, useTrackedCandidates) {}

  // Has to run before the first Track, which needs a last pose to follow. Frame 0 gets the true
  // one.
  void Seed(int frameNumber = 0) {
    person.Begin(frameNumber);
    person.End(person.Truth());
  }

  // The pose takes the tracker's head.
  template <class... Picture>
  TrackedHead Track(const Picture&... picture) {
    // Begin has to come before the update and End after it, since the tracker reads the last pose
    // that End replaces. The arguments are a frame number, or a depth map with its labels.
    const TrackerFrame frame = person.Begin(picture...);
    heads.clear();
    const TrackedHead head = tracker.Update(frame, person.last, person.motion, person.Labels(), visibility, heads);
    PoseCandidate chosen = person.Truth();
    chosen.head = head.candidate;
    // The candidate lies on the surface of the face and the head of the pose behind it, so the
    // offset is added in depth.
    chosen.pose.head = head.candidate.m_position + XnVector3D{0, 0, person.body.headSurfaceOffset};
    person.End(chosen);
    return head;
  }

  // In mm, between the stored head and the true one of the current frame.
  float Error() const { return Distance3(person.last.pose.head, person.TruePose().head); }

  TestFollowedPerson person;
  HeadTracker tracker;
  HeadVisibility visibility;
  std::vector<HeadCandidate> heads;
};

TEST(HeadTrackerTest, FollowsAWalkingHead) {
  const struct {
    const char* name;
    float height;
    Simulation::Room room;
  } cases[] = {
      {"adult", 1750, {}},
      {"child before nothing", 1250, {.back = 20000, .left = -20000, .right = 20000}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Person person = Person(0, 2700, c.height).Wait(5).WalkTo(1100, 3000).WalkTo(-500, 2800).Wait(10);
    HeadRig rig(person);
    rig.person.scene.room = c.room;
    rig.Seed();
    std::vector<float> errors;
    // Frame 0 was the seed. The assertions end the run at the first lost frame, as the later ones
    // would just repeat the loss.
    for (int i = 1; i < person.Length(); ++i) {
      const TrackedHead head = rig.Track(i);
      ASSERT_EQ(head.candidate.m_nPlacement, HeadPlacement::Tracked) << "frame " << i;
      ASSERT_TRUE(head.valid && head.candidate.m_fConfidence == 1);
      ASSERT_EQ(rig.heads.size(), 1u);
      errors.push_back(rig.Error());
    }
    // One frame in twenty may be worse.
    EXPECT_LT(QuantileOf(errors, 0.95f), 50);
  }
}

TEST(HeadTrackerTest, ComesBackFromBesideTheCenter) {
  HeadRig rig(Person(0, 2700));
  rig.Seed();
  // About 64 mm beside the true place, which a single frame has to bring below 40.
  rig.person.last.head.m_position += {40, -50, 0};
  EXPECT_EQ(rig.Track(1).candidate.m_nPlacement, HeadPlacement::Tracked);
  EXPECT_LT(rig.Error(), 40);
}

TEST(HeadTrackerTest, LooksBehindATrackedArmBeforeTheFace) {
  for (const bool isArmTracked : {true, false}) {
    HeadRig rig(Person(0, 2700));
    rig.Seed();
    const TrackerFrame frame = rig.person.Begin(1);
    // Copied before the head is changed, as the reference below alters the same position.
    const float faceDepth = rig.person.last.head.m_position.Z;

    // The last head was taken to lie on a hand before the face, which covers whole cells of the labels.
    constexpr float GapMm = 100;
    constexpr int CellSize = 4;
    XnPoint3D& head = rig.person.last.head.m_position;
    // Scaling the whole vector moves it along its line of sight: it stays on the same pixel and
    // comes 100 mm nearer.
    head *= (faceDepth - GapMm) / faceDepth;
    const auto [x, y] = frame.levels[QVGA].converter->ProjectTruncated(head);
    // The pixels around the head are rounded out to whole cells of 4 x 4, so that the painted hand
    // and its label cover the same pixels.
    const Rect2D cells{(x - 1) / CellSize, (y - 1) / CellSize, (x + 1) / CellSize, (y + 1) / CellSize};
    Simulation::Frame picture = rig.person.scene.Render(1);
    for (int i = 0; i < picture.width * picture.height; ++i)
      if (cells.Contains(i % picture.width / CellSize, i / picture.width / CellSize))
        picture.depth[i] = static_cast<uint16_t>(head.Z);
    const TrackerFrame covered = rig.person.Begin(picture.depth, picture.labels);
    BodyLabels labels = rig.person.Labels();
    // The tracked arm lets the search start 90 mm behind the hand, about 10 mm before the face.
    // Otherwise it starts on the hand, the fit fails and the torso gives the depth.
    labels.coarse.map.Fill(cells, BodyLabel::RLArm);
    rig.person.last.armOrigins[RightSide].fromTracker = isArmTracked;

    const HeadCandidate found =
        rig.tracker.Update(covered, rig.person.last, rig.person.motion, labels, rig.visibility, rig.heads).candidate;
    EXPECT_EQ(found.m_nPlacement, isArmTracked ? HeadPlacement::Tracked : HeadPlacement::Fallback);
    EXPECT_NEAR(found.m_position.Z, faceDepth, 50);
  }
}

TEST(HeadTrackerTest, RefusesAnOutlineOfTheWrongSize) {
  // The first range ends below the radius of this head and the second begins above it, so both
  // limits are tried.
  for (const auto& [least, most] : {std::pair{50.f, 80.f}, {150.f, 200.f}}) {
    HeadRig rig(Person(0, 2700));
    rig.person.body.minHeadRadius = least;
    rig.person.body.maxHeadRadius = most;
    rig.Seed();
    EXPECT_EQ(rig.Track(1).candidate.m_nPlacement, HeadPlacement::Fallback);
  }
}

TEST(HeadTrackerTest, PutsALostHeadAboveTheTorsoUntilItIsDetectedAgain) {
  HeadRig rig(Person(0, 2700));
  rig.Seed();
  // Half a meter to the side there is no head to fit. In the second round the stored head is a
  // good guess, but the flag still forbids to follow it.
  rig.person.last.head.m_position.X += 500;
  for (int i = 1; i <= 2; ++i) {
    const TrackedHead head = rig.Track(i);
    EXPECT_TRUE(head.valid && rig.visibility.lost);
    EXPECT_EQ(head.candidate.m_nPlacement, HeadPlacement::Fallback);
    EXPECT_EQ(head.candidate.m_fConfidence, 0);
    EXPECT_LT(rig.Error(), 20);
  }

  // Clearing the flag stands for a new detection. The start is then 150 mm too near, more than the
  // 40 mm tolerated, and because of the earlier guesses it is set to the depth that is seen.
  rig.visibility.lost = false;
  rig.person.last.head.m_position.Z -= 150;  // a guess may float before the face
  EXPECT_EQ(rig.Track(3).candidate.m_nPlacement, HeadPlacement::Tracked);
  EXPECT_LT(rig.Error(), 40);
}

TEST(HeadTrackerTest, LosesAHeadThatLeavesAtTheTop) {
  const Person person = Person(0, 2700).WalkTo(0, 1300);
  HeadRig rig(person);
  // The flag alone does not lose a head: the first frame still has its outline. Coming nearer, the
  // person grows out of the picture at the top.
  rig.visibility.cutByTop = true;
  rig.Seed();
  EXPECT_EQ(rig.Track(1).candidate.m_nPlacement, HeadPlacement::Tracked);
  for (int i = 2; i < person.Length(); ++i)
    rig.Track(i);
  EXPECT_TRUE(rig.visibility.lostAfterCut);
}

TEST(HeadTrackerTest, OffersNothingWhenTrackedCandidatesAreOff) {
  HeadRig rig(Person(0, 2700), false);
  rig.Seed();
  EXPECT_FALSE(rig.Track(1).valid);
  // The head was still followed, or it would be marked as lost.
  EXPECT_TRUE(rig.heads.empty() && !rig.visibility.lost);
}

TEST(HeadTrackerTest, SurvivesAnyPictureAndHead) {
  std::mt19937 random(1);
  HeadRig rig(Person(0, 2700));
  rig.Seed();
  std::vector<uint16_t> depth(320 * 240), labels(320 * 240, TestTrackerScene::UserId);
  // No depth, behind the camera, almost at it, far outside the picture, and two plain places.
  const XnPoint3D places[] = {{0, 0, 0}, {0, 0, -50}, {0, 0, 0.001f}, {9000, -9000, 1}, {-5000, 0, 2000}, {0, 0, 2000}};
  for (const XnPoint3D& place : places)
    for (const unsigned spread : {1u, 300u, 9000u}) {
      // A spread of 1 gives a flat picture, 9000 one with steps of up to 4.5 m. Negative depths
      // are raised to 0 before they become unsigned.
      for (uint16_t& value : depth)
        value = static_cast<uint16_t>(std::max(place.Z, 0.f) + static_cast<float>(random() % spread) / 2);
      // Without the reset the first loss would keep the later pictures from being searched.
      rig.visibility = {};
      rig.person.last.head.m_position = place;
      EXPECT_TRUE(std::isfinite(Length(rig.Track(depth, labels).candidate.m_position)));
    }
}

}  // namespace
