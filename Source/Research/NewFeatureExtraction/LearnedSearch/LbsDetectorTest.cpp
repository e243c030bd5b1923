/*
 * Runs the whole detector on simulated people and on random pictures. One test holds the joints
 * against the known truth over hundreds of frames, and one asks of random pictures that the joints
 * be finite. The others check one behaviour each: a change of user, feet below the picture, a
 * person at rest, and a resolution without a result. Frames are shown in order to one detector
 * where it matters, since confidence, scale and smoothing build up from frame to frame.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsDetector.h"

#include <gtest/gtest.h>

#include <random>

#include "Research/NewFeatureExtraction/LearnedSearch/TestLbsModel.h"
#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

namespace {

using Simulation::Person;

// Hands and feet are held against the true wrists and ankles. The neck is published but not
// compared here.
constexpr std::pair<Joint::Index, XnSkeletonJoint> TrueJoints[] = {
    {Joint::Head, XN_SKEL_HEAD},
    {Joint::LeftShoulder, XN_SKEL_LEFT_SHOULDER},
    {Joint::LeftElbow, XN_SKEL_LEFT_ELBOW},
    {Joint::LeftHand, XN_SKEL_LEFT_WRIST},
    {Joint::LeftHip, XN_SKEL_LEFT_HIP},
    {Joint::LeftKnee, XN_SKEL_LEFT_KNEE},
    {Joint::LeftFoot, XN_SKEL_LEFT_ANKLE},
    {Joint::RightShoulder, XN_SKEL_RIGHT_SHOULDER},
    {Joint::RightElbow, XN_SKEL_RIGHT_ELBOW},
    {Joint::RightHand, XN_SKEL_RIGHT_WRIST},
    {Joint::RightHip, XN_SKEL_RIGHT_HIP},
    {Joint::RightKnee, XN_SKEL_RIGHT_KNEE},
    {Joint::RightFoot, XN_SKEL_RIGHT_ANKLE},
};

class LbsDetectorAtResolutionTest : public testing::TestWithParam<int> {};

TEST_P(LbsDetectorAtResolutionTest, FollowsSomebodyThroughHisExercisesAndLearnsHisHeight) {
  const Simulation::Scene exercises = Simulation::BuiltInScene();
  const Person& person = exercises.people[0];
  TestTrackerScene test(person);
  test.scene.sensor = exercises.sensor;
  const std::unique_ptr<LbsModel> model = TestLbsModel(TestLbsSettings(GetParam()));
  LbsDetector detector(*model, true);

  // The first half only: the index allocates megabytes for each patch, which is slow under the sanitizers.
  constexpr int Frames = 420;
  std::vector<float> errors;
  float confidence = 0;
  LbsBodySizes sizes;
  for (int frame = 0; frame < Frames; ++frame) {
    const LbsResult& result = detector.Update(test.Show(frame));
    // Frames in which he stands aside or is turned far round are not judged, yet the detector has
    // seen them, so its history has no gap.
    if (person.At(frame).x != 0 || std::abs(person.At(frame).heading) > 60) continue;
    ASSERT_TRUE(result.valid) << frame;
    for (const auto& [joint, truth] : TrueJoints) {
      errors.push_back(Distance3(result.joints[joint].position, test.TrueJoint(truth)));
      // Each confidence is 0 or 1, so the sum is the number of joints found, and the limit below
      // asks for more than 98 in 100.
      confidence += result.joints[joint].confidence;
    }
    sizes = result.sizes;
  }

  std::ranges::sort(errors);
  // In the sorted errors a place is a quantile: half of them have to lie below 40 mm, and 96 in
  // 100 below 100 mm.
  EXPECT_LT(errors[errors.size() / 2], 40);
  EXPECT_LT(errors[errors.size() * 96 / 100], 100);
  EXPECT_GT(confidence, 0.98 * errors.size());
  EXPECT_TRUE(sizes.fixed);
  // Ratios from 0.93 to 1.10 pass, so the estimate may lie further above the true height than
  // below it.
  EXPECT_NEAR(sizes.armHeight / person.Height(), 1.015, 0.085);
  EXPECT_NEAR(sizes.bodyHeight / person.Height(), 1.015, 0.085);
  EXPECT_FALSE(detector.Update(test.Show(person.Length())).valid);  // he has left
  EXPECT_FALSE(detector.Result().sizes.fixed);
}

// Under the sanitizers: the terms that the shipped parameters leave off, too.
TEST_P(LbsDetectorAtResolutionTest, AnyPictureGivesFiniteJointsOrNone) {
  LbsSettings settings = TestLbsSettings(GetParam());
  settings.LBSPatchN = 300;  // more votes than a joint takes
  // The tree is changed before the model is built, because the model's constructor reads the
  // parameters out of it.
  EntryTree entries;
  entries.ReadFile(LbsParameters::FileName(ULV_LEARNED_CONFIG_DIR "/LbsParameters", GetParam()));
  entries.ReadFile(ULV_LEARNED_CONFIG_DIR "/LbsDatabase.lbd");
  for (const char* key : {"parent_air_c", "parent_location_weight_c"})
    entries.SetArray(key, std::vector<int32_t>(LbsSlot::Count, LbsSlot::RightHand));
  LbsModel model(entries, ULV_LEARNED_CONFIG_DIR "/LbsDatabase.lbdidx", settings, TestShiftTables());
  LbsDetector detector(model, true);

  const int width = model.Camera().Width(), height = model.Camera().Height();
  Array2D<uint16_t> depths(height, width), shifts(height, width), labels(height, width);
  // The default seed makes each run draw the same pictures.
  std::mt19937 random;
  const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
  int results = 0;
  for (uint32_t frame = 0; frame < 60; ++frame) {
    // The range runs from 5 to 5120 mm and the roughness from 1 to 256, both in powers of two, so
    // smooth and torn surfaces both turn up often.
    const int nearest = below(5000), range = 5 << below(11), roughness = 1 << below(9);
    Rect2D box;
    // The labels start empty in each frame, but the depths do not: outside the new pieces those of
    // the last frame remain and are roughened further.
    labels.Fill(0);
    for (int piece = 0; piece < 6; ++piece) {
      const int x = below(width), y = below(height);
      const Rect2D part = Rect2D{x, y, x, y}.WidenedBy(below(width / 5)).ClippedTo(Rect2D::Whole(width, height));
      depths.Fill(part, static_cast<uint16_t>(nearest + below(range)));
      labels.Fill(part, 1);
      box.Add(part);
    }
    // About one pixel in 50 loses its depth; the others are held to 10000.
    for (uint16_t& depth : depths)
      depth = below(50) == 0 ? 0 : static_cast<uint16_t>(std::min(depth + below(roughness), 10000));
    std::ranges::transform(depths, shifts.begin(),
                           [&](int depth) { return model.Camera().tables.DepthToShift(depth); });
    // Drawn apart from the pieces, so the center may lie at a depth where the user has no pixel.
    const XnPoint3D center{0, 0, static_cast<float>(nearest + below(range))};

    const LbsResult& result = detector.Update({frame, depths, shifts, labels, box, 1, box, center});
    if (!result.valid) continue;
    ++results;
    // The length is finite only if all three coordinates are, so one check covers them.
    for (const LbsJoint& joint : result.joints)
      ASSERT_TRUE(std::isfinite(Length(joint.position)));
  }
  // Without this the test would also pass if each picture were refused.
  EXPECT_GT(results, 10);
}

INSTANTIATE_TEST_SUITE_P(Both, LbsDetectorAtResolutionTest, testing::Values(QQVGA, QVGA));

TEST(LbsDetectorTest, AnotherUserStartsWithoutTheLastOnesHistory) {
  TestTrackerScene test(Person(0, 2700));
  const std::unique_ptr<LbsModel> model = TestLbsModel();
  LbsDetector detector(*model, true);
  for (int frame = 0; frame < 10; ++frame)
    detector.Update(test.Show(frame));
  EXPECT_EQ(detector.Result().joints[Joint::Head].confidence, 1);

  const TrackerFrame frame = test.Show(10);
  const ConstMap labels = frame.sceneLabels.GetLevel(QQVGA);
  Array2D<uint16_t> otherLabels(labels.Height(), labels.Width());
  // Doubling turns user 1 into user 2 and leaves 0 as it is, so the picture differs in nothing but
  // the id.
  std::transform(labels.Data(), labels.Data() + labels.Count(), otherLabels.begin(), [](int id) { return 2 * id; });
  const LbsResult& result =
      detector.Update({frame.id, frame.store.GetDepthLevel(QQVGA), frame.store.GetShiftLevel(QQVGA), otherLabels,
                       labels.Bounds(), 2, frame.user.boundsPix[QQVGA], frame.user.com});
  ASSERT_TRUE(result.valid);
  // One frame is too little to lift the smoothed confidence over the threshold, so 0 shows that
  // the ten earlier frames no longer count.
  EXPECT_EQ(result.joints[Joint::Head].confidence, 0);
}

TEST(LbsDetectorTest, FeetFarBelowThePictureHaveNoConfidence) {
  constexpr float Distance = 1700, HiddenHeight = 500;
  TestTrackerScene test(Person(0, Distance));
  // This is 500 + 714 = 1214 mm: at his distance the lower edge lies 714 mm below the camera,
  // which hides the lowest 500 mm of him.
  test.scene.camera.height = HiddenHeight + 0.42f * Distance;  // the picture ends that much below its middle
  const std::unique_ptr<LbsModel> model = TestLbsModel();
  LbsDetector detector(*model, true);
  for (int frame = 0; frame < 20; ++frame)
    detector.Update(test.Show(frame));
  ASSERT_TRUE(detector.Result().valid);
  const PerJoint<LbsJoint>& joints = detector.Result().joints;
  EXPECT_EQ(joints[Joint::Head].confidence, 1);
  EXPECT_EQ(joints[Joint::LeftFoot].confidence, 0);
  EXPECT_EQ(joints[Joint::RightFoot].confidence, 0);
}

TEST(LbsDetectorTest, SomebodyWhoStandsStillHasQuietJoints) {
  TestTrackerScene test(Person(0, 2700));
  test.scene.sensor.noise = 0.5f;
  const std::unique_ptr<LbsModel> model = TestLbsModel();
  LbsDetector detector(*model, true);
  std::vector<float> steps;
  LbsResult last;
  for (int frame = 0; frame < 40; ++frame) {
    const LbsResult& result = detector.Update(test.Show(frame));
    // Steps count from frame 11 on, when the smoothing has had time to settle.
    for (const auto& [joint, truth] : TrueJoints)
      if (frame > 10) steps.push_back(Distance3(result.joints[joint].position, last.joints[joint].position));
    // This has to be a copy: result refers to the detector's own, which the next update changes.
    last = result;
  }
  std::ranges::sort(steps);
  EXPECT_LT(steps[steps.size() / 2], 2);
}

TEST(LbsDetectorTest, ThereIsNoResultAt80x60) {
  TestTrackerScene test(Person(0, 2000));
  const std::unique_ptr<LbsModel> model = TestLbsModel(TestLbsSettings(QQQVGA));
  // 80 / 160 is 0 in whole numbers, so Update fails before it fetches a map.
  EXPECT_FALSE(LbsDetector(*model, true).Update(test.Show(0)).valid);
}

}  // namespace
