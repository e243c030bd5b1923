/*
 * Lets TorsoModelCreator measure simulated figures whose pose is known, and compares the torso
 * frame and the slice model with that pose and with the depth picture. Creation holds the settings
 * and the model over a scene that supplies frame, detection, heads and body. A test changes one of
 * these inputs, runs the creator, and looks at the returned torso, its failure bits and the model
 * that the run filled in. The model checks read the picture at QQVGA, so they need the frame that
 * the run was given.
 */
#include "Research/NewFeatureExtraction/Torso/TorsoModelCreator.h"

#include <gtest/gtest.h>

#include <functional>

#include "Research/NewFeatureExtraction/Model/CalibrationData.h"
#include "Research/NewFeatureExtraction/Torso/TestTorsoScene.h"
#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/TestMatrix3x3.h"

namespace {

using Figure = TestTorsoScene::Figure;

// A creator is made for each run from the settings as they are then, so a test may change them
// between two runs. The model stays in the fixture, and a width that is to be compared with a
// later run has to be copied first.
struct Creation : TestTorsoScene {
  using TestTorsoScene::TestTorsoScene;

  FeatureExtractorSettings settings;
  TorsoModel model;

  TorsoModelCreator::Result Run() { return TorsoModelCreator(settings).Run(*frame, detector.Result(), heads, model); }
  // The detection has to come from the skeleton before the run, which takes the detector's current
  // result.
  TorsoModelCreator::Result RunFromSkeleton() {
    DetectFromSkeleton();
    return TorsoModelCreator(settings).Run(*frame, detector.Result(), GuidingSkeleton{skeleton, tracker.body}, model);
  }

  // The middle slices have their fronts where the picture has the user's, and reach to his sides.
  void ExpectModelOnUser(const Frame3D& torso) const {
    const MultiResLevel& level = frame->levels[QQVGA];
    // Depth at a point given in the torso's own coordinates, or 0 where no user is labelled, so
    // that one function serves for the surface and for the silhouette. Nothing checks the
    // picture's bounds: the points have to project into it.
    const auto depthAt = [&](const XnPoint3D& local) {
      const Pixel pixel = ToFixedPoint(level.converter->Project(torso.ToWorld(local)), 0);
      return level.labels(pixel.x, pixel.y) != 0 ? level.depth(pixel.x, pixel.y) : 0;
    };
    for (int i = 5; i <= 11; ++i) {
      const TorsoSlice& slice = model.slices[i];
      const XnPoint3D front{0, model.SliceCenter(i), -slice.frontRadius};
      const XnVector3D aside{slice.halfWidth / 2, 0, 0};  // the figure has a groove down its middle
      EXPECT_NEAR((depthAt(front - aside) + depthAt(front + aside)) / 2, torso.ToWorld(front).Z, 30) << i;
      // The picture must show the user 40 mm inside the slice's side and nobody 50 mm outside it.
      // With a true side at 170 mm, a half width between about 120 and 210 mm passes.
      for (const float side : {-1.0f, 1.0f}) {
        EXPECT_NE(depthAt({side * (slice.halfWidth - 40), front.Y, 0}), 0) << i;
        EXPECT_EQ(depthAt({side * (slice.halfWidth + 50), front.Y, 0}), 0) << i;
      }
    }
  }
};

// The figures differ in place, size, girth and heading, and each is measured by both extraction
// methods, which have to keep to the same tolerances.
TEST(TorsoModelCreatorTest, BothMethodsMeasurePeopleInThePose) {
  for (const Figure& figure :
       {Figure{}, {.x = 500, .height = 1650}, {.z = 2400, .height = 1250}, {.girth = 1.3f}, {.heading = 15}}) {
    for (const bool parabolas : {true, false}) {
      SCOPED_TRACE(testing::Message() << figure.height << ' ' << figure.girth << ' ' << figure.heading << parabolas);
      Creation test(figure);
      test.settings.torsoModelCreator.oldExtractionMethod = parabolas;
      const auto [torso, failureBits] = test.Run();
      ASSERT_TRUE(torso);
      EXPECT_EQ(failureBits, 0u);

      const Frame3D& truth = test.skeleton.pose.torso;
      const XnVector3D offset = torso->origin - truth.origin;
      EXPECT_NEAR(offset.X, 0, 50);
      EXPECT_NEAR(offset.Y, 0, 80);
      // The measured origin may lie 24 to 100 mm nearer to the camera than the skeleton's torso,
      // as -62 plus or minus 38 gives -100 to -24. An origin right on the skeleton's would fail.
      EXPECT_NEAR(offset.Z, -62, 38);
      for (const int axis : {0, 1})
        EXPECT_LT(ToDegrees(ClampedAcos(Dot(torso->Axis(axis), truth.Axis(axis)))), 12) << axis;
      // Two axes are compared with the truth above. A determinant of 1 settles the third: a
      // mirrored frame would give -1, and a scaled one some other value.
      EXPECT_NEAR(Determinant(torso->orientation), 1, 1e-4);
      // The member serves as the predicate, so this counts the slices whose half width is not
      // zero.
      EXPECT_GE(std::ranges::count_if(test.model.slices, &TorsoSlice::halfWidth), 15);
      EXPECT_GE(test.model.pointSamples.size(), 80u);
      test.ExpectModelOnUser(*torso);
    }
  }
}

TEST(TorsoModelCreatorTest, ASkeletonGivesTheFrameAlsoOfAUserCutByThePicture) {
  // At 1900 mm the picture cuts the user's top. The bit is set although a torso comes back, so
  // failure bits alone don't mean that the run failed.
  for (const auto& [z, expectedBits] : {std::pair{2900.0f, 0u}, {1900.0f, CalibrationFailure::TopFOV}}) {
    Creation test({.z = z});
    const auto [torso, failureBits] = test.RunFromSkeleton();
    ASSERT_TRUE(torso);
    EXPECT_EQ(failureBits, expectedBits);
    // Exact equality holds because the frame is taken over from the skeleton, where the other way
    // of running measures it with some error.
    EXPECT_EQ(torso->origin, test.skeleton.pose.torso.origin);
    test.ExpectModelOnUser(*torso);
  }
}

// Each case spoils one thing and expects exactly its bits, so a further bit fails the test too.
// The last case expects no torso and no bits: a caller has to look at the torso itself to know of
// a failure.
TEST(TorsoModelCreatorTest, FailuresTellWhy) {
  const struct {
    const char* what;
    Figure figure;
    uint32_t bits;
    // Does nothing by default, so that cases which differ by their figure alone can leave it out.
    std::function<void(Creation&)> change = [](Creation&) {};
  } cases[] = {
      {"beside the picture", {.x = 4000}, CalibrationFailure::NoUser},
      {"hands above the picture", {.z = 2000}, CalibrationFailure::TopFOV},
      {"an arm beside the picture", {.x = 1250}, CalibrationFailure::SideFOV},
      {"no head", {}, CalibrationFailure::HeadProb, [](Creation& test) { test.heads.clear(); }},
      {"a head beside the torso",
       {},
       CalibrationFailure::HeadProb,
       [](Creation& test) { test.heads[0].m_position.X += 400; }},
      {"a head at the knees",
       {},
       CalibrationFailure::HeadProb,
       [](Creation& test) { test.heads[0].m_position.Y -= 1100; }},
      {"wider than the shoulders allow",
       {},
       CalibrationFailure::TorsoProb,
       [](Creation& test) { test.tracker.body.shoulderWidth = 120; }},
      {"no row wide enough", {.z = 3900, .height = 1250, .girth = 0.9f}, 0},
  };
  for (const auto& [what, figure, bits, change] : cases) {
    Creation test(figure);
    // The change comes after the scene is built, and so alters the heads or the body while the
    // picture stays as it was.
    change(test);
    const TorsoModelCreator::Result result = test.Run();
    EXPECT_FALSE(result.torso) << what;
    EXPECT_EQ(result.failureBits, bits) << what;
  }
}

TEST(TorsoModelCreatorTest, AFewWideRowsAreNoTorso) {
  Creation test(Figure{});
  TorsoDetection slim = test.detector.Result();
  const int shoulderRow = test.frame->levels[QQVGA].converter->ProjectTruncated(test.skeleton.pose.arms[0].root).y;
  // The two fills leave columns 75 to 84 from five rows below the shoulder on. That is ten pixels
  // a row, just short of the eleven that TorsoRegion asks of a full row at 160x120, so the few
  // rows above are all that is wide.
  slim.mask.Fill({0, shoulderRow + 5, 74, 119}, 0);
  slim.mask.Fill({85, shoulderRow + 5, 159, 119}, 0);
  const TorsoModelCreator::Result result =
      TorsoModelCreator(test.settings).Run(*test.frame, slim, test.heads, test.model);
  EXPECT_FALSE(result.torso);
  EXPECT_EQ(result.failureBits, CalibrationFailure::TorsoProb);
}

TEST(TorsoModelCreatorTest, RowsThatTheMaskLacksLeaveNoGapInTheModel) {
  Creation test(Figure{});
  TorsoDetection holed = test.detector.Result();
  const int row = test.frame->levels[QQVGA].converter->ProjectTruncated(test.skeleton.pose.torso.origin).y;
  // Empties four whole rows at the height of the torso's origin, in the middle of the model.
  holed.mask.Fill({0, row, 159, row + 3}, 0);
  ASSERT_TRUE(TorsoModelCreator(test.settings).Run(*test.frame, holed, test.heads, test.model).torso);
  for (int i = 0; i < TorsoModel::SliceCount - 1; ++i)  // nothing is above the topmost to fill it from
    EXPECT_GT(test.model.slices[i].halfWidth, 0) << i;
}

TEST(TorsoModelCreatorTest, TakesTheHeadNearestToTheTopOfTheTorso) {
  Creation test(Figure{});
  const XnPoint3D origin = test.Run().torso.value().origin;
  // The copy goes to the front of the list and 600 mm towards the camera. A creator that simply
  // took the first head would choose it, and the origin could not stay exactly the same.
  test.heads.insert(test.heads.begin(), test.heads[0]);
  test.heads[0].m_position.Z -= 600;
  EXPECT_EQ(test.Run().torso.value().origin, origin);
}

TEST(TorsoModelCreatorTest, CutsOffWhatStandsBehindTheUserUnderHisLabel) {
  Creation test(Figure{});
  ASSERT_TRUE(test.Run().torso);
  // The width without anything behind the user, to which both later runs are compared.
  const float ownHalfWidth = test.model.slices[7].halfWidth;

  Simulation::Frame picture = test.tracker.scene.Render(TestTorsoScene::PoseFrame);
  for (int i = 0; i < std::ssize(picture.depth); ++i) {
    // The rectangle is in pixels of the 320x240 picture. Pixels that already have a label are left
    // alone, so the user keeps his own depths and gains a patch at 3300 mm under his label.
    if (Rect2D{160, 80, 195, 110}.Contains(i % 320, i / 320) && picture.labels[i] == 0) {
      picture.depth[i] = 3300;
      picture.labels[i] = TestTrackerScene::UserId;
    }
  }
  test.Look(test.tracker.Show(picture.depth, picture.labels));
  ASSERT_TRUE(test.Run().torso);
  EXPECT_NEAR(test.model.slices[7].halfWidth, ownHalfWidth, 5);

  // With the cut turned off the same picture must give a slice more than 50 mm wider. This proves
  // that the patch does reach the slice, and that the narrow result above is due to the cut.
  test.settings.torsoModelCreator.fixIDSharing = false;
  test.Run();
  EXPECT_GT(test.model.slices[7].halfWidth, ownHalfWidth + 50);
}

TEST(TorsoModelCreatorTest, SettingsAddTheHeadAndMoveTheFrame) {
  Creation test(Figure{});
  const Frame3D plain = test.Run().torso.value();
  test.settings.torsoModelCreator.includeHead = true;
  test.settings.torsoModelCreator.torsoCalibrationFrameManualDZ = 30;
  const Frame3D moved = test.Run().torso.value();
  // The shift is measured in the plain frame's own coordinates, so the 30 mm go along the torso's
  // Z axis and not the camera's. As both settings changed at once, this also shows that including
  // the head leaves the frame in place.
  EXPECT_LT(Distance3(plain.ToLocal(moved.origin), {0, 0, 30}), 0.01);

  const float headHeight = moved.ToLocal(test.skeleton.pose.head).Y;
  // Has to hold before the slice is interpolated: without the head's rows the model need not reach
  // this height.
  ASSERT_TRUE(test.model.CoversHeight(headHeight));
  EXPECT_NEAR(test.model.InterpolateSlice(headHeight).halfWidth, 70, 25);
}

}  // namespace
